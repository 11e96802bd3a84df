#include "recording/commands.h"

#include <memory>
#include <optional>

#include "recording/data_files.h"
#include "recording/recorder.h"
#include "recording/replay.h"
#include "values/nrcalendar/parsing.h"

namespace datarec {

namespace {

StartCommand wrong_count() { return {"Invalid number of parameters!"}; }
StartCommand wrong_time() { return {"Datetime error (syntax: \"" + std::string(Command_Time_Picture) + "\")!"}; }

std::optional<TTIME> time_of(std::string_view token) {
    // The quotes are required. Without them, `substr` would remove a digit at each end, and the rest could still be a valid,
    // but wrong time.
    if (token.size() <= 2 || !token.starts_with('"') || !token.ends_with('"')) return std::nullopt;
    try {
        return nrcalendar::Value(token.substr(1, token.size() - 2), Command_Time_Picture, nrcalendar::Local_Offset());
    } catch (const errors::Failure&) {
        return std::nullopt;
    }
}

} // namespace

StartCommand Parse_Start_Recording(const line_parser::TTOKENLIST& tokens) {
    if (tokens.size() != 3 && tokens.size() != 4) return wrong_count();
    const auto begin = tokens.size() == 4 ? time_of(tokens[2]) : 0.0;
    const auto end = time_of(tokens.back());
    if (!begin || !end) return wrong_time();

    const TTIME now = nrcalendar::Clock();
    std::string error = nrcalendar::Equal(*begin, 0.0) ? "" : begin_in_the_past(*begin, now);
    if (error.empty() && nrcalendar::Less(*end, now)) {
        error = "End time (" + log_image(*end) + ") < actual time (" + log_image(now) + ")!";
    }
    if (error.empty()) error = begin_after_end(*begin, *end);
    return {error, tokens[1], *begin, *end};
}

StartCommand Parse_Start_Replay(const line_parser::TTOKENLIST& tokens) {
    if (tokens.size() < 2 || tokens.size() > 5) return wrong_count();
    if (tokens.size() == 2) return {.directory = tokens[1]};
    if (tokens[2] == "/LOOP") {
        if (tokens.size() > 3) return {"After /LOOP not allowed any parameters !"};
        return {.directory = tokens[1], .loop_flag = true};
    }
    const auto begin = time_of(tokens[2]);
    if (!begin) return wrong_time();
    if (tokens.size() > 3 && tokens[3] != "/NOW") return {"Only flag '/NOW' is allowed as third parameter!"};
    return {.directory = tokens[1], .begin = *begin, .now_flag = tokens.size() > 3};
}

std::string CRTIP_DATAREC::Process_Command(std::string_view command) {
    const line_parser::TTOKENLIST tokens = line_parser::Parse(command);
    const std::string word = tokens.empty() ? "" : tokens[0];
    if (word == "start_recording") {
        const StartCommand start = Parse_Start_Recording(tokens);
        return start.error.empty() ? Start_Recording(start.directory, start.begin, start.end) : start.error;
    }
    if (word == "start_replay") {
        const StartCommand start = Parse_Start_Replay(tokens);
        return start.error.empty() ? Start_Replay(start.directory, start.begin, start.now_flag, start.loop_flag) : start.error;
    }
    if (word == "stop_recording") return Stop_Recording();
    if (word == "stop_replay") return Stop_Replay();
    return "USAGE:\n"
           "  start_recording DIRECTORY [\"BEGIN\"] \"END\"\n"
           "  stop_recording\n"
           "  start_replay DIRECTORY [/LOOP | \"BEGIN\" [/NOW]]\n"
           "  stop_replay\n";
}

void Start_Up() {
    using namespace m::o;
    Set_Recorded_Classes({typeid(NV), typeid(OV), typeid(RINV), typeid(RISNV), typeid(CASSIGNNRREC)});
    rti::executive::Register(std::make_shared<CRTIP_DATAREC>());
}

} // namespace datarec
