// The run-time-information object "RTI::DataRec", by which a management console records and replays.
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

// What a start command says. Only `error` counts unless it is empty.
struct StartCommand {
    std::string error{};
    std::string directory{};
    nrcalendar::TTIME begin = 0.0; // 0.0: none was given
    nrcalendar::TTIME end = 0.0;
    bool now_flag = false;
    bool loop_flag = false;
};
// The first token is the command's word.
StartCommand Parse_Start_Recording(const line_parser::TTOKENLIST& tokens);
StartCommand Parse_Start_Replay(const line_parser::TTOKENLIST& tokens);

class CRTIP_DATAREC final : public rti::CDMRTIPROCESS {
public:
    // The answer is empty on success.
    std::string Process_Command(std::string_view command) override;
    std::string Get_Name() const override { return "RTI::DataRec"; }
};

// Start of the unit: registers the object, and names the classes of values as those that are recorded.
void Start_Up();

} // namespace datarec
