#include "platform/files/file_system.h"

#include <cerrno>
#include <string>
#include <vector>

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statfs.h>

#include "platform/files/path.h"

namespace platform {

namespace {

constexpr FileTime second = 1'000'000'000;

FileTime file_time(const statx_timestamp& time) { return time.tv_sec * second + time.tv_nsec; }

timespec system_time(std::optional<FileTime> time) {
    if (!time) return {0, UTIME_OMIT};
    const FileTime nanoseconds = (*time % second + second) % second; // never negative, also for times before 1970
    return {(*time - nanoseconds) / second, nanoseconds};
}

// Copies the content. Returns False after any error.
bool copy_bytes(const Descriptor& source, Descriptor& target) {
    std::vector<char> buffer(100'000);
    while (true) {
        const ssize_t length = TEMP_FAILURE_RETRY(::read(source.number(), buffer.data(), buffer.size()));
        if (length < 0) return false;
        if (length == 0) return true;
        if (!write_all(target.number(), {buffer.data(), static_cast<std::size_t>(length)})) return false;
    }
}

bool keep_attributes(const struct stat& source, const Descriptor& target) {
    const timespec times[]{source.st_atim, source.st_mtim};
    return fchmod(target.number(), source.st_mode & 07777) == 0 && futimens(target.number(), times) == 0;
}

} // namespace

Descriptor open_file(std::string_view path, FileAccess access) {
    const int flags = access == FileAccess::READ ? O_RDONLY : access == FileAccess::WRITE ? O_WRONLY : O_RDWR | O_CREAT;
    Descriptor file(::open(native_path(path).c_str(), flags | O_CLOEXEC, 0666));
    struct stat status {};
    if (file && fstat(file.number(), &status) == 0 && S_ISDIR(status.st_mode)) {
        file.close();
        errno = EISDIR;
    }
    return file;
}

bool claim(const Descriptor& file, bool alone) {
    // Some file systems do not support locks. Their files count as not locked.
    return flock(file.number(), (alone ? LOCK_EX : LOCK_SH) | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

std::optional<FileFacts> file_facts(const Descriptor& file) {
    struct statx status {};
    if (::statx(file.number(), "", AT_EMPTY_PATH, STATX_BASIC_STATS | STATX_BTIME, &status) != 0) return std::nullopt;
    FileFacts facts;
    facts.size = static_cast<std::int64_t>(status.stx_size);
    if ((status.stx_mask & STATX_BTIME) != 0) facts.created = file_time(status.stx_btime);
    facts.accessed = file_time(status.stx_atime);
    facts.written = file_time(status.stx_mtime);
    return facts;
}

std::optional<FileIdentity> file_identity(std::string_view path) {
    struct stat status {};
    if (::stat(native_path(path).c_str(), &status) != 0) return std::nullopt;
    return FileIdentity{.device = status.st_dev, .node = status.st_ino};
}

bool set_file_times(const Descriptor& file, std::optional<FileTime> accessed, std::optional<FileTime> written) {
    const timespec times[]{system_time(accessed), system_time(written)};
    return futimens(file.number(), times) == 0;
}

bool copy_file(std::string_view source_path, std::string_view target_path, CopyRules rules) {
    const Descriptor source = open_file(source_path, FileAccess::READ);
    struct stat from {};
    if (!source || fstat(source.number(), &from) != 0) return false;

    // Opened without deleting the content, because the target may be the source file itself.
    const std::string path = native_path(target_path);
    const int exclusive = rules.fail_if_exists ? O_EXCL : 0;
    const mode_t rights = rules.keep_attributes ? from.st_mode & 0777 : 0666;
    Descriptor target(::open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC | exclusive, rights));
    struct stat to {};
    if (!target || fstat(target.number(), &to) != 0) return false;
    if (from.st_dev == to.st_dev && from.st_ino == to.st_ino) return false;

    // Only a regular file may be truncated or deleted. The target may also be a device.
    const bool regular = S_ISREG(to.st_mode);
    const bool copied = (!regular || ftruncate(target.number(), 0) == 0) && copy_bytes(source, target) &&
                        (!rules.keep_attributes || keep_attributes(from, target));
    // Some file systems report a failed write only when the file is closed.
    const bool closed = ::close(target.release()) == 0;
    if (copied && closed) return true;
    if (regular) ::unlink(path.c_str());
    return false;
}

DriveKind drive_kind(std::string_view path) {
    struct statfs system {};
    if (::statfs(native_path(path).c_str(), &system) != 0) return errno == ENOENT ? DriveKind::missing : DriveKind::unknown;
    switch (system.f_type) {
    case NFS_SUPER_MAGIC:
    case SMB_SUPER_MAGIC:
    case SMB2_SUPER_MAGIC:
    case CIFS_SUPER_MAGIC: return DriveKind::remote;
    case ISOFS_SUPER_MAGIC:
    case UDF_SUPER_MAGIC: return DriveKind::optical;
    case TMPFS_MAGIC:
    case RAMFS_MAGIC: return DriveKind::memory;
    default: return DriveKind::fixed;
    }
}

} // namespace platform
