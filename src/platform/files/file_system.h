// Operations on whole files: times, locks, copies, and the kind of drive on which a file is.
//
// Paths are in UTF-8 and use "\" between directories. After an error, the result is False or has no value, and `errno` has the
// reason.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/descriptor.h"

namespace platform {

enum class FileAccess : std::uint8_t { READ, WRITE, READ_WRITE_OR_CREATE };
// Opens a file. Never opens a directory.
Descriptor open_file(std::string_view path, FileAccess access);

// Locks an open file, either exclusively or shared with others. Returns False when another holder's lock does not allow this.
// The lock affects only programs that also call this function.
bool claim(const Descriptor& file, bool alone);

// Nanoseconds since 1970-01-01 UTC.
using FileTime = std::int64_t;

struct FileFacts {
    std::int64_t size = 0;
    std::optional<FileTime> created; // no value when the file system does not store it
    FileTime accessed = 0;
    FileTime written = 0;
};
std::optional<FileFacts> file_facts(const Descriptor& file);

// Distinguishes a file from all others that exist or are open at the same time.
struct FileIdentity {
    std::uint64_t device = 0;
    std::uint64_t node = 0;
    bool operator==(const FileIdentity&) const = default;
};
// The file to which the path leads, also through symbolic links.
std::optional<FileIdentity> file_identity(std::string_view path);

// A time without a value is not changed.
bool set_file_times(const Descriptor& file, std::optional<FileTime> accessed, std::optional<FileTime> written);

struct CopyRules {
    bool fail_if_exists = false;
    bool keep_attributes = false; // access rights and times
};
// An incomplete copy is deleted after an error. Refuses to copy a file onto itself or onto a directory.
bool copy_file(std::string_view source, std::string_view target, CopyRules rules);

// The numbers are those that the control system uses.
enum class DriveKind : std::uint8_t { unknown, missing, removable, fixed, remote, optical, memory };
DriveKind drive_kind(std::string_view path);

} // namespace platform
