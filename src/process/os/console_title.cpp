#include "process/os/console_title.h"

#include <mutex>

#include "platform/process_figures.h"
#include "platform/terminal/terminal.h"

namespace consolewin {

namespace {

// The title of a terminal cannot be read, so the last one is stored here. At first it is the path of the program.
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
