#include "platform/terminal/terminal.h"

#include <csignal>
#include <map>
#include <mutex>
#include <string>

#include <fcntl.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include "platform/terminal/impatient_output.h"

namespace platform {

void replace_missing_streams() {
    constexpr int last_stream = 2;
    int opened = 0;
    while (opened >= 0 && opened <= last_stream) opened = ::open("/dev/null", O_RDWR); // takes the lowest free number
    if (opened > last_stream) ::close(opened);
}

bool is_terminal(int descriptor) { return isatty(descriptor) == 1; }

std::span<const int> signals_of_failed_transfers() {
    static constexpr int signals[]{SIGPIPE, SIGTTIN, SIGTTOU, SIGXFSZ};
    return signals;
}

void survive_lost_readers() {
    for (const int signal : signals_of_failed_transfers()) std::signal(signal, SIG_IGN);
}

void set_terminal_title(int descriptor, std::string_view title) {
    std::string sequence = "\033]0;";
    for (std::size_t i = 0; i < title.size(); ++i) {
        const auto byte = static_cast<unsigned char>(title[i]);
        // The characters U+0080 to U+009F can also begin or end an escape sequence. In UTF-8, they are the byte C2 and one more
        // byte.
        const bool two_byte_control = byte == 0xC2 && i + 1 < title.size() && static_cast<unsigned char>(title[i + 1]) < 0xA0;
        if (two_byte_control) {
            ++i;
        } else if (byte >= 0x20 && byte != 0x7F) {
            sequence += title[i];
        }
    }
    sequence += '\a';
    write_output(descriptor, sequence);
}

bool ring_bell(int descriptor) {
    if (!is_terminal(descriptor)) return false;
    write_output(descriptor, "\a");
    return true;
}

bool leave_terminal() {
    const Descriptor terminal(::open("/dev/tty", O_RDWR | O_CLOEXEC));
    if (!terminal) return false;
    // When the first process of a session gives up its terminal, the system sends it SIGHUP.
    struct sigaction ignored {};
    struct sigaction usual {};
    ignored.sa_handler = SIG_IGN;
    ::sigaction(SIGHUP, &ignored, &usual);
    const bool left = ::ioctl(terminal.number(), TIOCNOTTY) == 0;
    ::sigaction(SIGHUP, &usual, nullptr);
    return left;
}

void write_output(int descriptor, std::string_view bytes) {
    // Never destroyed, because lines may still be written while the process ends. The mutex is recursive, because a fault in
    // this function is reported with this function.
    static auto& lock = *new std::recursive_mutex;
    static auto& outputs = *new std::map<int, ImpatientOutput>;
    const std::scoped_lock guard(lock);
    outputs.try_emplace(descriptor, descriptor).first->second.write(bytes);
}

std::string read_input(int descriptor, std::size_t count) {
    std::string bytes(count, '\0');
    const ssize_t got = TEMP_FAILURE_RETRY(read(descriptor, bytes.data(), count));
    bytes.resize(got > 0 ? static_cast<std::size_t>(got) : 0);
    return bytes;
}

} // namespace platform
