// The run-time-information object "RTI::AllocTrace": the allocation trace, and the debug heap's list of new blocks.
#pragma once

#include <string>
#include <string_view>

#include "process/diagnostics/run_time_information.h"

namespace client {

// Both go to one file: that of the program, with ".alloctrace" behind its name.
class CRTIP_ALLOCTRACE final : public rti::CDMRTIPROCESS {
public:
    // "start" and "stop" the trace; "reset" makes all live blocks old, "dump" writes the others.
    std::string Process_Command(std::string_view command) override;
    std::string Get_Name() const override { return "RTI::AllocTrace"; }
};

} // namespace client
