// The text of a message's transaction, as traces show it: " B(7)".
#pragma once

#include <cstdint>
#include <string>

namespace transstore {

// The kinds 0 to 9; 0 is no transaction.
inline constexpr std::uint8_t last_kind = 9;

std::string Image_Number(std::uint32_t number);

// Empty for kind 0; a range error above the last kind.
std::string Image_State(std::uint8_t kind, std::uint32_t number);

} // namespace transstore
