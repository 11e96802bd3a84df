// The functions of `os_services_windows` for files and for time formats (system_forms.h).
#include <chrono>
#include <cmath>
#include <filesystem>

#include "foundation/text/letters/utf8.h"
#include "foundation/text/patterns.h"
#include "platform/files/file_system.h"
#include "platform/files/path.h"
#include "process/os/files_and_process.h"
#include "process/os/system_forms.h"

namespace os_services_windows {

namespace {

namespace chrono = std::chrono;
namespace fs = std::filesystem;
using nrcalendar::ClockTime;

constexpr std::int64_t ms_from_1601 = 11'707'545'600'000;       // from 1601-01-01 to the time 0.0
constexpr std::int64_t units_to_1970 = 116'444'736'000'000'000; // from 1601-01-01 to 1970-01-01
constexpr chrono::sys_days variant_start = chrono::year(1899) / 12 / 30;
constexpr std::int64_t ms_of_day = 86'400'000;

// Platform times are in nanoseconds since 1970.
TTIME system_time(platform::FileTime time) { return From_File_Time(static_cast<TFILETIME>(time / 100 + units_to_1970)); }

std::optional<platform::FileTime> platform_time(TTIME time) {
    const TFILETIME units = To_File_Time(time);
    if (units == 0) return std::nullopt;
    return (static_cast<std::int64_t>(units) - units_to_1970) * 100;
}

TFILE_HANDLE open_claimed(std::string_view name, platform::FileAccess access) {
    TFILE_HANDLE file = platform::open_file(name, access);
    if (file && !platform::claim(file, access != platform::FileAccess::READ)) file.close();
    return file;
}

// The matcher also knows sets like "[a-z]", but these searches do not. So "[" is converted to an ordinary character.
std::string without_sets(std::string_view wildcards) {
    std::string result;
    for (const char c : wildcards) result += c == '[' ? "[[]" : std::string(1, c);
    return result;
}

} // namespace

ClockTime To_System_Time(TTIME time) { return nrcalendar::clock_time(nrcalendar::Split_UTC(time)); }

TFILETIME To_File_Time(TTIME time) {
    if (nrcalendar::Equal(time, 0.0)) return 0;
    const double ms = nrcalendar::rounded_ms_count(nrcalendar::time_of_utc_clock(To_System_Time(time)));
    return static_cast<TFILETIME>((static_cast<std::int64_t>(ms) + ms_from_1601) * 10'000);
}

TTIME From_File_Time(TFILETIME time) {
    static const TTIME first = nrcalendar::Time_Of_UTC({1901, 1, 1});
    static const TTIME last = nrcalendar::Time_Of_UTC({2099, 12, 31}, chrono::hours(24));
    const TTIME result = static_cast<double>(static_cast<std::int64_t>(time / 10'000) - ms_from_1601) / 1000;
    return result >= first && result < last ? result : 0.0;
}

TTIME From_Variant_Time(double days) {
    // The valid years are 100 to 9999. A day before 1899-12-30 is a negative number, but its fraction is still the time since
    // midnight.
    if (!(days > -657'435 && days < 2'958'466)) throw nrcalendar::TIME_ERROR("no date");
    const double whole = std::trunc(days);
    const std::int64_t ms = std::llround(std::abs(days - whole) * ms_of_day);
    const chrono::year_month_day date = variant_start + chrono::days(static_cast<std::int64_t>(whole) + ms / ms_of_day);
    const chrono::hh_mm_ss time(chrono::milliseconds(ms % ms_of_day));

    ClockTime reading;
    reading.date = {static_cast<int>(date.year()), static_cast<std::int32_t>(static_cast<unsigned>(date.month())),
                    static_cast<std::int32_t>(static_cast<unsigned>(date.day()))};
    reading.hour = static_cast<std::int32_t>(time.hours().count());
    reading.minute = static_cast<std::int32_t>(time.minutes().count());
    reading.second = static_cast<std::int32_t>(time.seconds().count());
    reading.millisecond = static_cast<std::int32_t>(time.subseconds().count());
    nrcalendar::check_date(reading.date);
    return nrcalendar::Time_Of_Local(reading, nrcalendar::Local_Offset());
}

double To_Variant_Time(TTIME time) {
    const ClockTime reading = nrcalendar::Split_Local(time, nrcalendar::Local_Offset());
    const chrono::sys_days date = chrono::year(reading.date.year) / reading.date.month / reading.date.day;
    const chrono::milliseconds time_of_day = chrono::hours(reading.hour) + chrono::minutes(reading.minute) +
                                             chrono::seconds(reading.second) + chrono::milliseconds(reading.millisecond);
    return static_cast<double>((date - variant_start).count()) + static_cast<double>(time_of_day.count()) / ms_of_day;
}

TFILE_HANDLE Open_File_Read_Write(std::string_view name) {
    return open_claimed(name, platform::FileAccess::READ_WRITE_OR_CREATE);
}
TFILE_HANDLE Open_File_For_Write(std::string_view name) { return open_claimed(name, platform::FileAccess::WRITE); }
TFILE_HANDLE Open_File_For_Read(std::string_view name) { return open_claimed(name, platform::FileAccess::READ); }

TFILE_TIMES Get_File_Times(const TFILE_HANDLE& file) {
    const auto facts = platform::file_facts(file);
    if (!facts) return {};
    return {facts->created ? system_time(*facts->created) : 0.0, system_time(facts->accessed), system_time(facts->written),
            true};
}

TFILE_TIMES Get_File_Times(std::string_view name) {
    const TFILE_HANDLE file = Open_File_For_Read(name);
    return file ? Get_File_Times(file) : TFILE_TIMES{};
}

bool Set_File_Times(const TFILE_HANDLE& file, TTIME /*creation*/, TTIME last_access, TTIME last_write) {
    return platform::set_file_times(file, platform_time(last_access), platform_time(last_write));
}

bool Set_File_Times(std::string_view name, TTIME creation, TTIME last_access, TTIME last_write) {
    const TFILE_HANDLE file = Open_File_For_Write(name);
    return file && Set_File_Times(file, creation, last_access, last_write);
}

bool Set_File_Attributes_Normal(std::string_view name) { return os_services::Clear_File_Attributes(name); }
bool Set_Read_Only(std::string_view name, bool read_only) { return os_services::Set_Read_Only_Flag(name, read_only); }

struct TSEARCH {
    fs::directory_iterator next;
    std::string wildcards;
};

TFIND_RESULT Find_First_File(std::string_view pattern) {
    const fs::path path = platform::native_path(pattern);
    std::error_code error;
    fs::directory_iterator first(path.has_parent_path() ? path.parent_path() : ".", error);
    if (error) return {};
    const auto search = std::make_shared<TSEARCH>(std::move(first), without_sets(path.filename().string()));
    TFIND_RESULT result = Find_Next_File(*search);
    if (result.Found) result.Handle = search;
    return result;
}

TFIND_RESULT Find_Next_File(TSEARCH& search) {
    std::error_code error;
    while (search.next != fs::directory_iterator()) {
        const fs::directory_entry entry = *search.next;
        search.next.increment(error);
        const std::string name = entry.path().filename().string();
        if (!krvu::sfutf8::Is_Valid(name) || !fnmatch::Match(name, search.wildcards, true, false)) continue;

        TFIND_RESULT result;
        result.Found = true;
        result.Name = krvu::sbutf8::BOUNDED_1000(name);
        if (entry.is_regular_file(error)) result.Size = static_cast<std::int64_t>(entry.file_size(error));
        const fs::file_time_type written = entry.last_write_time(error);
        if (!error) result.Last_Write = system_time(chrono::file_clock::to_sys(written).time_since_epoch().count());
        return result;
    }
    return {};
}

std::uint32_t Get_Drive_Type(std::string_view root) { return static_cast<std::uint32_t>(platform::drive_kind(root)); }

} // namespace os_services_windows
