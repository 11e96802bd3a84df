// The description of a font, in the memory layout that all programs of the system use.
#pragma once

#include <array>
#include <cstdint>

namespace systypes {

struct TLOGFONT {
    std::int32_t height = 0;
    std::int32_t width = 0;
    std::int32_t escapement = 0;
    std::int32_t orientation = 0;
    std::int32_t weight = 0;
    std::array<std::uint8_t, 8> attributes{};
    std::array<char16_t, 32> face_name{};
};
static_assert(sizeof(TLOGFONT) == 92);

inline constexpr TLOGFONT Empty_Font{};

} // namespace systypes
