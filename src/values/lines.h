// Lines for the console and the logs, from everywhere in the program.
//
// The console hub stands above most folders, so it fills the slot here when the program starts. Until then whole lines go to
// the standard error output. No call ever raises.
#pragma once

#include <cstdint>
#include <string_view>

namespace cono {

// Information, warning, error, debug, performance.
enum class Line_Kind : std::uint8_t { I, W, E, D, P };

// No colour of its own; others are 0x00BBGGRR.
inline constexpr std::uint32_t Colour_Default = 0x1000000;

// What a line, or a piece of one, says about itself.
struct LineOptions {
    std::uint32_t colour = Colour_Default;
    bool To_File = true;
    bool To_Screen = true;
};

// One whole line.
void Put_Line(std::string_view text, Line_Kind kind, const LineOptions& options = {});
// A piece of a line, which a later `Put_Line` of the same kind ends.
void Put(std::string_view text, Line_Kind kind, const LineOptions& options = {});

// The hub's place: gets every line and piece.
using LineWriter = void (*)(std::string_view text, Line_Kind kind, bool new_line_before, bool new_line_after,
                            const LineOptions& options) noexcept;
void set_line_writer(LineWriter writer);

} // namespace cono
