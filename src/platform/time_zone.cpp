#include "platform/time_zone.h"

#include <algorithm>
#include <ctime>

namespace platform {

namespace {

std::tm local(std::time_t time) {
    std::tm fields{};
    localtime_r(&time, &fields);
    return fields;
}

} // namespace

TimeZone time_zone() {
    tzset(); // `localtime_r` alone may use an old setting
    std::tm january{};
    january.tm_year = local(std::time(nullptr)).tm_year;
    january.tm_mday = 1;
    january.tm_isdst = -1;
    const std::time_t new_year = std::mktime(&january);

    // `tm_isdst` only tells whether the zone has a summer time at all. It does not tell which part of the year is the summer:
    // some zones set it in winter. And a zone may have changed its offset permanently during the year.
    const auto offset = static_cast<std::int32_t>(local(new_year).tm_gmtoff);
    auto [smallest, largest] = std::pair(offset, offset);
    bool has_summer_time = false;
    for (int day = 0; day < 365; ++day) {
        const std::tm fields = local(new_year + day * std::time_t{86'400});
        smallest = std::min(smallest, static_cast<std::int32_t>(fields.tm_gmtoff));
        largest = std::max(largest, static_cast<std::int32_t>(fields.tm_gmtoff));
        has_summer_time = has_summer_time || fields.tm_isdst > 0;
    }
    return {offset, has_summer_time ? largest - smallest : 0};
}

} // namespace platform
