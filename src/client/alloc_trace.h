// The run-time-information object "RTI::AllocTrace". Its commands control the allocation trace and write the debug heap's list
// of new blocks.
#pragma once

#include <string>
#include <string_view>

#include "process/diagnostics/run_time_information.h"

namespace client {

// The trace and the list are written to the same file: its path is that of the program with ".alloctrace" appended.
class CRTIP_ALLOCTRACE final : public rti::CDMRTIPROCESS {
public:
    // "start" and "stop" control the trace. "reset" marks all allocated blocks as old; "dump" lists the blocks that are not
    // old.
    std::string Process_Command(std::string_view command) override;
    std::string Get_Name() const override { return "RTI::AllocTrace"; }
};

} // namespace client
