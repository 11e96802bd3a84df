// The texts of the debug heap. They are built in memory of a fixed size. A text that is too long is cut off.
#pragma once

#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "foundation/memory/debug_heap.h"

namespace mirelox {

class Text {
public:
    Text(const Text&) = delete;

    Text& operator<<(std::string_view text) noexcept;
    Text& operator<<(const char* text) noexcept { return *this << std::string_view(text); }
    Text& operator<<(const void* address) noexcept;
    Text& operator<<(const Traceback& traceback) noexcept; // one line for each call
    template <std::integral Number>
    Text& operator<<(Number number) noexcept {
        return add_number(static_cast<std::int64_t>(number));
    }

    const char* c_str() const noexcept { return room_.data(); }
    operator std::string_view() const noexcept { return {room_.data(), length_}; }

protected:
    explicit Text(std::span<char> room) noexcept : room_(room) { room_[0] = '\0'; }

private:
    Text& add_number(std::int64_t number) noexcept;

    std::span<char> room_;
    std::size_t length_ = 0;
};

template <std::size_t size>
class TextOf : std::array<char, size>, public Text {
public:
    TextOf() noexcept : Text({this->data(), size}) {}
};

void add_banner(Text& text, const Settings& settings) noexcept;
void add_tracebacks(Text& text, const Block& block) noexcept;
void add_second_release(Text& text, const Block& block, const Traceback& second) noexcept;
// Describes the bytes that were overwritten in a released block. If the block still has its pattern, adds nothing and returns
// False.
bool add_overwritten_bytes(Text& text, Block& block, const Settings& settings) noexcept;
void add_summary(Text& text, std::size_t bad_blocks, std::size_t checked_bytes, bool verbose) noexcept;
void add_realloc_complaint(Text& text) noexcept;

} // namespace mirelox
