#include "platform/child_process.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <csignal>
#include <filesystem>
#include <system_error>
#include <utility>

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/ioctl.h>
#include <sys/syscall.h>
#include <sys/wait.h>

#include "base/errors.h"
#include "platform/deadline.h"
#include "platform/files/path.h"
#include "platform/terminal/terminal.h"
#include "platform/thread.h"

namespace platform {

namespace {

[[noreturn]] void fail(const char* what) { throw std::system_error(errno, std::generic_category(), what); }

// The settings for `posix_spawn`.
class SpawnSettings {
public:
    explicit SpawnSettings(bool own_session) {
        posix_spawn_file_actions_init(&actions);
        posix_spawnattr_init(&attributes);
        // The program starts with an empty signal mask, and with the default actions for the signals that this process ignores.
        // Other programs rely on these signals.
        sigset_t signals;
        sigemptyset(&signals);
        posix_spawnattr_setsigmask(&attributes, &signals);
        for (const int signal : signals_of_failed_transfers()) sigaddset(&signals, signal);
        posix_spawnattr_setsigdefault(&attributes, &signals);
        const int session = own_session ? POSIX_SPAWN_SETSID : 0;
        posix_spawnattr_setflags(&attributes, static_cast<short>(POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | session));
    }
    SpawnSettings(const SpawnSettings&) = delete;
    SpawnSettings& operator=(const SpawnSettings&) = delete;
    ~SpawnSettings() {
        posix_spawn_file_actions_destroy(&actions);
        posix_spawnattr_destroy(&attributes);
    }

    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
};

// Returns a descriptor that becomes readable when the process ends.
Descriptor open_process(std::int32_t id) { return Descriptor(static_cast<int>(syscall(SYS_pidfd_open, id, 0))); }

// Waits for the end of a child process and reaps it. Returns False when the system cannot report the end, because the child has
// already been reaped elsewhere.
bool collect(std::int32_t id, siginfo_t& end) {
    while (waitid(P_PID, static_cast<id_t>(id), &end, WEXITED) != 0) {
        if (errno != EINTR) return false;
    }
    return true;
}

// Reads once and passes the bytes to the sink. Returns 0 when the program has closed its end of the pipe.
std::size_t receive(const Descriptor& output, const OutputSink& sink) {
    std::array<std::uint8_t, 65'536> buffer;
    ssize_t length;
    do {
        length = ::read(output.number(), buffer.data(), buffer.size());
    } while (length < 0 && errno == EINTR);
    if (length <= 0) return 0;
    sink({buffer.data(), static_cast<std::size_t>(length)});
    return static_cast<std::size_t>(length);
}

// Reads the bytes that are in the pipe now. Does not wait for the end of the pipe, because the ended program may have started
// other programs that still write to it.
void receive_rest(const Descriptor& output, const OutputSink& sink) {
    int waiting = 0;
    if (!output || ioctl(output.number(), FIONREAD, &waiting) != 0) return;
    for (auto left = static_cast<std::size_t>(waiting); left > 0;) {
        const std::size_t received = receive(output, sink);
        if (received == 0) return;
        left -= std::min(left, received);
    }
}

} // namespace

std::vector<std::string> split_command_line(std::string_view line) {
    std::vector<std::string> words;
    bool in_word = false;
    bool quoted = false;
    for (const char c : line) {
        if (!quoted && (c == ' ' || c == '\t')) {
            in_word = false;
            continue;
        }
        if (!in_word) words.emplace_back();
        in_word = true;
        if (c == '"') {
            quoted = !quoted;
        } else {
            words.back() += c;
        }
    }
    return words;
}

ChildProcess::ChildProcess(ProgramStart start) : sinks_(std::move(start.sinks)) {
    std::array<Descriptor, 2> inputs;
    for (std::size_t i = 0; i < sinks_.size(); ++i) {
        if (!sinks_[i]) continue;
        std::array<int, 2> ends;
        if (pipe2(ends.data(), O_CLOEXEC) != 0) {
            error_ = errno;
            return;
        }
        outputs_[i] = Descriptor(ends[0]);
        inputs[i] = Descriptor(ends[1]);
        start.streams[i + 1] = ends[1];
    }
    error_ = launch(start);
}

int ChildProcess::launch(const ProgramStart& start) {
    if (start.words.empty()) return ENOENT;
    std::string program = native_path(start.program.empty() ? start.words.front() : start.program);
    // A relative path refers to the working directory of this process, not to the directory in which the program starts.
    if (program.find('/') != std::string::npos) {
        std::error_code error;
        program = std::filesystem::absolute(program, error).string();
    }

    SpawnSettings settings(start.own_session);
    std::array<Descriptor, 3> sources; // numbers above 2, so that no stream overwrites the source of another one
    for (int i = 0; i < 3; ++i) {
        const int stream = start.streams[static_cast<std::size_t>(i)];
        if (stream == ProgramStart::nowhere || (stream == ProgramStart::inherited && start.own_session)) {
            posix_spawn_file_actions_addopen(&settings.actions, i, "/dev/null", O_RDWR, 0);
        } else if (stream != ProgramStart::inherited) {
            Descriptor& source = sources[static_cast<std::size_t>(i)];
            source = Descriptor(fcntl(stream, F_DUPFD_CLOEXEC, 3));
            if (!source) return errno;
            posix_spawn_file_actions_adddup2(&settings.actions, source.number(), i);
        }
    }
    posix_spawn_file_actions_addclosefrom_np(&settings.actions, 3);
    if (!start.directory.empty()) {
        posix_spawn_file_actions_addchdir_np(&settings.actions, native_path(start.directory).c_str());
    }

    std::vector<char*> words;
    for (const std::string& word : start.words) words.push_back(const_cast<char*>(word.c_str()));
    words.push_back(nullptr);
    return posix_spawnp(&id_, program.c_str(), &settings.actions, &settings.attributes, words.data(), environ);
}

ChildProcess::~ChildProcess() {
    if (id_ == 0) return;
    try {
        Thread("childwait", 0, [id = id_] {
            siginfo_t end;
            collect(id, end);
        });
    } catch (const errors::STORAGE_ERROR&) {
        // Without this thread, the ended program remains as a zombie until this process ends.
    }
}

std::optional<std::int32_t> ChildProcess::wait(std::optional<std::chrono::milliseconds> limit) {
    Deadline deadline;
    if (limit) deadline = std::chrono::steady_clock::now() + *limit;
    if (!transfer(deadline)) return std::nullopt;
    siginfo_t end{};
    if (!collect(std::exchange(id_, 0), end)) fail("waiting for a program");
    return end.si_code == CLD_EXITED ? end.si_status : 128 + end.si_status;
}

bool ChildProcess::transfer(Deadline deadline) {
    const Descriptor end = open_process(id_);
    if (!end && deadline) fail("watching a program");
    while (end || outputs_[0] || outputs_[1]) {
        std::array<pollfd, 3> watched{{{end.number(), POLLIN, 0}}};
        for (std::size_t i = 0; i < 2; ++i) watched[i + 1] = {outputs_[i].number(), POLLIN, 0};
        if (poll(watched.data(), watched.size(), milliseconds_until(deadline)) < 0) {
            if (errno != EINTR) fail("watching a program");
            continue;
        }
        if (watched[0].revents != 0) {
            for (std::size_t i = 0; i < 2; ++i) receive_rest(outputs_[i], sinks_[i]);
            return true;
        }
        for (std::size_t i = 0; i < 2; ++i) {
            if (watched[i + 1].revents != 0 && receive(outputs_[i], sinks_[i]) == 0) outputs_[i].close();
        }
        if (deadline && std::chrono::steady_clock::now() >= *deadline) return false;
    }
    return true;
}

int ChildProcess::kill() {
    if (id_ == 0) return ESRCH; // for `kill`, 0 means the process group of the caller
    return ::kill(id_, SIGKILL) == 0 ? 0 : errno;
}

bool wait_for_process(std::int32_t id) {
    const Descriptor end = open_process(id);
    if (!end) return false;
    pollfd watched{end.number(), POLLIN, 0};
    while (poll(&watched, 1, -1) < 0 && errno == EINTR) {
    }
    return true;
}

bool process_exists(std::int32_t id) { return static_cast<bool>(open_process(id)); }

} // namespace platform
