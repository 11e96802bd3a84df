#include "recording/replay_times.h"

#include "tests/recording/recording_room.h"

using namespace datarec;
using namespace std::chrono_literals;

using ReplayTimes = RecordingRoom;

TEST_F(ReplayTimes, KeepThePositionInTheHour) {
    const struct {
        const char *now, *begin;
        int hours, hours_with_now;
    } cases[] = {
        {"13:20:00", "10:30:00", 3, 2},
        {"13:20:00", "10:10:00", 4, 3},
        {"13:20:07.250", "10:20:07.250", 3, 3},
        {"09:00:00", "10:59:59.999", -1, -2},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Replay_Offset(at(c.now), at(c.begin), false), c.hours * hour) << c.begin;
        EXPECT_EQ(Replay_Offset(at(c.now), at(c.begin), true), c.hours_with_now * hour) << c.begin;
    }
    EXPECT_TRUE(nrcalendar::Equal(Hour_Position_Time(at("10:05:00"), at("13:20:07.250")), at("10:20:07.250")));
    EXPECT_TRUE(nrcalendar::Equal(Hour_Position_Time(at("10:25:00"), at("13:20:07.250")), at("11:20:07.250")));

    // The times of old recordings have a higher floating-point resolution than the present time. The replay must begin at once
    // even then.
    for (TTIME now = at("13:20:00"); now < at("13:20:01"); now += 0.000137) {
        const TTIME begin = Hour_Position_Time(at("10:05:00", "05-03-1975"), now);
        ASSERT_NEAR(begin + Replay_Offset(now, begin, false), now, 0.01);
    }

    EXPECT_EQ(Wait_Time(at("10:00:01.005"), 3 * hour, at("13:00:00")), 1005ms);
    EXPECT_EQ(Wait_Time(at("10:00:00"), 0, at("13:00:00")), 0ms);
    EXPECT_THROW(Wait_Time(at("10:00:00"), 600 * hour, at("10:00:00")), errors::RANGE_ERROR);
}

TEST_F(ReplayTimes, ShiftEveryTimeThatIsOne) {
    using global::TUNIVAL;
    using K = global::TUNIVALKIND;
    const auto record = [](double time) {
        global::ValueHeader stamped;
        stamped.proc_alarm_time = time;
        global::TARR cells;
        cells.Append({K::TMA, time, stamped});
        cells.Append({K::TMA, 0.0});
        cells.Append({K::TMR, 5.0});
        stamped.time = time + 1;
        return TUNIVAL(K::REC, global::RecordPayload{cells, 0, 3}, stamped);
    };
    TUNIVAL value = record(100);
    Shift_Value_Times(value, hour);
    EXPECT_EQ(value, record(3700));
    value = TUNIVAL(K::TMA, 100.0);
    Shift_Value_Times(value, hour);
    EXPECT_EQ(value, TUNIVAL(K::TMA, 3700.0));
}
