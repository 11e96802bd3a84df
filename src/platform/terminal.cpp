#include "platform/terminal.h"

#include <string>

#include <unistd.h>

namespace platform {

bool is_terminal(int descriptor) { return isatty(descriptor) == 1; }

void set_terminal_title(int descriptor, std::string_view title) {
    std::string sequence = "\033]0;";
    for (std::size_t i = 0; i < title.size(); ++i) {
        const auto byte = static_cast<unsigned char>(title[i]);
        // U+0080 to U+009F, which end or begin sequences as well, are C2 and one more byte.
        const bool two_byte_control = byte == 0xC2 && i + 1 < title.size() && static_cast<unsigned char>(title[i + 1]) < 0xA0;
        if (two_byte_control) {
            ++i;
        } else if (byte >= 0x20 && byte != 0x7F) {
            sequence += title[i];
        }
    }
    sequence += '\a';
    // In one call, so that no other thread's output comes between. A failure costs a title.
    [[maybe_unused]] const auto written = write(descriptor, sequence.data(), sequence.size());
}

} // namespace platform
