// Writes lines to the console and the logs. Every folder of the program can use these functions.
//
// The console hub belongs to a later folder. So it registers its own function here when the program starts (`set_line_writer`).
// Until then, all text goes to the standard error output. These functions never throw.
#pragma once

#include <cstdint>
#include <string_view>

namespace cono {

// Information, warning, error, debug, performance.
enum class Line_Kind : std::uint8_t { I, W, E, D, P };

// The line has no colour of its own. All other colours have the form 0x00BBGGRR.
inline constexpr std::uint32_t Colour_Default = 0x1000000;

// The options of a line or of a part of a line.
struct LineOptions {
    std::uint32_t colour = Colour_Default;
    bool To_File = true;
    bool To_Screen = true;
};

// Writes a complete line.
void Put_Line(std::string_view text, Line_Kind kind, const LineOptions& options = {});
// Writes a part of a line. A later `Put_Line` of the same kind ends the line.
void Put(std::string_view text, Line_Kind kind, const LineOptions& options = {});

// The function of the hub that receives every line and every part of a line.
using LineWriter = void (*)(std::string_view text, Line_Kind kind, bool new_line_before, bool new_line_after,
                            const LineOptions& options) noexcept;
void set_line_writer(LineWriter writer);

} // namespace cono
