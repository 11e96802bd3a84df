#include "process/os/console_title.h"

#include <mutex>

#include "platform/process_figures.h"
#include "platform/terminal/terminal.h"

namespace consolewin {

namespace {

// Terminals do not tell their title, so the last one is kept; at first it is the program's path.
struct Title {
    std::mutex lock;
    std::string text = platform::own_path();
};

Title& title() {
    static auto& own = *new Title;
    return own;
}

} // namespace

void Set_Title(std::string_view text) {
    if (!platform::is_terminal(platform::standard_output)) return;
    const std::scoped_lock guard(title().lock);
    title().text = text;
    platform::set_terminal_title(platform::standard_output, text);
}

std::string Get_Title() {
    if (!platform::is_terminal(platform::standard_output)) return {};
    const std::scoped_lock guard(title().lock);
    return title().text;
}

} // namespace consolewin
