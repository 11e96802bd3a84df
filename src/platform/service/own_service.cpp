#include "platform/service/own_service.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <sys/signalfd.h>
#include <sys/socket.h>
#include <sys/un.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <csignal>
#include <cstddef>
#include <cstdlib>
#include <string>

#include "platform/descriptor.h"

namespace platform::own_service {

namespace {

constexpr std::array<int, 4> signal_numbers{SIGTERM, SIGINT, SIGQUIT, SIGHUP}; // in the order of `Signal`

sigset_t signal_set() {
    sigset_t set;
    sigemptyset(&set);
    for (const int number : signal_numbers) sigaddset(&set, number);
    return set;
}

struct Manager {
    std::string socket_name; // a path, or "@" and the name of an abstract socket
    Descriptor socket{};
    Descriptor signals{};
    Descriptor ended{};
};
Manager* manager = nullptr;

} // namespace

void start() {
    const char* const name = std::getenv("NOTIFY_SOCKET");
    if (!name) return;
    manager = new Manager{name};
    unsetenv("NOTIFY_SOCKET");
    const sigset_t set = signal_set();
    pthread_sigmask(SIG_BLOCK, &set, nullptr);
}

bool has_manager() { return manager != nullptr; }

void unblock_signals() {
    const sigset_t set = signal_set();
    if (manager) pthread_sigmask(SIG_UNBLOCK, &set, nullptr);
}

int open() {
    const sigset_t set = signal_set();
    manager->signals = Descriptor(signalfd(-1, &set, SFD_CLOEXEC | SFD_NONBLOCK));
    manager->ended = Descriptor(eventfd(0, EFD_CLOEXEC));
    if (!manager->signals || !manager->ended) return errno;

    const std::string& name = manager->socket_name;
    if (name.size() < 2 || (name[0] != '/' && name[0] != '@')) return EINVAL;
    if (name.size() >= sizeof(sockaddr_un::sun_path)) return ENAMETOOLONG;
    manager->socket = Descriptor(::socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0));
    const timeval patience{1, 0};
    return setsockopt(manager->socket.number(), SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience) == 0 ? 0 : errno;
}

// The socket is not connected, because the manager opens a new socket with the same name when it executes itself again.
bool report(std::string_view lines) {
    if (!manager || !manager->socket) return false;
    sockaddr_un address{AF_UNIX, {}};
    std::ranges::copy(manager->socket_name, address.sun_path);
    if (address.sun_path[0] == '@') address.sun_path[0] = '\0';
    const auto length = static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + manager->socket_name.size());
    return TEMP_FAILURE_RETRY(::sendto(manager->socket.number(), lines.data(), lines.size(), MSG_NOSIGNAL,
                                       reinterpret_cast<const sockaddr*>(&address), length)) >= 0;
}

std::optional<Signal> wait_for_signal() {
    while (true) {
        std::array<pollfd, 2> waits{{{manager->ended.number(), POLLIN, 0}, {manager->signals.number(), POLLIN, 0}}};
        ::poll(waits.data(), waits.size(), -1);
        if (waits[0].revents != 0) return std::nullopt;
        signalfd_siginfo taken{};
        if (::read(manager->signals.number(), &taken, sizeof taken) <= 0) continue;
        return static_cast<Signal>(std::ranges::find(signal_numbers, static_cast<int>(taken.ssi_signo)) -
                                   signal_numbers.begin());
    }
}

void end_waiting() {
    if (manager) eventfd_write(manager->ended.number(), 1);
}

} // namespace platform::own_service
