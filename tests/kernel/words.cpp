#include "tests/kernel/words.h"

#include <algorithm>
#include <iterator>
#include <stdexcept>
#include <string>

#include <unistd.h>

#include "tests/kernel/console.h"

namespace stand_in {

namespace {

// Cuts off the first word of a text.
std::string next_word(std::string& text) {
    const std::size_t end = std::min(text.find(' '), text.size());
    const std::string word = text.substr(0, end);
    text.erase(0, std::min(end + 1, text.size()));
    return word;
}

void await(Kernel& kernel, std::string name) {
    kernel.wait_for<m::CMESSAGE>([&](const m::CMESSAGE& message) { return messages::External_Name(message) == name; });
}

void objects(Kernel& kernel, std::string) {
    for (const auto& object : list_objects(kernel)) show("  " + object.name);
}

void tell(Kernel& kernel, std::string text) {
    const auto object = find_object(kernel, next_word(text));
    if (const std::string answer = command(kernel, object, text); !answer.empty()) show("  " + answer);
}

void categories(Kernel& kernel, std::string) {
    for (const auto& category : list_debug_categories(kernel)) {
        if (category.on) show("  " + category.name);
    }
}

struct Word {
    std::string_view name;
    void (*run)(Kernel& kernel, std::string arguments);
};
constexpr Word words[] = {
    // CLASS: waits for the next such message
    {"await", await},
    // The process's run-time-information objects; a command to one of them: OBJECT COMMAND
    {"objects", objects},
    {"tell", tell},
    // The debug categories that are on; others: +CATEGORY -CATEGORY ...
    {"categories", categories},
    {"debug", [](Kernel& kernel, std::string patterns) { switch_debug_categories(kernel, patterns); }},
    // Asks the process to end.
    {"stop", [](Kernel& kernel, std::string) { order_end(kernel); }},
    {"silent", [](Kernel& kernel, std::string) { kernel.fall_silent(); }},
    {"close", [](Kernel& kernel, std::string) { kernel.close(); }},
};

} // namespace

void show(std::string_view line) {
    const std::string whole = "kernel " + std::string(line) + "\n";
    static_cast<void>(!::write(STDOUT_FILENO, whole.data(), whole.size()));
}

void run_commands(Kernel& kernel, std::istream& lines) {
    for (std::string line; std::getline(lines, line);) {
        if (line.empty() || line.starts_with('#')) continue;
        show("> " + line);
        const std::string name = next_word(line);
        const auto word = std::ranges::find(words, name, &Word::name);
        if (word == std::end(words)) throw std::runtime_error("unknown word " + name);
        word->run(kernel, line);
    }
}

} // namespace stand_in
