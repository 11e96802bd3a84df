// The default colour palette, and colour tables that are made from it.
//
// A colour table contains the palette ten times in a row, and optionally the extra colours after it. There is no lock: the
// extra colours must be set before other threads read them.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace tabcolordef {

using Color = std::uint32_t; // 0x00RRGGBB
using Palette = std::array<Color, 128>;
using ExtraColors = std::array<Color, 11>;

const Palette& Default_Palette();

std::vector<Color> Color_Table();            // 1,280 colours
std::vector<Color> Color_Table_With_Extra(); // followed by the 11 extra colours

// The extra colours are 0 until they are set.
ExtraColors Extra_Colors();
void Set_Extra_Colors(const ExtraColors& colors);

// Returns the colour at an index of the table with extra colours. Only the first of the ten palettes and the extra colours
// count; for all other indices, the result is white.
Color Color_Of(std::uint32_t index);

} // namespace tabcolordef
