#include "platform/service/restart.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>

#include "platform/child_process.h"
#include "platform/clock.h"
#include "platform/files/path.h"
#include "platform/process_figures.h"
#include "platform/service/system_file.h"

namespace platform {

namespace {

// Whether the path has no character with a special meaning in a tmpfiles.d rule: patterns, escapes with "\" and specifiers with
// "%".
bool is_plain(std::string_view path) {
    return std::ranges::none_of(path, [](unsigned char letter) {
        return letter < ' ' || letter == 0x7F ||
               std::string_view("*?[{%\\").find(static_cast<char>(letter)) != std::string_view::npos;
    });
}

std::string rule(std::string_view path) {
    std::string quoted;
    for (const char letter : path) quoted.append(letter == '"' ? "\\" : "").append(1, letter);
    return "r! \"" + quoted + "\"\n";
}

} // namespace

bool shut_down(std::chrono::minutes delay, std::string_view message, AfterShutdown what) {
    ProgramStart start;
    start.words = {"shutdown", what == AfterShutdown::restart ? "-r" : "-P", "--", "+" + std::to_string(delay.count())};
    if (!message.empty()) start.words.emplace_back(message);
    start.streams.fill(ProgramStart::nowhere);
    ChildProcess program(std::move(start));
    return program.error() == 0 && program.wait(std::nullopt) == 0;
}

int delete_at_restart(std::string_view path, const std::string& rules) {
    const std::filesystem::path name = native_path(path);
    if (!name.has_filename() || name.filename() == "." || name.filename() == "..") return EINVAL;
    std::error_code error;
    const std::filesystem::path directory =
        std::filesystem::canonical(name.has_parent_path() ? name.parent_path() : ".", error);
    if (error) return error.value();
    const std::string target = directory / name.filename();
    struct stat status {};
    if (::lstat(target.c_str(), &status) != 0) return errno;
    if (!is_plain(target)) return EINVAL;

    const std::string own = rules + "/norda-" + std::to_string(own_id()) + "-" + std::to_string(steady_clock()) + ".conf";
    return write_system_file(own, rule(target) + rule(own));
}

} // namespace platform
