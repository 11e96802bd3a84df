// The kernel's side of the variable "SV._System_QLNDbPerf", into which a process writes the load of its databases.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "messages/core/message.h"
#include "values/global/value.h"

namespace stand_in {

class PerformanceVariable {
public:
    static constexpr std::uint32_t id = 900'001;

    // A row for each name, with nine cells that hold 0. Until then there is no such object.
    void define(const std::vector<std::string>& row_names);
    void define(global::TUNIVAL value);

    // The rows as they are now: "PLANT|0|0|0|1|5|5|0|0|0".
    std::vector<std::string> rows() const;

    // What the kernel says to a message of the process: the answer to an opening, or a written cell's new value. Null for what
    // is not about the variable.
    std::unique_ptr<m::CMESSAGE> answer(const m::CMESSAGE& message);

private:
    mutable std::mutex lock_;
    global::TUNIVAL value_;
};

} // namespace stand_in
