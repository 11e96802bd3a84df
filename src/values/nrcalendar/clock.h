// The system time: how the whole system counts, compares and reads it.
//
// A time is a number of seconds since 1972-01-01 00:00:00 UTC, an interval a number of seconds, so sums and differences are
// plain arithmetic (`time + 2`, `a - b`). Two times are compared with the operations below, never with `==` or `<`: they are
// the same when they round to the same millisecond. In many places 0.0 means "no time".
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

// From 1970-01-01, where other clocks begin, to the time 0.0.
inline constexpr double seconds_from_1970 = 63'072'000;

// A time that no clock reaches: 2098-11-29 00:00:00 UTC.
inline constexpr TTIME Far_Future = 4'004'985'600.0;

// --- comparison

// Halves go away from zero.
inline double rounded_ms_count(TTIME time) { return std::round(time * 1000); }
inline TTIME Round_To_Ms(TTIME time) { return rounded_ms_count(time) / 1000; }

inline bool Equal(TTIME a, TTIME b) { return rounded_ms_count(a) == rounded_ms_count(b); }
inline bool Less(TTIME a, TTIME b) { return rounded_ms_count(a) < rounded_ms_count(b); }
inline bool Less_Equal(TTIME a, TTIME b) { return rounded_ms_count(a) <= rounded_ms_count(b); }
inline bool Greater(TTIME a, TTIME b) { return Less(b, a); }
inline bool Greater_Equal(TTIME a, TTIME b) { return Less_Equal(b, a); }

// The argument itself, not rounded; of two equal times `Min` gives the first and `Max` the second.
inline TTIME Min(TTIME a, TTIME b) { return Less_Equal(a, b) ? a : b; }
inline TTIME Max(TTIME a, TTIME b) { return Greater(a, b) ? a : b; }
inline TTIME Clamp(TTIME time, TTIME low, TTIME high) { return Less(time, low) ? low : Greater(time, high) ? high : time; }

// --- arithmetic with a rounded or converted result

inline TTIME Add_Rounded(TTIME time, TINTERVAL interval) { return Round_To_Ms(time + interval); }
inline TINTERVAL Diff_Rounded(TTIME a, TTIME b) { return Round_To_Ms(a - b); }

// The nearest whole second; a range error outside 32 bits.
inline std::int32_t Round_Seconds(TINTERVAL interval) { return checked::rounded<std::int32_t>(interval); }
inline std::int32_t Diff_Seconds(TTIME a, TTIME b) { return Round_Seconds(a - b); }

constexpr double in_seconds(Duration duration) {
    return static_cast<double>(static_cast<long double>(duration.count()) * 1e-9L);
}
constexpr TTIME Add_Duration(TTIME time, Duration duration) { return time + in_seconds(duration); }
constexpr TTIME Sub_Duration(TTIME time, Duration duration) { return time - in_seconds(duration); }

// TIME_ERROR when the difference has more nanoseconds than 64 bits hold.
Duration Diff_Duration(TTIME a, TTIME b);

struct IntervalParts {
    std::int32_t days = 0;
    std::int32_t hours = 0;
    std::int32_t minutes = 0;
    std::int32_t seconds = 0;
    std::int32_t milliseconds = 0;
    bool operator==(const IntervalParts&) const = default;
};

// The parts may have any sign and size; a range error when their whole seconds leave 32 bits.
TINTERVAL Interval_Of(const IntervalParts& parts);

// The parts of the interval without its sign. The last half of a millisecond gives 1000 milliseconds, which are not carried.
// All parts are 0 for an interval whose seconds leave 32 bits.
IntervalParts Split_Interval(TINTERVAL interval);

// --- the process clock; any thread may use it

// The current system time: the computer's clock with the correction that `Set_Clock` has made.
TTIME Clock();

// The computer's own clock.
TTIME Raw_Clock();

// From now on `Clock` goes on from this time. The kernel's time arrives here, so 0.0 ("no time") and a time that is no finite
// number change nothing.
void Set_Clock(TTIME time);

// Takes one millisecond off the correction: called again and again, it leads `Clock` back to `Raw_Clock` without a jump.
void Slew_Clock();

} // namespace nrcalendar
