#include "tests/kernel/words/words.h"

#include <algorithm>
#include <atomic>
#include <iterator>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include <unistd.h>

#include "messages/m-info/info.h"
#include "tests/kernel/console.h"
#include "tests/kernel/words/database_words.h"
#include "tests/kernel/words/upkeep_words.h"

namespace stand_in {

namespace {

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

std::atomic<bool> messages_are_shown = false;
std::atomic<bool> deaf = false;

void flood(Kernel& kernel, std::string count) {
    deaf = true;
    m::vct::CDM_RTI_GETRTIPS request;
    request.replyTo = console_id;
    for (int left = std::stoi(count); left > 0; --left) kernel.send(request);
}

struct Word {
    std::string_view name;
    void (*run)(Kernel& kernel, std::string arguments);
};
constexpr Word words[] = {
    // await CLASS: waits for the next message of this class.
    {"await", await},
    // Writes a line about each message that comes from now on.
    {"messages", [](Kernel&, std::string) { messages_are_shown = true; }},
    // objects: lists the run-time-information objects of the process. tell OBJECT COMMAND: sends a command to one of them.
    {"objects", objects},
    {"tell", tell},
    // categories: lists the debug categories that are on. debug +CATEGORY -CATEGORY ...: switches categories on and off.
    {"categories", categories},
    {"debug", [](Kernel& kernel, std::string patterns) { switch_debug_categories(kernel, patterns); }},
    // Asks the process to end.
    {"stop", [](Kernel& kernel, std::string) { order_end(kernel); }},
    {"silent", [](Kernel& kernel, std::string) { kernel.fall_silent(); }},
    // flood COUNT: sends this number of requests, and reads nothing from the process any more.
    {"flood", flood},
    {"close", [](Kernel& kernel, std::string) { kernel.close(); }},
};

// The number of characters in a UTF-8 text: counts all bytes except those that continue a character.
std::size_t width(std::string_view text) {
    return static_cast<std::size_t>(std::ranges::count_if(text, [](char byte) { return (byte & 0xC0) != 0x80; }));
}

void show_reply(const Reply& reply) {
    if (!reply.outcome.empty()) show("  " + reply.outcome);
    std::vector<std::size_t> widths;
    for (const auto& row : reply.rows) {
        widths.resize(row.size());
        for (std::size_t i = 0; i < row.size(); ++i) widths[i] = std::max(widths[i], width(row[i]));
    }
    for (const auto& row : reply.rows) {
        std::string line = "  ";
        for (std::size_t i = 0; i < row.size(); ++i) line += "| " + row[i] + std::string(widths[i] - width(row[i]) + 1, ' ');
        show(line + "|");
    }
}

// meanwhile COMMAND: sends a database request, and shows its answer when it comes. The next command does not wait for it.
constexpr std::string_view meanwhile = "meanwhile ";

void run_meanwhile(DatabaseWords known, const std::string& line) try {
    const Reply reply = known.run(line);
    show("< " + line);
    show_reply(reply);
} catch (const std::exception& failure) {
    show("! " + std::string(failure.what()));
}

} // namespace

void show(std::string_view line) {
    const std::string whole = "kernel " + std::string(line) + "\n";
    static_cast<void>(!::write(STDOUT_FILENO, whole.data(), whole.size()));
}

void show_message(const m::CMESSAGE& message) {
    deaf.wait(true);
    if (messages_are_shown) show("< " + m::info::Trace_Line(message, m::info::TMSGDIRECTION::INMESSKNL, ""));
}

void run_commands(Kernel& kernel, std::istream& lines) {
    DatabaseWords database_words(kernel);
    UpkeepWords upkeep_words(kernel, database_words);
    std::vector<std::jthread> others;
    for (std::string line; std::getline(lines, line);) {
        if (line.empty() || line.starts_with('#')) continue;
        show("> " + line);
        if (line.starts_with(meanwhile)) {
            others.emplace_back(run_meanwhile, DatabaseWords(database_words), line.substr(meanwhile.size()));
            continue;
        }
        if (DatabaseWords::knows(line.substr(0, line.find(' ')))) {
            show_reply(database_words.run(line));
            continue;
        }
        if (UpkeepWords::knows(line.substr(0, line.find(' ')))) {
            show_reply(upkeep_words.run(line));
            continue;
        }
        const std::string name = next_word(line);
        const auto word = std::ranges::find(words, name, &Word::name);
        if (word == std::end(words)) throw std::runtime_error("unknown word " + name);
        word->run(kernel, line);
    }
}

} // namespace stand_in
