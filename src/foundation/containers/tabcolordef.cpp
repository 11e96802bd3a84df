#include "foundation/containers/tabcolordef.h"

namespace tabcolordef {

namespace {

constexpr Palette palette{
    0xFFFFFF, 0xEFEFEF, 0xDFDFDF, 0xCFCFCF, 0xC0C0C0, 0xB8B8B8, 0xB0B0B0, 0xA8A8A8, //
    0x9F9F9F, 0x8F8F8F, 0x808080, 0x707070, 0x5F5F5F, 0x4F4F4F, 0x3F3F3F, 0x000000, //
    0xE0FFFF, 0xCCFFFF, 0xC6FFFF, 0xBFFFFF, 0x8FFFFF, 0x7FFFFF, 0x4FFFFF, 0x00FFFF, //
    0x00EFEF, 0x00DFDF, 0x00D0D0, 0x00C0C0, 0x00A0A0, 0x008080, 0x006060, 0x004040, //
    0xFFFFE0, 0xFFFFCC, 0xFFFFC6, 0xFFFFBF, 0xFFFF8F, 0xFFFF7F, 0xFFFF4F, 0xFFFF00, //
    0xEFEF00, 0xDFDF00, 0xD0D000, 0xC0C000, 0xA0A000, 0x808000, 0x606000, 0x404000, //
    0xE0FFE0, 0xCCFFCC, 0xC6FFC6, 0xBFFFBF, 0x8FFF8F, 0x7FFF7F, 0x4FFF4F, 0x00FF00, //
    0x00EF00, 0x00DF00, 0x00D000, 0x00C000, 0x00A000, 0x008000, 0x006000, 0x004000, //
    0xE0E0FF, 0xC0C0FF, 0xA0A0FF, 0x8080FF, 0x6060FF, 0x4040FF, 0x2020FF, 0x0000FF, //
    0x0000EF, 0x0000DF, 0x0000D0, 0x0000C0, 0x0000A0, 0x000080, 0x000060, 0x000040, //
    0xFFE0FF, 0xFFC0FF, 0xFFA0FF, 0xFF80FF, 0xFF60FF, 0xFF3FFF, 0xFF20FF, 0xFF00FF, //
    0xEF00EF, 0xDF00DF, 0xD000D0, 0xC000C0, 0xA000A0, 0x800080, 0x600060, 0x400040, //
    0xFFE0E0, 0xFFC0C0, 0xFFA0A0, 0xFF8080, 0xFF6060, 0xFF4040, 0xFF2020, 0xFF0000, //
    0xEF0000, 0xDF0000, 0xD00000, 0xC00000, 0xA00000, 0x800000, 0x600000, 0x400000, //
    0x6480FF, 0x6480FF, 0x0080FF, 0x0080FF, 0x7F00FF, 0x7F00FF, 0x3F007F, 0x3F007F, //
    0xCFFF00, 0xCFFF00, 0xC7D700, 0xC7D700, 0x97AF00, 0x97AF00, 0xFFFFFF, 0x000000  //
};

constexpr std::size_t repetitions = 10;
constexpr std::size_t first_extra = repetitions * palette.size();
constexpr Color white = 0xFFFFFF;

constinit ExtraColors extra_colors{};

} // namespace

const Palette& Default_Palette() { return palette; }

std::vector<Color> Color_Table() {
    std::vector<Color> table;
    table.reserve(first_extra + extra_colors.size());
    for (std::size_t i = 0; i < repetitions; ++i) table.insert(table.end(), palette.begin(), palette.end());
    return table;
}

std::vector<Color> Color_Table_With_Extra() {
    std::vector<Color> table = Color_Table();
    table.insert(table.end(), extra_colors.begin(), extra_colors.end());
    return table;
}

ExtraColors Extra_Colors() { return extra_colors; }

void Set_Extra_Colors(const ExtraColors& colors) { extra_colors = colors; }

Color Color_Of(std::uint32_t index) {
    if (index < palette.size()) return palette[index];
    if (index >= first_extra && index < first_extra + extra_colors.size()) return extra_colors[index - first_extra];
    return white;
}

} // namespace tabcolordef
