#include "values/nrcalendar/clock.h"

#include <cstdlib>
#include <mutex>

#include "foundation/clocks/base_clock.h"

namespace nrcalendar {

namespace {

// Protects the correction and every reading of the base clock, so that `Clock` always adds the correction to a reading of the
// same moment.
constinit std::mutex clock_lock;
constinit double correction = 0.0;

TTIME base_clock() { return Round_To_Ms(in_seconds(Duration(nros_primitives::Clock())) - seconds_from_1970); }

} // namespace

Duration Diff_Duration(TTIME a, TTIME b) {
    try {
        return Duration(checked::rounded<std::int64_t>(static_cast<long double>(a - b) * 1e9L));
    } catch (const errors::RANGE_ERROR&) {
        throw TIME_ERROR("difference of times outside its range");
    }
}

TINTERVAL Interval_Of(const IntervalParts& parts) {
    const auto& [days, hours, minutes, seconds, milliseconds] = parts;
    const std::int32_t whole_hours = checked::add(checked::multiply(days, 86'400), checked::multiply(hours, 3600));
    const std::int32_t whole = checked::add(checked::add(whole_hours, checked::multiply(minutes, 60)), seconds);
    return whole + milliseconds / 1000.0;
}

IntervalParts Split_Interval(TINTERVAL interval) {
    const double size = std::abs(interval);
    if (!(size < 2'147'483'648.0)) return {};
    const auto whole = static_cast<std::int32_t>(size);
    return {.days = whole / 86'400,
            .hours = whole / 3600 % 24,
            .minutes = whole / 60 % 60,
            .seconds = whole % 60,
            .milliseconds = static_cast<std::int32_t>(std::round((size - whole) * 1000))};
}

TTIME Clock() {
    const std::lock_guard guard(clock_lock);
    return Round_To_Ms(correction + base_clock());
}

TTIME Raw_Clock() {
    const std::lock_guard guard(clock_lock);
    return base_clock();
}

void Set_Clock(TTIME time) {
    if (!std::isfinite(rounded_ms_count(time)) || Equal(time, 0.0)) return;
    const std::lock_guard guard(clock_lock);
    correction = time - base_clock();
}

void Slew_Clock() {
    constexpr double step = 0.001;
    const std::lock_guard guard(clock_lock);
    correction = std::abs(correction) <= step ? 0.0 : correction - std::copysign(step, correction);
}

} // namespace nrcalendar
