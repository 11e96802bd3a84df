#include "platform/shared/shared_directory.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <mutex>
#include <set>
#include <utility>
#include <vector>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

#include "platform/shared/security_attributes.h"
#include "platform/shared/shared_objects.h"

namespace platform {

namespace {

static_assert(missing_object == ENOENT);

constexpr int always = O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK;

std::atomic<DirectoryReporter> directory_reporter = nullptr;

// Returns True only at the first call with this text.
bool first_time(std::string occasion) {
    static auto& lock = *new std::mutex;
    static auto& seen = *new std::set<std::string>;
    const std::scoped_lock guard(lock);
    return seen.insert(std::move(occasion)).second;
}

std::string chosen_path() {
    const char* const chosen = std::getenv("QUILLON_SHARED_DIR");
    std::string path = chosen && *chosen ? chosen : "/dev/shm/norda";
    // If the path ended with "/" or "/.", the system would follow a symbolic link in spite of O_NOFOLLOW.
    while (path.size() > 1 && (path.ends_with('/') || path.ends_with("/."))) path.pop_back();
    return path;
}

int lock(const Descriptor& file, int operation) {
    while (flock(file.number(), operation) != 0) {
        if (errno != EINTR) return errno;
    }
    return 0;
}

bool is_own_group(gid_t group) {
    std::vector<gid_t> groups(static_cast<std::size_t>(std::max(getgroups(0, nullptr), 0)));
    groups.resize(static_cast<std::size_t>(std::max(getgroups(static_cast<int>(groups.size()), groups.data()), 0)));
    return group == getegid() || std::ranges::find(groups, group) != groups.end();
}

// Returns the reason why the directory is not safe, or an empty text. A program that can write to the directory could pretend
// to be the kernel.
std::string_view objection_to(const struct stat& directory) {
    if ((directory.st_mode & S_IWOTH) != 0) return "everybody may write to it";
    if (directory.st_uid != 0 && directory.st_uid != geteuid() && !is_own_group(directory.st_gid)) {
        return "it belongs neither to root, to this account nor to one of its groups";
    }
    return {};
}

// Returns 0 when the directory exists or has been created, otherwise the system's error code.
int make_directory(const std::string& path) {
    constexpr mode_t mode = S_ISGID | S_IRWXU | S_IRWXG;
    if (mkdir(path.c_str(), mode) != 0) return errno == EEXIST ? 0 : errno;
    const Descriptor made(::open(path.c_str(), O_RDONLY | O_DIRECTORY | always));
    const bool done = made &&
                      fchown(made.number(), static_cast<uid_t>(-1), security_attributes::Shared_Attributes().group) == 0 &&
                      fchmod(made.number(), mode) == 0;
    return done ? 0 : errno;
}

bool is_mapping(std::string_view name) { return name.ends_with(mapping_suffix); }

bool is_object(std::string_view name) {
    return is_mapping(name) || name.ends_with(automatic_suffix) || name.ends_with(manual_suffix) ||
           name.ends_with(alive_suffix);
}

} // namespace

void set_directory_reporter(DirectoryReporter reporter) { directory_reporter = reporter; }

std::string object_file_name(std::string_view name, std::string_view suffix) {
    constexpr std::string_view digits = "0123456789ABCDEF";
    std::string file;
    for (const char character : name) {
        const auto byte = static_cast<unsigned char>(character);
        if (byte < 0x20 || character == '%' || character == '/' || character == '\\') {
            file += {'%', digits[byte / 16], digits[byte % 16]};
        } else {
            file += character;
        }
    }
    return file.append(suffix);
}

SharedDirectory::SharedDirectory() : path_(chosen_path()) {
    error_ = make_directory(path_);
    const std::string objection = error_ == 0 ? enter() : strerrordesc_np(error_);
    if (error_ == 0) {
        if (first_time("used " + path_)) remove_stale_files();
    } else if (const DirectoryReporter report = directory_reporter; report && first_time("refused " + path_)) {
        report(path_, objection);
    }
}

SharedDirectory::SharedDirectory(std::string path) : path_(std::move(path)) { enter(); }

// Releases the lock explicitly. Closing the descriptor is not enough if a program is just being started, because the new
// process has a copy of the descriptor for a short time.
SharedDirectory::~SharedDirectory() {
    if (error_ == 0) lock(directory_, LOCK_UN);
}

// Opens, checks and locks the directory. Returns the reason when this fails.
std::string SharedDirectory::enter() {
    struct stat status {};
    directory_ = Descriptor(::open(path_.c_str(), O_RDONLY | O_DIRECTORY | always));
    if (!directory_ || fstat(directory_.number(), &status) != 0) {
        error_ = errno;
        return lstat(path_.c_str(), &status) == 0 && S_ISLNK(status.st_mode) ? "it is a symbolic link"
                                                                             : strerrordesc_np(error_);
    }
    if (const std::string_view objection = objection_to(status); !objection.empty()) {
        error_ = EACCES;
        return std::string(objection);
    }
    group_ = status.st_gid;
    error_ = faccessat(directory_.number(), ".", W_OK | X_OK, AT_EACCESS) == 0 ? lock(directory_, LOCK_EX) : errno;
    return error_ == 0 ? "" : strerrordesc_np(error_);
}

void SharedDirectory::remove_stale_files() const {
    std::error_code failed;
    for (std::filesystem::directory_iterator entry(path_, failed), end; !failed && entry != end; entry.increment(failed)) {
        if (const std::string name = entry->path().filename(); is_object(name)) open(name, O_RDONLY);
    }
}

SharedDirectory::File SharedDirectory::open(const std::string& name, int access) const {
    if (error_ != 0) return {{}, error_};
    Descriptor file(openat(directory_.number(), name.c_str(), access | always));
    struct stat status {};
    if (!file || fstat(file.number(), &status) != 0) return {{}, errno};

    const int held = lock(file, LOCK_EX | LOCK_NB);
    if (held == 0) return {{}, unlinkat(directory_.number(), name.c_str(), 0) == 0 ? missing_object : errno};
    if (held != EWOULDBLOCK) return {{}, held};
    if (is_mapping(name) ? !S_ISREG(status.st_mode) : !S_ISFIFO(status.st_mode)) return {{}, EINVAL};
    return {std::move(file), 0};
}

SharedDirectory::File SharedDirectory::create(const std::string& name, mode_t mode) const {
    if (error_ != 0) return {{}, error_};
    if (mknodat(directory_.number(), name.c_str(), (is_mapping(name) ? S_IFREG : S_IFIFO) | mode, 0) != 0) return {{}, errno};
    // `mknodat` applies the umask to the mode, so the mode is set again here.
    Descriptor file(openat(directory_.number(), name.c_str(), O_RDWR | always));
    if (!file || fchmod(file.number(), mode) != 0) {
        const int error = errno;
        unlinkat(directory_.number(), name.c_str(), 0);
        return {{}, error};
    }
    // The file gets the group of the directory. An account that does not belong to this group cannot do this, and does not need
    // it.
    [[maybe_unused]] const int given = fchown(file.number(), static_cast<uid_t>(-1), group_);
    return {std::move(file), 0};
}

void SharedDirectory::let_go(const std::string& name, const Descriptor& file) const {
    // Releases the lock explicitly. Closing the descriptor is not enough if the file is still mapped into memory, because the
    // mapping keeps the lock.
    lock(file, LOCK_UN);
    open(name, O_RDONLY);
}

} // namespace platform
