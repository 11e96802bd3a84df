#include "console/hub/previous_log.h"

#include <algorithm>
#include <exception>

#include "base/errors.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/numbers/image.h"
#include "platform/files/byte_file.h"
#include "process/os/files_and_process.h"

namespace cono {

namespace {

using platform::ByteFile;

constexpr std::uint64_t tail_size = 20'480;

// Inserts the stage into a file name: "QLN-SELF.log" becomes "QLN-SELF.prev.log".
std::string Stage_File_Name(std::string_view name, std::string_view stage) {
    std::string staged(name);
    const std::size_t dot = staged.rfind('.');
    return staged.insert(dot == std::string::npos ? staged.size() : dot + 1, stage);
}

void copy_lines(ByteFile& source, ByteFile& target) {
    bool ended = true;
    for (std::string_view bytes = source.ahead(); !bytes.empty(); bytes = source.ahead()) {
        target.write(bytes);
        ended = bytes.ends_with('\n');
        source.skip(bytes.size());
    }
    if (!ended) target.write(line_end);
}

// Appends the complete source, or nothing. An incomplete copy would fill the last space on a full disk, and each new attempt
// would add another one.
void append_whole(ByteFile& source, ByteFile& target) {
    const std::uint64_t size = target.size();
    try {
        copy_lines(source, target);
        target.flush();
    } catch (const std::exception&) {
        target.cut_to(size);
        throw;
    }
}

bool put_into_history(const std::string& log, const LogPaths& paths, const Screen& screen) {
    return Append_Copy(log, paths.history, screen) && os_services::Delete_File(log);
}

std::string whole_characters(std::string_view bytes) {
    const krvu::sfutf8::Text text(bytes);
    const std::int64_t first = krvu::sfutf8::Next_Char_Start(text, 1);
    return krvu::sfutf8::Slice(text, first, krvu::sfutf8::Last_Whole_Char_End(text, text.last())).bytes();
}

std::string Read_Log_Tail(const std::string& log) {
    ByteFile file(log, ByteFile::Mode::READ);
    const std::uint64_t size = file.size();
    std::string tail = whole_characters(file.read_at(size - std::min(size, tail_size), tail_size));
    if (size > tail_size) {
        tail += "\n#############################     Subor bol skrateny z povodnej velkosti :" + number::image(size) +
                " b     ####################";
    }
    return tail;
}

} // namespace

LogPaths::LogPaths(std::string_view directory, std::string_view name)
    : current(std::string(directory).append(name)), previous(std::string(directory) + Stage_File_Name(name, "prev.")),
      history(std::string(directory) + Stage_File_Name(name, "his.")), overflow(history + ".bak") {}

bool Append_Copy(const std::string& source, const std::string& target, const Screen& screen) {
    if (!os_services::File_Exists(source)) return true;
    try {
        ByteFile from(source, ByteFile::Mode::READ);
        ByteFile to(target, ByteFile::Mode::APPEND_OR_CREATE);
        append_whole(from, to);
        to.close();
        return true;
    } catch (const std::exception& failure) {
        screen.warn("## WARNING ## : Append_File >> FILE.Copy >> " + errors::name_of(failure));
        return false;
    }
}

void put_previous_log_away(const LogPaths& paths, const Screen& screen) {
    if (os_services::File_Exists(paths.previous) && !put_into_history(paths.previous, paths, screen)) return;
    os_services::Rename_File(paths.current, paths.previous);
}

std::string take_previous_log(const LogPaths& paths, bool log_begun, const Screen& screen) {
    const bool previous_exists = os_services::File_Exists(paths.previous);
    if (log_begun && !previous_exists) return {};
    // Until this run writes its first line, the current file is still the log of the previous run.
    if (!log_begun && previous_exists) put_into_history(paths.previous, paths, screen);
    const std::string& log = log_begun ? paths.previous : paths.current;
    if (!os_services::File_Exists(log)) return {};
    try {
        std::string tail = Read_Log_Tail(log);
        put_into_history(log, paths, screen);
        return tail;
    } catch (const std::exception&) {
        screen.warn_of_exception("CONO::WARNING:FILE.ROLL: ");
        return {};
    }
}

} // namespace cono
