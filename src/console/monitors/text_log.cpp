#include "console/monitors/text_log.h"

#include <algorithm>
#include <exception>

#include "foundation/text/bounded_text.h"
#include "platform/files/byte_file.h"
#include "process/os/files_and_process.h"
#include "process/os/paths.h"
#include "process/settings/settings.h"
#include "values/nrcalendar/pictures.h"

namespace textlog {

namespace {

using platform::ByteFile;

constexpr std::uint64_t MiB = 1'048'576;

std::string path_of(const std::string& base) { return base + ".log"; }

void roll_over(const std::string& base, std::uint64_t size, std::uint64_t limit) {
    if (size <= limit) return;
    const std::string previous = base + "_prev.log";
    os_services::Delete_File(previous);
    // If the file cannot be renamed, the log continues in it.
    if (os_services::Rename_File(path_of(base), previous)) ByteFile(path_of(base), ByteFile::Mode::APPEND_OR_CREATE).close();
}

ByteFile open(const std::string& path) try {
    return {path, ByteFile::Mode::APPEND_OR_CREATE};
} catch (const platform::NAME_ERROR&) { // the directory does not exist, or somebody has deleted it
    filenameutils::Create_Path(filenameutils::Directory_Of(path));
    return {path, ByteFile::Mode::APPEND_OR_CREATE};
}

// Appends to the file. The file and its directory are created if necessary. If the file is then too large, it is renamed.
// Returns false if the file cannot be written.
bool append(const std::string& base, std::string_view line, std::uint64_t limit) {
    try {
        ByteFile file = open(path_of(base));
        file.write(line);
        file.flush();
        const std::uint64_t size = file.size();
        file.close();
        roll_over(base, size, limit);
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

} // namespace

bool Open(CTEXTLOG& log, std::int32_t size_mb, std::string_view sub_directory, std::string_view name) {
    // This is called before the lock is taken, because reading the settings can write lines.
    const std::string application_directory = registrykey::Get_Appl_Dir();
    const std::string directory = application_directory + '\\' + std::string(sub_directory) + "\\trace\\";
    std::string stem = filenameutils::As_File_Name(name);
    std::ranges::replace(stem, '.', '_');
    const std::string error = directory + stem + "_ERR";
    static_cast<void>(krvu::sbutf8::BOUNDED_256(path_of(error)));

    const synchro::Guard guard(log.lock_);
    log.main_ = directory + stem;
    log.error_ = error;
    log.size_limit_ = (static_cast<std::uint64_t>(std::max(size_mb, 0)) + 1) * MiB;
    log.enabled_ = !application_directory.empty() && !filenameutils::leads_upwards(sub_directory) &&
                   append(log.main_, {}, log.size_limit_) && append(log.error_, {}, log.size_limit_);
    return log.enabled_;
}

void Close(CTEXTLOG& log) {
    const synchro::Guard guard(log.lock_);
    log.enabled_ = false;
}

void put_line(CTEXTLOG& log, std::string_view mask, std::string_view text, bool to_error, bool also_main) {
    if (!log.Enabled()) return;
    const synchro::Guard guard(log.lock_);
    if (!log.Enabled()) return;
    const auto write = [&](const std::string& base) {
        std::string line = nrcalendar::Image(nrcalendar::Clock(), mask, nrcalendar::Local_Offset());
        line.append(text).append("\r\n");
        append(base, line, log.size_limit_);
    };
    if (to_error) write(log.error_);
    if (!to_error || also_main) write(log.main_);
}

void Put_Line(CTEXTLOG& log, std::string_view text, bool to_error, bool also_main) {
    put_line(log, "hh:mi:ss.mss dd.mm ", text, to_error, also_main);
}

void Put_Line_Long(CTEXTLOG& log, std::string_view text, bool to_error, bool also_main) {
    put_line(log, "hh:mi:ss.mss dd.mm.rrrr ", text, to_error, also_main);
}

std::string Main_Path(const CTEXTLOG& log) {
    const synchro::Guard guard(log.lock_);
    return filenameutils::To_Slashes(path_of(log.main_));
}

std::string Error_Path(const CTEXTLOG& log) {
    const synchro::Guard guard(log.lock_);
    return filenameutils::To_Slashes(path_of(log.error_));
}

CTEXTLOG& Default_Log() {
    static CTEXTLOG& log = *new CTEXTLOG;
    return log;
}

} // namespace textlog
