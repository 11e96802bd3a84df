#include "foundation/clocks/ticks.h"

#include "base/checked.h"
#include "platform/clock.h"

namespace nrlrduration::utils {

std::int64_t Tick_Count() { return static_cast<std::uint32_t>(platform::steady_clock() / 1'000'000); }

std::int64_t Elapsed(std::int64_t from, std::int64_t to) {
    return static_cast<std::int32_t>(checked::to<std::uint32_t>(to) - checked::to<std::uint32_t>(from));
}

} // namespace nrlrduration::utils
