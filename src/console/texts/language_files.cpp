#include "console/texts/language_files.h"

#include <array>
#include <cstdio>
#include <optional>
#include <string>
#include <utility>

#include "base/checked.h"
#include "console/texts/text_container_data.h"
#include "console/texts/version.h"
#include "foundation/streams/file_stream.h"
#include "foundation/streams/memory_streams.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/unbounded_text.h"
#include "process/arguments/arguments.h"
#include "process/os/files_and_process.h"
#include "process/os/text_files.h"
#include "values/lines.h"

namespace textcontainer {

using platform::ByteFile;
using root_stream::ROOT_STREAM;

namespace {

template <class T>
T read(ROOT_STREAM& stream) {
    T value{};
    root_stream::get(stream, value);
    return value;
}

// Messages contain texts of the same form, but there, positions below 1 have another meaning.
std::string read_text(ROOT_STREAM& stream) {
    const std::int64_t first = read<std::int32_t>(stream);
    const std::int64_t last = read<std::int32_t>(stream);
    if (last < first) return {};
    if (first < 1) checked::fail("a text in a language file that begins before its first byte");
    return root_stream::read_buffer<std::string>(stream, static_cast<std::size_t>(last - first + 1));
}

std::int32_t read_count(ROOT_STREAM& stream) {
    const auto count = read<std::int32_t>(stream);
    if (count < 0) checked::fail("a negative count in a language file");
    return count;
}

LANGUAGE read_language(ROOT_STREAM& stream) {
    const auto language = read<LANGUAGE>(stream);
    if (!enumeration::is_listed(language)) checked::fail("an unknown language in a language file");
    return language;
}

ByteFile open_or_end(std::string_view name) {
    try {
        return {name, ByteFile::Mode::READ};
    } catch (const errors::Failure&) {
        cono::Put_Line("TextContainer Error: Missing language file " + std::string(name), cono::Line_Kind::E);
        os_services::Terminate_Self(1);
    }
}

// Returns true if the file contains a block in the wanted language.
bool read_sections(ROOT_STREAM& stream, LANGUAGE wanted) {
    bool present = false;
    try {
        while (true) {
            Begin_Section(read_text(stream));
            for (std::int32_t blocks = read_count(stream); blocks > 0; --blocks) {
                const LANGUAGE language = read_language(stream);
                present |= language == wanted;
                for (std::int32_t texts = read_count(stream); texts > 0; --texts) {
                    const std::string key = read_text(stream);
                    const std::string index = read_text(stream);
                    const std::string text = read_text(stream);
                    Add_Text(language, key, index.empty() ? std::nullopt : std::optional(Parse_Error_Index(index)), text);
                }
            }
        }
    } catch (const errors::END_ERROR&) {
        return present; // the end of the file is the normal end of the sections
    }
}

} // namespace

void Load_Language_File(std::string_view name) {
    Contents& all = contents();
    const synchro::Guard guard(all.lock);
    Clear();
    all.current_language = spoken(static_cast<LANGUAGE>(arguments::TLANGUAGE{arguments::Language}));
    ByteFile file = open_or_end(name);
    stream_buf::FileInput stream(file);
    read<std::array<std::int32_t, 2>>(stream); // the version of the program that wrote the file
    Set_File_Language(read_language(stream));
    if (!read_sections(stream, all.current_language)) all.current_language = all.file_language;
    all.loaded = true;
}

void Save_Language_File(std::string_view name) {
    const Contents& all = contents();
    const synchro::Guard guard(contents().lock);
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC bytes;
    root_stream::Writer write{bytes};
    std::size_t written = 0;
    write(version_info::Version_Record.major, version_info::Version_Record.minor, all.file_language);
    all.sections.Iterate([&](const CSECTION& section) {
        write(section.Name, checked::to<std::int32_t>(section.Languages.Count()));
        section.Languages.Iterate([&](const CLANGUAGE& block) {
            write(block.Language, checked::to<std::int32_t>(block.Texts.Count()));
            for (const CTEXT& text : block.Texts) write(text.Key, text.Error_Index, text.Text);
            written += block.Texts.Count();
        });
    });
    ByteFile file(name, ByteFile::Mode::CREATE);
    file.write({reinterpret_cast<const char*>(bytes.Data().data()), bytes.Length()});
    file.close();
    std::puts(("TextsNr = " + number::image(written / 3)).c_str());
    std::fflush(stdout);
}

void Export_Indexed_Texts(std::string_view name, LANGUAGE language) {
    const synchro::Guard guard(contents().lock);
    txtfiles::TFILE file = txtfiles::Create(name, charencoding::OUTPUT_ENCODING::OCEUTF_8);
    contents().sections.Iterate([&](const CSECTION& section) {
        const CLANGUAGE* const block = section.Languages.Get(language);
        if (!block) return;
        bool has_heading = false;
        for (const CTEXT& text : block->Texts) {
            if (text.Error_Index.empty()) continue;
            if (!std::exchange(has_heading, true)) {
                txtfiles::New_Line(file);
                txtfiles::Put_Line(file, "[" + section.Name + "]");
            }
            txtfiles::Put_Line(file, text.Key + ";" + text.Error_Index + ";" + text.Text);
        }
    });
    txtfiles::Close(file);
}

} // namespace textcontainer
