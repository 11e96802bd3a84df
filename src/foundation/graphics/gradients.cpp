#include "foundation/graphics/gradients.h"

#include "base/checked.h"

namespace types {

// After NOGRADIENT, the enumeration has five directions, and then the same five in reverse. But the horizontal kinds are
// exchanged: GRADIENTHORIZONTAL stands for the reversed direction.
constexpr std::int32_t directions = 5;
constexpr std::int32_t horizontal = 3;

TGRADIENT To_Gradient(std::int32_t direction, bool reverse) {
    const bool second_half = reverse != (direction == horizontal);
    const std::int32_t code = checked::add(direction, second_half ? 1 + directions : 1);
    const auto kind = static_cast<TGRADIENT>(checked::to<std::uint8_t>(code));
    if (!enumeration::is_listed(kind)) checked::fail("no such gradient");
    return kind;
}

Gradient From_Gradient(TGRADIENT kind) {
    const std::int32_t code = enumeration::code(kind);
    const std::int32_t direction = (code + directions - 1) % directions;
    return {direction, (code > directions) != (direction == horizontal)};
}

} // namespace types
