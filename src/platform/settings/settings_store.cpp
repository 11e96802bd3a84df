#include "platform/settings/settings_store.h"

#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <system_error>
#include <thread>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/clock.h"
#include "platform/descriptor.h"
#include "platform/files/path.h"
#include "platform/process_figures.h"

namespace platform {

namespace {

using namespace std::chrono_literals;

// In nanoseconds. Two changes of a file within one step of the system's clock have the same time stamps, so a file that has
// changed less than this time ago may change again without a new stamp.
constexpr std::int64_t clock_step_limit = 100'000'000;

// A change takes milliseconds. A process that holds the lock for longer is stopped or hangs, and must not make this process
// wait for ever.
constexpr auto lock_limit = 5s;

std::int64_t nanoseconds(const timespec& time) { return std::int64_t{time.tv_sec} * 1'000'000'000 + time.tv_nsec; }

int read_all(const Descriptor& file, std::string& text) {
    std::array<char, 16 * 1024> block;
    while (true) {
        const ssize_t got = TEMP_FAILURE_RETRY(::read(file.number(), block.data(), block.size()));
        if (got < 0) return errno;
        if (got == 0) return 0;
        text.append(block.data(), static_cast<std::size_t>(got));
    }
}

int load(const std::string& path, int access, std::string& text) {
    const Descriptor file(::open(path.c_str(), access | O_CLOEXEC));
    return file ? read_all(file, text) : errno;
}

std::string cannot_be_read(const std::string& path, int error) {
    return "Settings file " + path + " cannot be read: " + std::generic_category().message(error) + ". ";
}

// Locks the file until the descriptor is closed. The lock file is never deleted: if it were, two waiting processes could lock
// two different files and write at the same time.
int lock(const std::string& path, Descriptor& file) {
    file = Descriptor(::open(path.c_str(), O_RDONLY | O_CREAT | O_CLOEXEC, 0666));
    if (!file) return errno;
    const auto deadline = std::chrono::steady_clock::now() + lock_limit;
    while (::flock(file.number(), LOCK_EX | LOCK_NB) != 0) {
        if (errno != EWOULDBLOCK || std::chrono::steady_clock::now() > deadline) return errno;
        std::this_thread::sleep_for(1ms);
    }
    return 0;
}

// Gives the new file the owner, group and access rights of the old one.
int keep_owner_and_rights(const Descriptor& file, const std::string& old) {
    struct stat status {};
    if (::stat(old.c_str(), &status) != 0) return errno == ENOENT ? 0 : errno;
    const bool kept =
        ::fchown(file.number(), status.st_uid, status.st_gid) == 0 && ::fchmod(file.number(), status.st_mode) == 0;
    return kept ? 0 : errno;
}

int replace(const std::string& path, std::string_view text) {
    const std::string aside = path + ".new";
    ::unlink(aside.c_str()); // an earlier process may have been killed before the renaming
    const Descriptor file(::open(aside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666));
    if (!file) return errno;
    int error = keep_owner_and_rights(file, path);
    // Without `fsync`, the file could be empty after a power failure.
    if (error == 0 && !(write_all(file.number(), text) && ::fsync(file.number()) == 0)) error = errno;
    if (error == 0 && ::rename(aside.c_str(), path.c_str()) != 0) error = errno;
    if (error != 0) ::unlink(aside.c_str());
    return error;
}

// Returns the path of the real file when `path` is a symbolic link.
std::string without_links(const std::string& path) {
    const std::unique_ptr<char, decltype(&std::free)> real(::realpath(path.c_str(), nullptr), &std::free);
    return real ? real.get() : path;
}

SettingsStore* store_of_process() {
    if (const char* named = std::getenv("QUILLON_SETTINGS"); named && *named)
        return new SettingsStore(native_path(named), true);
    const std::string program = own_path();
    return new SettingsStore(program.substr(0, program.rfind('/') + 1) + "quillon.settings");
}

} // namespace

SettingsStore::Stamp SettingsStore::stamp_of(const std::string& file) {
    struct stat status {};
    if (::stat(file.c_str(), &status) != 0) return {-errno};
    return {static_cast<std::int64_t>(status.st_dev),
            static_cast<std::int64_t>(status.st_ino),
            status.st_size,
            status.st_mode,
            status.st_uid,
            status.st_gid,
            nanoseconds(status.st_mtim),
            nanoseconds(status.st_ctim)};
}

std::shared_ptr<const SettingsKey> SettingsStore::read() {
    std::unique_lock guard(lock_);
    const Stamp stamp = stamp_of(file_);
    if (settled_ && stamp == stamp_) return tree_;
    std::string text;
    const int error = load(file_, O_RDONLY, text);
    const bool readable = error == 0 || (error == ENOENT && !has_file_);
    stamp_ = stamp;
    settled_ = readable && coarse_wall_clock() - stamp.back() > clock_step_limit;
    if (readable) {
        tree_ = std::make_shared<const SettingsKey>(SettingsText(text).tree());
        has_file_ = error == 0;
    } else if (!has_file_) {
        tree_ = nullptr;
    }
    const bool was_lost = std::exchange(is_lost_, !readable && has_file_);
    const auto tree = tree_;
    if (is_lost_ && !was_lost) {
        const std::string warning = cannot_be_read(file_, error) + "The settings that were read last stay in force.";
        guard.unlock();
        warn_of_loss_(warning);
    }
    return tree;
}

int SettingsStore::change(const std::function<int(SettingsText&)>& edit) {
    const auto [named, is_new] = [&] {
        const std::scoped_lock guard(lock_);
        return std::pair(file_, !has_file_ && !must_exist_);
    }();
    const std::string path = without_links(named);
    Descriptor lock_holder;
    if (const int error = lock(path + ".lock", lock_holder); error != 0) return error;
    std::string old_text;
    if (const int error = load(path, O_RDWR, old_text); error != 0 && !(error == ENOENT && is_new)) return error;
    SettingsText settings(old_text);
    if (const int error = edit(settings); error != 0) return error;
    const std::string text = settings.text();
    return text == old_text ? 0 : replace(path, text);
}

std::vector<std::string> SettingsStore::warnings() {
    const std::string path = file();
    std::string text;
    if (const int error = load(path, O_RDONLY, text); error != 0 && (error != ENOENT || must_exist_)) {
        return {cannot_be_read(path, error) + "All settings have their defaults."};
    }
    std::vector<std::string> found;
    for (const auto& mistake : SettingsText(text).mistakes()) {
        found.push_back("Settings file " + path + ", line " + std::to_string(mistake.line) + ": " + mistake.text + ".");
    }
    return found;
}

std::string SettingsStore::file() {
    const std::scoped_lock guard(lock_);
    return file_;
}

void SettingsStore::use_file(std::string file) {
    const std::scoped_lock guard(lock_);
    file_ = std::move(file);
    has_file_ = is_lost_ = settled_ = false;
}

SettingsStore& settings() {
    static SettingsStore& store = *store_of_process();
    return store;
}

} // namespace platform
