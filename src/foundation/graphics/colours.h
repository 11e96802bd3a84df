// The default colour palette and the colour tables made from it.
//
// A table is the palette ten times in a row, and after it the extra colours where they are wanted. There is no lock: the extra
// colours are set before other threads read them.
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
std::vector<Color> Color_Table_With_Extra(); // and the extra ones

// All 0 until they are set.
ExtraColors Extra_Colors();
void Set_Extra_Colors(const ExtraColors& colors);

// The colour of the first palette or an extra colour, by its index in the table with extra colours; white for all others.
Color Color_Of(std::uint32_t index);

} // namespace tabcolordef
