#include "platform/terminal/impatient_output.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <string>

#include <fcntl.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

using namespace std::chrono_literals;
using std::chrono::steady_clock;

namespace {

Descriptor open_again(int descriptor) {
    unsigned int number = 0;
    // For the master of a pseudo-terminal, opening it again would create a new pseudo-terminal.
    if (::ioctl(descriptor, TIOCGPTN, &number) == 0) return {};
    const std::string path = "/proc/self/fd/" + std::to_string(descriptor);
    return Descriptor(::open(path.c_str(), O_WRONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
}

} // namespace

void ImpatientOutput::look_at_target() {
    struct stat target {};
    if (::fstat(descriptor_, &target) != 0) target = {};
    if (target.st_dev == device_ && target.st_ino == node_) return;
    device_ = target.st_dev;
    node_ = target.st_ino;
    kind_ = S_ISFIFO(target.st_mode)     ? Kind::PIPE
            : S_ISSOCK(target.st_mode)   ? Kind::SOCKET
            : ::isatty(descriptor_) == 1 ? Kind::TERMINAL
                                         : Kind::FILE;
    non_blocking_ = kind_ == Kind::PIPE || kind_ == Kind::TERMINAL ? open_again(descriptor_) : Descriptor();
    stalled_ = false;
    lines_left_out_ = 0;
}

// Whether a write would not block. This is also True when a write would fail.
bool ImpatientOutput::has_room(std::chrono::milliseconds limit) const {
    pollfd entry{descriptor_, POLLOUT, 0};
    return ::poll(&entry, 1, static_cast<int>(limit.count())) > 0;
}

// Returns the number of unread bytes in a pipe. `poll` reports room in a pipe only after a whole page has been read. Until
// then, only this number shows that the reader makes progress.
int ImpatientOutput::unread() const {
    int count = 0;
    return kind_ == Kind::PIPE && ::ioctl(descriptor_, FIONREAD, &count) == 0 ? count : 0;
}

// Removes from `bytes` what was written, or everything after an error. Returns False when there is no room.
bool ImpatientOutput::write_some(std::string_view& bytes) const {
    ssize_t written = 0;
    if (kind_ == Kind::FILE) {
        written = ::write(descriptor_, bytes.data(), bytes.size());
    } else if (kind_ == Kind::SOCKET) {
        written = ::send(descriptor_, bytes.data(), bytes.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
    } else if (non_blocking_) {
        written = ::write(non_blocking_.number(), bytes.data(), bytes.size());
    } else if (has_room(0ms)) {
        // A pipe always has room for PIPE_BUF bytes here. A terminal may have less room, and then this call waits.
        written = ::write(descriptor_, bytes.data(), std::min<std::size_t>(bytes.size(), PIPE_BUF));
    }
    if (written == 0 || (written < 0 && (errno == EAGAIN || errno == EINTR))) return false;
    bytes.remove_prefix(written < 0 ? bytes.size() : static_cast<std::size_t>(written));
    return true;
}

// Returns False when the reader has made no progress for too long. `bytes` then has the rest.
bool ImpatientOutput::write_patiently(std::string_view& bytes) const {
    while (!bytes.empty()) {
        if (write_some(bytes)) continue;
        const int unread_before = unread();
        const auto deadline = steady_clock::now() + patience_;
        for (;;) {
            const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - steady_clock::now());
            if (left > 0ms) has_room(left);
            if (write_some(bytes) || unread() < unread_before) break;
            if (left <= 0ms) return false;
        }
    }
    return true;
}

bool ImpatientOutput::resume() {
    if (!has_room(0ms)) return false;
    // The last line on a terminal may have been cut after the start of a colour, so the colour is reset.
    const std::string notice =
        (kind_ == Kind::TERMINAL ? "\033[0m\r\n" : "\r\n") + std::to_string(lines_left_out_) + " lines were not shown.\r\n";
    std::string_view rest = notice;
    if (!write_some(rest) || !write_patiently(rest)) return false;
    lines_left_out_ = 0;
    return true;
}

void ImpatientOutput::write(std::string_view bytes) {
    look_at_target();
    stalled_ = (stalled_ && !resume()) || !write_patiently(bytes);
    lines_left_out_ += static_cast<std::uint64_t>(std::ranges::count(bytes, '\n'));
}

} // namespace platform
