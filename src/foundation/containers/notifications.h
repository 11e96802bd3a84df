// Notifications about events of the computer, such as suspend and resume, and the base class of the answers to them.
#pragma once

#include <cstdint>

namespace env_notifications {

class CENVNOTIFICATION {
public:
    virtual ~CENVNOTIFICATION() = default;
    void fields(auto&&) {}
    bool operator==(const CENVNOTIFICATION&) const = default;
};

class CENVANSWER {
public:
    virtual ~CENVANSWER() = default;
    void fields(auto&&) {}
    bool operator==(const CENVANSWER&) const = default;
};

} // namespace env_notifications

namespace env_notifications_power {

// The computer is about to suspend.
class CEN_APMSUSPEND : public env_notifications::CENVNOTIFICATION {};

// The computer has resumed.
class CEN_APMRESUME : public env_notifications::CENVNOTIFICATION {};

class CEN_APMPOWERSTATUSCHANGE : public env_notifications::CENVNOTIFICATION {
public:
    std::uint8_t AC_Line_Status = 2; // 0 on battery, 1 on mains power, 2 unknown

    void fields(auto&& f) { f(AC_Line_Status); }
    bool operator==(const CEN_APMPOWERSTATUSCHANGE&) const = default;
};

} // namespace env_notifications_power
