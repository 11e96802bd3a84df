// The run-time-information object "RTI::DataRec". With its commands, a management console records the values that the process
// sends to the kernel, and replays them.
//
//     start_recording DIRECTORY ["BEGIN"] "END"
//     stop_recording
//     start_replay DIRECTORY [/LOOP | "BEGIN" [/NOW]]
//     stop_replay
#pragma once

#include <string>
#include <string_view>

#include "foundation/text/line_parser.h"
#include "process/diagnostics/run_time_information.h"
#include "values/nrcalendar/clock.h"

namespace datarec {

inline constexpr std::string_view Command_Time_Picture = "dd-mm-rrrr hh:mi:ss";

// The parsed parameters of a start command. They are valid only if `error` is empty.
struct StartCommand {
    std::string error{};
    std::string directory{};
    nrcalendar::TTIME begin = 0.0; // 0.0 if the command has none
    nrcalendar::TTIME end = 0.0;
    bool now_flag = false;
    bool loop_flag = false;
};
// The first token is the name of the command.
StartCommand Parse_Start_Recording(const line_parser::TTOKENLIST& tokens);
StartCommand Parse_Start_Replay(const line_parser::TTOKENLIST& tokens);

class CRTIP_DATAREC final : public rti::CDMRTIPROCESS {
public:
    // Returns an empty text on success, otherwise the error message.
    std::string Process_Command(std::string_view command) override;
    std::string Get_Name() const override { return "RTI::DataRec"; }
};

// Called at the start of the program. Registers the object, and selects the message classes that are recorded: those that
// contain values.
void Start_Up();

} // namespace datarec
