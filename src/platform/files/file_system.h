// Files as the operating system sees them: their times, who else may use them, whole copies, and what they lie on.
//
// Paths are UTF-8 in the system's form. What fails gives False or nothing; `errno` then says why.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/descriptor.h"

namespace platform {

enum class FileAccess : std::uint8_t { READ, WRITE, READ_WRITE_OR_CREATE };
// Never a directory.
Descriptor open_file(std::string_view path, FileAccess access);

// Claims an open file, for its holder alone or together with others that share it; False when somebody else has claimed it
// otherwise. Only programs that claim their files respect this.
bool claim(const Descriptor& file, bool alone);

// Nanoseconds since 1970-01-01 UTC.
using FileTime = std::int64_t;

struct FileFacts {
    std::int64_t size = 0;
    std::optional<FileTime> created; // not every file system knows it
    FileTime accessed = 0;
    FileTime written = 0;
};
std::optional<FileFacts> file_facts(const Descriptor& file);

// A time that is not given stays.
bool set_file_times(const Descriptor& file, std::optional<FileTime> accessed, std::optional<FileTime> written);

struct CopyRules {
    bool fail_if_exists = false;
    bool keep_attributes = false; // access rights and times
};
// A failure leaves no part of a copy behind. A file is never copied onto itself, nor onto a directory.
bool copy_file(std::string_view source, std::string_view target, CopyRules rules);

// In the numbering of the system.
enum class DriveKind : std::uint8_t { unknown, missing, removable, fixed, remote, optical, memory };
DriveKind drive_kind(std::string_view path);

} // namespace platform
