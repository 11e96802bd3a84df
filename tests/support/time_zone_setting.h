// Sets the time zone of the process, and restores the old one when the object is destroyed.
#pragma once

#include <cstdlib>
#include <optional>
#include <string>

#include <time.h>

class TimeZoneSetting {
public:
    explicit TimeZoneSetting(const char* name) {
        if (const char* old = std::getenv("TZ")) old_ = old;
        setenv("TZ", name, 1);
        tzset();
    }
    ~TimeZoneSetting() {
        if (old_) {
            setenv("TZ", old_->c_str(), 1);
        } else {
            unsetenv("TZ");
        }
        tzset();
    }
    TimeZoneSetting(const TimeZoneSetting&) = delete;
    TimeZoneSetting& operator=(const TimeZoneSetting&) = delete;

private:
    std::optional<std::string> old_;
};
