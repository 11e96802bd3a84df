#include "process/os/text_files.h"

#include <algorithm>
#include <array>
#include <utility>

#include "foundation/text/control_characters.h"
#include "foundation/text/letters/code_pages.h"
#include "foundation/text/letters/utf16.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/letters/utf8_search.h"
#include "foundation/text/unbounded_text.h"

namespace txtfiles {

namespace {

using charencoding::BOM_KIND;
using charencoding::ENCODING;
using charencoding::OUTPUT_ENCODING;
using krvu::sfutf8::From_Encoded;
using norda_ctrlfile_arch::CRLF;
using platform::ByteFile;

struct Mark {
    BOM_KIND kind;
    std::string_view bytes;
    ENCODING encoding;
};

constexpr std::array marks{
    Mark{BOM_KIND::OBUTF8, "\xEF\xBB\xBF", ENCODING::UTF_8},
    Mark{BOM_KIND::OBUTF16BE, "\xFE\xFF", ENCODING::UTF_16BE},
    Mark{BOM_KIND::OBUTF16LE, "\xFF\xFE", ENCODING::UTF_16LE},
};
constexpr std::size_t longest_mark = 3;

// Returns the byte-order mark at the start of the bytes, or null.
const Mark* find_mark(std::string_view bytes) {
    const auto found = std::ranges::find_if(marks, [&](const Mark& mark) { return bytes.starts_with(mark.bytes); });
    return found == marks.end() ? nullptr : &*found;
}

void write_mark(ByteFile& bytes, OUTPUT_ENCODING encoding) {
    const auto found = std::ranges::find(marks, charencoding::Output_BOM(encoding), &Mark::kind);
    if (found != marks.end()) bytes.write(found->bytes);
}

ByteFile& opened(TFILE& file) {
    if (!Is_Open(file)) throw errors::RANGE_ERROR("no text file is open");
    return file.bytes;
}

// The encoding for appending to a file that begins with these bytes. If the file has a byte-order mark, that decides, not the
// encoding that the caller wants.
ENCODING encoding_of(std::string_view beginning, OUTPUT_ENCODING wanted) {
    const Mark* const mark = wanted == OUTPUT_ENCODING::OCEBINARY ? nullptr : find_mark(beginning);
    return mark ? mark->encoding : charencoding::Output_To_Encoding(wanted);
}

TFILE open_append(std::string_view name, ByteFile::Mode mode, OUTPUT_ENCODING wanted) {
    ByteFile bytes(name, mode);
    const std::string beginning = bytes.read_at(0, longest_mark);
    const ENCODING encoding = encoding_of(beginning, wanted);
    if (beginning.empty()) write_mark(bytes, wanted);
    return {std::move(bytes), encoding};
}

// --- lines of 8-bit or 16-bit units

struct Units {
    std::size_t size;
    std::size_t low; // the position of the low byte
};

Units units_of(ENCODING encoding) {
    if (encoding == ENCODING::UTF_16BE) return {2, 1};
    if (encoding == ENCODING::UTF_16LE) return {2, 0};
    return {1, 0};
}

bool is_at(std::string_view bytes, std::size_t offset, char character, Units units) {
    return bytes[offset + units.low] == character && (units.size == 1 || bytes[offset + 1 - units.low] == '\0');
}

// The length of the text before the first line end, or of all complete units if there is no line end.
std::size_t text_length(std::string_view bytes, Units units) {
    std::size_t length = 0;
    while (length + units.size <= bytes.size() && !is_at(bytes, length, '\n', units) && !is_at(bytes, length, '\r', units)) {
        length += units.size;
    }
    return length;
}

// An incomplete unit at the end of the file is ignored.
bool at_end(ByteFile& file, Units units) { return file.ahead(units.size).size() < units.size; }

// Reads the next line with its line end, and returns its bytes without the line end.
std::string read_line(ByteFile& file, Units units) {
    std::string line;
    while (!at_end(file, units)) {
        const std::string_view bytes = file.ahead(units.size);
        const std::size_t length = text_length(bytes, units);
        line.append(bytes, 0, length);
        file.skip(length);
        if (length + units.size > bytes.size()) continue;
        const bool is_return = is_at(bytes, length, '\r', units);
        file.skip(units.size);
        if (is_return && !at_end(file, units) && is_at(file.ahead(), 0, '\n', units)) file.skip(units.size);
        return line;
    }
    if (line.empty()) throw errors::END_ERROR("no further line");
    return line;
}

std::string to_utf8(std::string_view line, ENCODING encoding) {
    using namespace krvu;
    const ENCODING fallback = charencoding::Default_Encoding();
    switch (encoding) {
    case ENCODING::UTF_8:
        if (!sfutf8::Is_Valid(line)) return From_Encoded(line, fallback);
        return std::string(line.substr(sfutf8::Has_UTF8_BOM(line)));
    case ENCODING::UTF_16BE:
        if (!sfutf8::Is_Valid_UTF16BE(line)) return From_Encoded(line, fallback);
        return suutf8::From_UTF16BE(line.substr(sfutf8::Has_UTF16BE_BOM(line)));
    case ENCODING::UTF_16LE:
        if (!sfutf8::Is_Valid_UTF16LE(line)) return From_Encoded(line, fallback);
        return suutf8::From_UTF16LE(line.substr(sfutf8::Has_UTF16LE_BOM(line)));
    default: return From_Encoded(line, encoding);
    }
}

std::string read_binary(ByteFile& file) {
    std::string text;
    while (!file.ahead().empty()) {
        const std::string_view bytes = file.ahead();
        text += From_Encoded(bytes, ENCODING::BINARY);
        file.skip(bytes.size());
    }
    return text;
}

} // namespace

TFILE Create(std::string_view name, OUTPUT_ENCODING encoding) {
    const ENCODING file_encoding = charencoding::Output_To_Encoding(encoding);
    ByteFile bytes(name, ByteFile::Mode::CREATE);
    write_mark(bytes, encoding);
    return {std::move(bytes), file_encoding};
}

TFILE Open_Read(std::string_view name, ENCODING default_encoding) {
    ByteFile bytes(name, ByteFile::Mode::READ);
    if (default_encoding == ENCODING::BINARY) return {std::move(bytes), default_encoding};
    const Mark* const mark = find_mark(bytes.ahead(longest_mark));
    return {std::move(bytes), mark ? mark->encoding : default_encoding};
}

TFILE Open_Append(std::string_view name, OUTPUT_ENCODING encoding) {
    return open_append(name, ByteFile::Mode::APPEND, encoding);
}

TFILE Open_Or_Create(std::string_view name, OUTPUT_ENCODING encoding) {
    return open_append(name, ByteFile::Mode::APPEND_OR_CREATE, encoding);
}

TFILE Open_Rewrite(std::string_view name, OUTPUT_ENCODING encoding) {
    const std::string beginning(ByteFile(name, ByteFile::Mode::READ).ahead(longest_mark));
    const ENCODING file_encoding = encoding_of(beginning, encoding);
    ByteFile bytes(name, ByteFile::Mode::REWRITE);
    if (beginning.empty()) write_mark(bytes, encoding);
    return {std::move(bytes), file_encoding};
}

void Close(TFILE& file) {
    opened(file);
    TFILE closing = std::exchange(file, {});
    closing.bytes.close();
}

bool Is_Open(const TFILE& file) { return file.bytes.is_open(); }

void Reset(TFILE& file) { opened(file).rewind(); }

bool End_Of_File(TFILE& file) { return at_end(opened(file), units_of(file.encoding)); }

std::string Get_Line(TFILE& file) {
    ByteFile& bytes = opened(file);
    if (file.encoding == ENCODING::BINARY) return read_binary(bytes);
    return to_utf8(read_line(bytes, units_of(file.encoding)), file.encoding);
}

void Skip_Line(TFILE& file) { read_line(opened(file), units_of(file.encoding)); }

std::string Read_All(TFILE& file) {
    if (file.encoding == ENCODING::BINARY) return Get_Line(file);
    std::string text;
    while (!End_Of_File(file)) text.append(Get_Line(file)).append(CRLF);
    return text;
}

void Put(TFILE& file, std::string_view text) {
    if (file.encoding == ENCODING::UTF_8) return opened(file).write(text);
    for (std::size_t offset = 0; offset < text.size();) {
        const krvu::sfutf8::Decoded character = krvu::sfutf8::decode_at(text, offset);
        Put_Char(file, character.code_point);
        offset = character.next;
    }
}

void Put_Char(TFILE& file, char32_t code_point) {
    ByteFile& bytes = opened(file);
    const ENCODING encoding = file.encoding;
    const Units units = units_of(encoding);
    if (encoding == ENCODING::UTF_8) return bytes.write(krvu::sfutf8::From_UTF32_Char(code_point));
    if (units.size == 1) {
        const char byte = static_cast<char>(charenc_conv::To_Byte(charencoding::Table_Row(encoding), code_point));
        return bytes.write({&byte, 1});
    }
    for (const char16_t unit : krvu::sfutf16::From_UTF8(krvu::sfutf8::From_UTF32_Char(code_point))) {
        std::array<char, 2> pair{};
        pair[units.low] = static_cast<char>(unit & 0xFF);
        pair[1 - units.low] = static_cast<char>(unit >> 8);
        bytes.write({pair.data(), pair.size()});
    }
}

void Put_UTF32(TFILE& file, std::u32string_view text) {
    for (const char32_t character : text) Put_Char(file, character);
}

void New_Line(TFILE& file) { Put(file, CRLF); }

// The text and the line end are written together, so that a log always receives a complete line.
void Put_Line(TFILE& file, std::string_view text) { Put(file, std::string(text).append(CRLF)); }

void Put_Line_UTF32(TFILE& file, std::u32string_view text) { Put_Line(file, krvu::sfutf8::From_UTF32(text)); }

bool Is_Empty(std::string_view name) {
    try {
        return ByteFile(name, ByteFile::Mode::READ).ahead().empty();
    } catch (const errors::Failure&) {
        return false;
    }
}

BOM_KIND Detect_BOM(std::string_view name) {
    try {
        ByteFile bytes(name, ByteFile::Mode::READ);
        const Mark* const mark = find_mark(bytes.ahead(longest_mark));
        return mark ? mark->kind : BOM_KIND::OBNONE;
    } catch (const errors::Failure&) {
        return BOM_KIND::OBNONE;
    }
}

} // namespace txtfiles
