// The system time: the type of all times in the system, the comparison of times, and the clock.
//
// A time is the number of seconds since 1972-01-01 00:00:00 UTC, and an interval is a number of seconds. So sums and
// differences use the normal operators (`time + 2`, `a - b`). Compare two times only with the functions below, never with `==`
// or `<`: two times are equal if they round to the same millisecond. In many places 0.0 means "no time".
#pragma once

#include <chrono>
#include <cmath>
#include <cstdint>

#include "base/checked.h"
#include "base/errors.h"

namespace nrcalendar {

using TTIME = double;
using TINTERVAL = double;
using Duration = std::chrono::nanoseconds;

using TIME_ERROR = errors::Named<"NRCALENDAR.TIME_ERROR">;

// The seconds from 1970-01-01, the epoch of other clocks, to the time 0.0.
inline constexpr double seconds_from_1970 = 63'072'000;

// A time later than all real ones: 2098-11-29 00:00:00 UTC.
inline constexpr TTIME Far_Future = 4'004'985'600.0;

// --- comparison

// Halves are rounded away from zero.
inline double rounded_ms_count(TTIME time) { return std::round(time * 1000); }
inline TTIME Round_To_Ms(TTIME time) { return rounded_ms_count(time) / 1000; }

inline bool Equal(TTIME a, TTIME b) { return rounded_ms_count(a) == rounded_ms_count(b); }
inline bool Less(TTIME a, TTIME b) { return rounded_ms_count(a) < rounded_ms_count(b); }
inline bool Less_Equal(TTIME a, TTIME b) { return rounded_ms_count(a) <= rounded_ms_count(b); }
inline bool Greater(TTIME a, TTIME b) { return Less(b, a); }
inline bool Greater_Equal(TTIME a, TTIME b) { return Less_Equal(b, a); }

// These return one of their arguments, not rounded. If the two times are equal, `Min` returns the first one and `Max` the
// second one.
inline TTIME Min(TTIME a, TTIME b) { return Less_Equal(a, b) ? a : b; }
inline TTIME Max(TTIME a, TTIME b) { return Greater(a, b) ? a : b; }
inline TTIME Clamp(TTIME time, TTIME low, TTIME high) { return Less(time, low) ? low : Greater(time, high) ? high : time; }

// --- arithmetic with a rounded or converted result

inline TTIME Add_Rounded(TTIME time, TINTERVAL interval) { return Round_To_Ms(time + interval); }
inline TINTERVAL Diff_Rounded(TTIME a, TTIME b) { return Round_To_Ms(a - b); }

// Rounds to the nearest second. Throws a range error if the result does not fit into 32 bits.
inline std::int32_t Round_Seconds(TINTERVAL interval) { return checked::rounded<std::int32_t>(interval); }
inline std::int32_t Diff_Seconds(TTIME a, TTIME b) { return Round_Seconds(a - b); }

constexpr double in_seconds(Duration duration) {
    return static_cast<double>(static_cast<long double>(duration.count()) * 1e-9L);
}
constexpr TTIME Add_Duration(TTIME time, Duration duration) { return time + in_seconds(duration); }
constexpr TTIME Sub_Duration(TTIME time, Duration duration) { return time - in_seconds(duration); }

// Throws TIME_ERROR if the difference in nanoseconds does not fit into 64 bits.
Duration Diff_Duration(TTIME a, TTIME b);

struct IntervalParts {
    std::int32_t days = 0;
    std::int32_t hours = 0;
    std::int32_t minutes = 0;
    std::int32_t seconds = 0;
    std::int32_t milliseconds = 0;
    bool operator==(const IntervalParts&) const = default;
};

// The parts can have any sign and size. Throws a range error if the sum in whole seconds does not fit into 32 bits.
TINTERVAL Interval_Of(const IntervalParts& parts);

// The parts of the absolute value of the interval. Milliseconds are rounded, so the result can contain 1000 milliseconds. All
// parts are 0 if the seconds do not fit into 32 bits.
IntervalParts Split_Interval(TINTERVAL interval);

// --- the clock of the process; any thread can use it

// The current system time: the computer's clock plus the correction that `Set_Clock` has stored.
TTIME Clock();

// The computer's clock without the correction.
TTIME Raw_Clock();

// Sets `Clock` to this time by changing the correction. The time comes from the kernel, so 0.0 ("no time") and values that are
// not finite are ignored.
void Set_Clock(TTIME time);

// Reduces the correction by one millisecond. Repeated calls bring `Clock` back to `Raw_Clock` without a jump.
void Slew_Clock();

} // namespace nrcalendar
