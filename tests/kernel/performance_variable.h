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

    // Creates the variable, with a row for each name; the nine other cells of a row hold 0. Before this call, the kernel
    // answers that the variable does not exist.
    void define(const std::vector<std::string>& row_names);
    void define(global::TUNIVAL value);

    // The current rows: "PLANT|0|0|0|1|5|5|0|0|0".
    std::vector<std::string> rows() const;

    // Returns the kernel's answer to a message from the process: the answer when the process opens the variable, or the new
    // value when it has written a cell. Null for messages that are not about the variable.
    std::unique_ptr<m::CMESSAGE> answer(const m::CMESSAGE& message);

private:
    mutable std::mutex lock_;
    global::TUNIVAL value_;
};

} // namespace stand_in
