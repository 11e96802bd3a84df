// Collects the lines that the program writes to its console, each with the letter of its kind in front: "E text".
#pragma once

#include <mutex>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "values/lines.h"

class WrittenLines {
public:
    WrittenLines() {
        take();
        cono::set_line_writer(&keep);
    }

    // Returns the lines that have been written since the last call.
    static std::vector<std::string> take() {
        const std::scoped_lock guard(lock());
        return std::exchange(lines(), {});
    }

private:
    // The lock and the lines are never destroyed, because threads may write lines until the process ends.
    static std::mutex& lock() {
        static auto& mutex = *new std::mutex;
        return mutex;
    }
    static std::vector<std::string>& lines() {
        static auto& kept = *new std::vector<std::string>;
        return kept;
    }
    static void keep(std::string_view text, cono::Line_Kind kind, bool, bool, const cono::LineOptions&) noexcept {
        const std::scoped_lock guard(lock());
        lines().push_back("IWEDP"[static_cast<int>(kind)] + (" " + std::string(text)));
    }
};
