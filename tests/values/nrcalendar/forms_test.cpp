// Conversions of times for other interfaces: field communication, ODBC and files.
#include "values/nrcalendar/field_times.h"
#include "values/nrcalendar/file_times.h"
#include "values/nrcalendar/odbc_times.h"

#include <gtest/gtest.h>

#include <limits>

#include <sqltypes.h>

using namespace nrcalendar;
using namespace std::chrono_literals;

namespace {

constexpr std::int32_t forms_zone = 3600;

class TimeForms : public ::testing::Test {
protected:
    TimeForms() { Set_Local_Offsets(forms_zone, 3600); }
    ~TimeForms() override { Set_Local_Offsets(0, 0); }
};

const TTIME summer = Time_Of_UTC({2026, 7, 1}, 12h + 346ms);

} // namespace

TEST_F(TimeForms, FieldCommunication) {
    const ClockTime fields{.date = {2026, 7, 1}, .hour = 12, .millisecond = 346};
    EXPECT_EQ(lnk::Split(summer), fields);
    EXPECT_EQ(lnk::Split_Local(summer).hour, 13);
    EXPECT_EQ(lnk::Time_Of(fields), (TVALID_TIME{summer, true}));
    EXPECT_EQ(lnk::Time_Of_Local(fields), (TVALID_TIME{summer - 3600, true}));
    EXPECT_EQ(lnk::Time_Of({.date = {2026, 2, 29}}), TVALID_TIME{});
    EXPECT_EQ(lnk::Time_Of_Local({.date = {1900, 1, 1}}), TVALID_TIME{});
    EXPECT_EQ(lnk::Image(summer, " rrrr-mm-dd hh:mi:ss.mss"), " 2026-07-01 12:00:00.346");
    EXPECT_EQ(lnk::Value("2026-07-01 12:00:00.346", "rrrr-mm-dd hh:mi:ss.mss"), summer);
    EXPECT_EQ(lnk::To_Local(summer, std::nullopt), summer + 7200);
    EXPECT_EQ(lnk::From_Local(summer, 2), summer - 7200);
}

TEST_F(TimeForms, FileTimes) {
    constexpr std::int64_t epoch = 117'075'456'000'000'000;
    EXPECT_EQ(lnk::To_File_Time(0.0), epoch);
    EXPECT_EQ(lnk::To_File_Time(lnk::Null_Time), 0);
    EXPECT_EQ(lnk::From_File_Time(epoch + 5'000'000), 0.5);
    EXPECT_EQ(lnk::From_File_Time(0), -11'707'545'600.0);
    EXPECT_THROW(lnk::To_File_Time(1e12), errors::RANGE_ERROR);
    EXPECT_THROW(lnk::From_File_Time(std::numeric_limits<std::int64_t>::min()), errors::RANGE_ERROR);

    EXPECT_EQ(os::From_OS_Time(1'782'907'200), Time_Of_UTC({2026, 7, 1}, 12h));
    EXPECT_THROW(os::From_OS_Time(4'102'444'800), errors::RANGE_ERROR); // 2100
}

TEST_F(TimeForms, SqlTimestamps) {
    const TIMESTAMP_STRUCT utc = odbc::To_Timestamp(summer + 0.0004);
    EXPECT_EQ(utc.year, 2026);
    EXPECT_EQ(utc.hour, 12);
    EXPECT_EQ(utc.fraction, 346'000'000u);
    EXPECT_EQ(odbc::From_Timestamp(utc), summer);

    TIMESTAMP_STRUCT local = odbc::To_Timestamp_Local(summer, forms_zone);
    EXPECT_EQ(local.hour, 14);
    EXPECT_EQ(odbc::From_Timestamp_Local(local, forms_zone), summer);

    // UTC times are exact to the nanosecond, local times to the millisecond.
    local.fraction = 999'999'999;
    EXPECT_EQ(odbc::From_Timestamp_Local(local, forms_zone), Time_Of_UTC({2026, 7, 1}, 12h + 999ms));
    EXPECT_EQ(odbc::From_Timestamp(local), Time_Of_UTC({2026, 7, 1}, 14h + 999'999'999ns));

    local.year = 2100;
    EXPECT_THROW(odbc::From_Timestamp(local), errors::RANGE_ERROR);
    EXPECT_THROW(odbc::From_Timestamp_Local(local, forms_zone), errors::RANGE_ERROR);
    local.year = 2026;
    local.month = 2;
    local.day = 29;
    EXPECT_THROW(odbc::From_Timestamp(local), TIME_ERROR);
}
