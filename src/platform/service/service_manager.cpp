#include "platform/service/service_manager.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <optional>
#include <utility>
#include <vector>

#include "platform/child_process.h"
#include "platform/files/byte_file.h"
#include "platform/service/system_file.h"

namespace platform::service_manager {

namespace {

std::string unit_name(std::string_view name) { return std::string(name) + ".service"; }
std::string unit_path(std::string_view name) { return manager().unit_directory + "/" + unit_name(name); }

int error_of(std::int32_t exit_code) {
    switch (exit_code) {
    case 0: return 0;
    case 4: return EACCES;
    case 5: return ENOENT;
    default: return EIO;
    }
}

int systemctl(const std::vector<std::string>& words, const std::string& computer = {}, std::string* output = nullptr) {
    ProgramStart start;
    start.words = {"systemctl", "--no-ask-password", manager().of_user && computer.empty() ? "--user" : "--system"};
    if (!computer.empty()) start.words.push_back("--host=" + computer);
    start.words.insert(start.words.end(), words.begin(), words.end());
    start.own_session = true; // without a terminal, SSH cannot ask for the other computer's password either
    start.streams.fill(ProgramStart::nowhere);
    if (output) start.sinks[0] = [=](std::span<const std::uint8_t> bytes) { output->append(bytes.begin(), bytes.end()); };
    ChildProcess program(std::move(start));
    if (program.error() != 0) return ECONNREFUSED;
    if (const auto exit_code = program.wait(std::chrono::minutes(2))) return error_of(*exit_code);
    program.kill();
    return ETIMEDOUT;
}

int command(std::vector<std::string> words, const Address& service, std::string* output = nullptr) {
    if (!unit_file::is_name(service.name)) return EINVAL;
    if (!service.computer.empty() && !unit_file::is_name(service.computer)) return EINVAL;
    words.insert(words.end(), {"--", unit_name(service.name)});
    return systemctl(words, service.computer, output);
}

// Returns a property from the output of `systemctl show`, which has a line "KEY=VALUE" for each one. `shown` must begin with a
// line end.
std::string property(const std::string& shown, const std::string& key) {
    const std::size_t line = shown.find("\n" + key + "=");
    if (line == std::string::npos) return {};
    const std::size_t value = line + key.size() + 2;
    return shown.substr(value, shown.find('\n', value) - value);
}

State state_of(const std::string& shown) {
    const std::string active = property(shown, "ActiveState");
    if (active == "active" || active == "reloading") return State::running;
    // In the state auto-restart, the service has ended and waits for its next start. It counts as `stop_pending`. Thus, a
    // caller that waits for the start stops waiting, and a caller that wants to stop the service still sends the request.
    if (active == "deactivating" || property(shown, "SubState") == "auto-restart") return State::stop_pending;
    if (active == "activating" || !property(shown, "Job").empty()) return State::start_pending;
    return State::stopped;
}

std::optional<std::string> own_file(std::string_view name) {
    if (!has_own_file(name)) return std::nullopt;
    try {
        const ByteFile file(unit_path(name), ByteFile::Mode::READ);
        return file.read_at(0, file.size());
    } catch (const errors::Failure&) {
        return std::nullopt;
    }
}

int put_in_force(std::string_view name, std::string_view unit, bool automatic) {
    if (const int error = write_system_file(unit_path(name), unit)) return error;
    if (const int error = systemctl({"daemon-reload"})) return error;
    std::string shown = "\n";
    if (const int error = command({"show", "-p", "LoadState"}, {std::string(name)}, &shown)) return error;
    // systemd has found the unit file but cannot load it, so the service could never start.
    if (property(shown, "LoadState") != "loaded") return EINVAL;
    return command({automatic ? "enable" : "disable"}, {std::string(name)});
}

// Writes the unit file and loads it. After an error, everything is as before.
int store(std::string_view name, const std::optional<std::string>& unit, const std::optional<std::string>& earlier,
          bool automatic) {
    if (!unit || !unit_file::is_name(name)) return EINVAL;
    const int error = put_in_force(name, *unit, automatic);
    if (error != 0) {
        earlier ? write_system_file(unit_path(name), *earlier) : ::unlink(unit_path(name).c_str());
        systemctl({"daemon-reload"});
    }
    return error;
}

} // namespace

Manager& manager() {
    static Manager& the_manager = *new Manager;
    return the_manager;
}

Facts query(const Address& service) {
    std::string shown = "\n";
    const int error = command({"show", "-p", "LoadState,ActiveState,SubState,Job,Description"}, service, &shown);
    if (error != 0) return {error == EINVAL ? EINVAL : ECONNREFUSED};
    // When `systemctl` believes that it runs in a chroot, it succeeds but prints nothing.
    const std::string load_state = property(shown, "LoadState");
    if (load_state.empty()) return {ECONNREFUSED};
    if (load_state == "not-found") return {ENOENT};
    return {0, state_of(shown), property(shown, "Description")};
}

int start(const Address& service) { return command({"start", "--no-block"}, service); }

int stop(const Address& service) { return command({"stop", "--no-block"}, service); }

int install(std::string_view name, const unit_file::Service& service, bool automatic) {
    return store(name, unit_file::make(service), own_file(name), automatic);
}

bool has_own_file(std::string_view name) {
    struct stat status {};
    return unit_file::is_name(name) && ::lstat(unit_path(name).c_str(), &status) == 0 && S_ISREG(status.st_mode);
}

int reconfigure(std::string_view name, const unit_file::Service& service, bool automatic) {
    if (!has_own_file(name)) return ENOENT;
    const auto unit = own_file(name);
    return unit ? store(name, unit_file::change(*unit, service), unit, automatic) : EACCES;
}

int remove(std::string_view name) {
    if (!has_own_file(name)) return ENOENT;
    if (const int error = command({"disable"}, {std::string(name)})) return error;
    if (::unlink(unit_path(name).c_str()) != 0) return errno;
    return systemctl({"daemon-reload"});
}

} // namespace platform::service_manager
