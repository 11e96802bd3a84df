// How often the requests of each kind were executed, and how long that took.
#pragma once

#include <cstddef>
#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "base/checked.h"
#include "base/enumeration.h"
#include "quillon/state/request_kind.h"

namespace utility {

struct TOPSTATIST {
    std::int64_t executions = 0;
    double total = 0.0; // seconds, as the next one
    double longest = 0.0;
    std::string slowest; // what is known of the longest one

    bool operator==(const TOPSTATIST&) const = default;
};

// Any thread may record and read at the same time. A reader always gets a complete record.
class RequestStatistics {
public:
    // Counts the first `kinds` kinds.
    explicit RequestStatistics(std::size_t kinds) : records_(kinds) {}

    // Throws a range error for a kind that is not counted here.
    void Record_Duration(TREQUESTKIND kind, double seconds, std::string_view request) {
        const std::scoped_lock guard(lock_);
        if (enumeration::code(kind) >= records_.size()) checked::fail("no such statistics");
        TOPSTATIST& record = records_[enumeration::code(kind)];
        if (record.executions == 0 || seconds > record.longest) {
            record.slowest = request;
            record.longest = seconds;
        }
        ++record.executions;
        record.total += seconds;
    }

    std::vector<TOPSTATIST> get() const {
        const std::scoped_lock guard(lock_);
        return records_;
    }

private:
    mutable std::mutex lock_;
    std::vector<TOPSTATIST> records_;
};

} // namespace utility
