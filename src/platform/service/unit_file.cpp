#include "platform/service/unit_file.h"

#include <algorithm>
#include <filesystem>
#include <utility>
#include <vector>

#include "platform/child_process.h"
#include "platform/files/path.h"

namespace platform::unit_file {

namespace {

bool fits_a_line(std::string_view text) {
    const auto is_control = [](unsigned char letter) { return letter < ' ' || letter == 0x7F; };
    return std::ranges::none_of(text, is_control) && !text.substr(0, text.find_last_not_of(' ') + 1).ends_with('\\');
}

// Escapes the characters that systemd interprets. These are "%" in every setting, also quotes and "\" in a command, and "$" in
// the arguments of a command.
std::string escaped(std::string_view text, std::string_view doubled, std::string_view after_backslash = {}) {
    std::string result;
    for (const char letter : text) {
        if (doubled.find(letter) != std::string_view::npos) result += letter;
        if (after_backslash.find(letter) != std::string_view::npos) result += '\\';
        result += letter;
    }
    return result;
}

// The path is normalised, because systemd refuses a directory with "..".
std::string directory_of(const std::string& program) { return std::filesystem::path(program).lexically_normal().parent_path(); }

// The lines that depend on a `Service`, for each section of the unit file.
struct Settings {
    std::string unit;
    std::string service;
};

std::optional<Settings> settings_of(const Service& service, bool with_directory) {
    const std::vector<std::string> words = split_command_line(service.command_line);
    if (!fits_a_line(service.description) || !fits_a_line(service.command_line) || words.empty()) return std::nullopt;
    // systemd gives a special meaning to some characters before the path. They could change the rights with which the program
    // runs.
    const std::string program = native_path(words[0]);
    if (!program.starts_with('/')) return std::nullopt;

    std::string command = '"' + escaped(program, "%") + '"';
    for (std::size_t i = 1; i < words.size(); ++i) command += " \"" + escaped(words[i], "%$", "\\\"") + '"';
    const std::string directory = with_directory ? "WorkingDirectory=" + escaped(directory_of(program), "%") + "\n" : "";
    return Settings{"Description=" + escaped(service.description, "%") + "\n",
                    "Type=notify\nExecStart=" + command + "\n" + directory};
}

// Removes the first line from the text and returns it, with its line end and with the lines that continue it.
std::string_view take_line(std::string_view& text) {
    std::size_t end = text.find('\n');
    const bool comment = text.starts_with('#') || text.starts_with(';');
    while (!comment && end != std::string_view::npos && text.substr(0, end).ends_with('\\')) end = text.find('\n', end + 1);
    const std::string_view line = text.substr(0, end == std::string_view::npos ? end : end + 1);
    text.remove_prefix(line.size());
    return line;
}

std::string_view first_word(std::string_view line) {
    line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
    return line.substr(0, line.find_first_of(" \t\r\n="));
}

// Returns the value that the last line with this key sets.
std::string value_of(std::string_view unit, std::string_view key) {
    std::string_view value;
    while (!unit.empty()) {
        const std::string_view line = take_line(unit);
        if (first_word(line) == key) value = line.substr(line.find('=') + 1);
    }
    return std::string(value.substr(0, value.find_last_not_of(" \t\r\n") + 1));
}

// Whether an operator has chosen the working directory. The service has its files there, so the directory must stay the same
// when the program changes.
bool has_own_directory(std::string_view unit) {
    const std::string directory = value_of(unit, "WorkingDirectory");
    const std::vector<std::string> command = split_command_line(value_of(unit, "ExecStart"));
    return !directory.empty() && (command.empty() || directory != directory_of(command[0]));
}

} // namespace

bool is_name(std::string_view text) {
    constexpr std::string_view letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_.-";
    return !text.empty() && text[0] != '-' && text[0] != '.' && text.find_first_not_of(letters) == std::string_view::npos;
}

std::optional<std::string> make(const Service& service) {
    if (!service.account.empty() && !is_name(service.account)) return std::nullopt;
    const std::string user = service.account.empty() ? "" : "User=" + std::string(service.account) + "\n";
    return change("[Unit]\n\n[Service]\n" + user + "\n[Install]\nWantedBy=multi-user.target\n", service);
}

std::optional<std::string> change(std::string_view unit, const Service& service) {
    const bool moves = !has_own_directory(unit);
    auto settings = settings_of(service, moves);
    if (!settings) return std::nullopt;
    std::string changed;
    while (!unit.empty()) {
        const std::string_view line = take_line(unit);
        const std::string_view word = first_word(line);
        if (word == "Description" || word == "Type" || word == "ExecStart" || (word == "WorkingDirectory" && moves)) continue;
        changed.append(line).append(line.ends_with('\n') ? "" : "\n");
        if (word == "[Unit]") changed += std::exchange(settings->unit, {});
        if (word == "[Service]") changed += std::exchange(settings->service, {});
    }
    if (!settings->unit.empty()) changed += "\n[Unit]\n" + settings->unit;
    if (!settings->service.empty()) changed += "\n[Service]\n" + settings->service;
    return changed;
}

} // namespace platform::unit_file
