#include "recording/recorder.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "client/connection/send.h"
#include "process/arguments/arguments.h"
#include "process/locks/locks.h"
#include "recording/data_files.h"
#include "recording/replay_times.h"
#include "values/lines.h"

namespace datarec {

using nrcalendar::Clock;
using nrcalendar::Less;

namespace {

void say_of_recording(const std::string& text) { cono::Put_Line(text, cono::Line_Kind::I); }

struct Recorder {
    synchro::TCRITICALSECTION lock{synchro::LockPlace::recorder}; // protects the members below
    DataFileWriter file;                                          // open while a recording runs
    TTIME begin = 0.0;
    TTIME end = 0.0;
    TTIME file_begin = 0.0;
    std::string directory;
    std::vector<std::type_index> classes;

    void say_that_it(const char* was, TTIME now) const {
        say_of_recording("ReC@: " + log_image(now) + " - recording into " + directory + was);
    }

    // Starts a new file for each hour that has begun since the last call, and ends the recording when its end time has passed.
    void Check_Recording_Period(TTIME now, TTIME until) {
        const TTIME present_hour = hour_start(now);
        for (TTIME next = hour_start(file_begin) + hour; !Less(present_hour, next) && Less(next, until); next += hour) {
            file.Close_Data_File(next);
            file.Create_Data_File(directory, file_begin = next);
        }
        if (Less(now, until)) return;
        file.Close_Data_File(until);
        say_that_it(" was succesfully finished", now);
        say_of_recording("--------------------------- EndRecord ---------------------------");
    }

    // Executes one step of the recording, and returns its error message or an empty text. The send hook is set only while a
    // recording runs.
    std::string attempt(auto step) {
        std::string failure;
        try {
            step();
        } catch (const RECORDING_INTERRUPTED& interrupted) {
            failure = interrupted.message();
        } catch (const std::exception&) {
            file.Report_Interrupt(failure = "ReC@: Writing to file failed. Recording interrupt.");
        }
        client::Send_Hook = file.is_open() ? &Record_Sent_Message : nullptr;
        return failure;
    }
};

Recorder& the_recorder() {
    static Recorder& recorder = *new Recorder;
    return recorder;
}

} // namespace

std::string begin_in_the_past(TTIME begin, TTIME now) {
    if (now - begin <= 2.0) return {};
    return "Begin time (" + log_image(begin) + ") < actual time (" + log_image(now) + ")!";
}

std::string begin_after_end(TTIME begin, TTIME end) {
    if (!Less(end, begin)) return {};
    return "Begin time (" + log_image(begin) + ") > end time (" + log_image(end) + ")!";
}

void Set_Recorded_Classes(std::vector<std::type_index> classes) {
    Recorder& recorder = the_recorder();
    const synchro::Guard guard(recorder.lock);
    recorder.classes = std::move(classes);
}

std::string Start_Recording(std::string_view directory, TTIME begin, TTIME end) {
    Recorder& recorder = the_recorder();
    const synchro::Guard guard(recorder.lock);
    if (recorder.file.is_open()) recorder.attempt([&] { recorder.Check_Recording_Period(Clock(), recorder.end); });
    if (recorder.file.is_open()) {
        say_of_recording("Actual REC: '" + recorder.directory + "' <" + log_image(recorder.begin) + ", " +
                         log_image(recorder.end) + ">.");
        return "Recording is already in progress.";
    }

    const TTIME now = Clock();
    if (nrcalendar::Equal(begin, 0.0)) begin = now;
    if (std::string wrong = begin_in_the_past(begin, now); !wrong.empty()) return wrong;
    if (std::string wrong = begin_after_end(begin, end); !wrong.empty()) return wrong;
    const DataDirectory place = Data_Directory(arguments::Application_Name.get(), directory, true);
    if (!place.exists) return place.refusal();

    recorder.begin = recorder.file_begin = begin;
    recorder.end = end;
    recorder.directory = place.path;
    say_of_recording("--------------------------- Recording ---------------------------");
    recorder.say_that_it(" was started", now);
    recorder.attempt([&] { recorder.file.Create_Data_File(place.path, begin); });
    return recorder.file.is_open() ? "" : place.refusal();
}

std::string Stop_Recording() {
    Recorder& recorder = the_recorder();
    const synchro::Guard guard(recorder.lock);
    if (!recorder.file.is_open()) return "Recording is not in progress.";
    return recorder.attempt([&] {
        const TTIME now = Clock();
        recorder.Check_Recording_Period(now, recorder.end);
        if (!recorder.file.is_open()) return;
        recorder.say_that_it(" was aborted by user", now);
        recorder.Check_Recording_Period(now, now);
    });
}

void Record_Sent_Message(const m::CMESSAGE& message) noexcept {
    Recorder& recorder = the_recorder();
    const synchro::Guard guard(recorder.lock);
    if (!recorder.file.is_open()) return;
    recorder.attempt([&] {
        const TTIME now = Clock();
        recorder.Check_Recording_Period(now, recorder.end);
        const bool listed = std::ranges::count(recorder.classes, std::type_index(typeid(message))) > 0;
        if (listed && recorder.file.is_open() && !Less(now, recorder.begin)) recorder.file.write_item(now, message);
    });
}

} // namespace datarec
