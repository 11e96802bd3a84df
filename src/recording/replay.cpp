#include "recording/replay.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <tuple>
#include <utility>

#include "client/connection/send.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/task_name.h"
#include "platform/thread.h"
#include "process/arguments/arguments.h"
#include "recording/data_files.h"
#include "recording/replay_times.h"
#include "values/lines.h"

namespace datarec {

using namespace std::chrono_literals;
using nrcalendar::Clock;
using nrcalendar::Less;
using std::chrono::steady_clock;

namespace {

void say_of_replay(const std::string& text) { cono::Put_Line(text, cono::Line_Kind::I); }
void say_at_present(const std::string& text) { say_of_replay("ReP@: (" + log_image(Clock()) + ") -" + text); }

struct TREPLAYPARAMS {
    TTIME begin;
    std::string directory;
    bool now_flag;
    bool loop_flag;
};

struct Control {
    std::mutex lock; // protects the members below
    std::condition_variable changed;
    platform::Thread thread;
    std::optional<TREPLAYPARAMS> run; // set until the thread has finished this replay
    bool replay_idle = true;          // no replay runs, or the running one must stop

    // Returns false if the replay must stop.
    bool wait_until(steady_clock::time_point time) {
        std::unique_lock guard(lock);
        return !changed.wait_until(guard, time, [&] { return replay_idle; });
    }
};

Control& the_control() {
    static Control& control = *new Control;
    return control;
}

// The id of an object and the two indices of the element in it.
using ValueKey = std::tuple<std::uint32_t, std::int32_t, std::int32_t>;

ValueKey key_of(const m::o::NV& value) {
    if (const auto* set = dynamic_cast<const m::o::RISNV*>(&value)) return {value.id, set->Row, set->Col};
    if (const auto* cell = dynamic_cast<const m::o::RINV*>(&value)) return {value.id, cell->first_index, cell->second_index};
    if (const auto* all = dynamic_cast<const m::o::CASSIGNNRREC*>(&value)) return {value.id, all->numbers[0], all->numbers[1]};
    if (const auto* old = dynamic_cast<const m::o::OV*>(&value)) return {value.id, old->numbers[1], old->numbers[2]};
    return {value.id, 0, 0};
}

// One pass through the files.
class Pass {
public:
    explicit Pass(const TREPLAYPARAMS& parameters) : parameters_(parameters) {}

    void run() {
        if (!reader_.List_Data_Files(parameters_.directory)) return;
        if (reader_.files().empty()) {
            return cono::Put_Line("ReP@: Cannot find data files with format " + File_Name_Prefix() +
                                      "[_0123456789]*.dat in directory " + parameters_.directory + ".",
                                  cono::Line_Kind::E);
        }
        try {
            choose_times();
            if (parameters_.now_flag ? catch_up() : seek()) return send_in_time();
            cono::Put_Line("ReP@: Defined data time [" + log_image(begin_) + "] is out of recorded datetime range.",
                           cono::Line_Kind::E);
        } catch (const errors::Failure&) {
            reader_.report_unreadable();
        }
    }

private:
    void choose_times() {
        const TTIME now = Clock();
        const TTIME first = reader_.Open_Data_File(0);
        say_of_replay("ReP@: [" + log_image(first) + "] - first valid data time of recorded data");
        begin_ = nrcalendar::Equal(parameters_.begin, 0.0) ? Hour_Position_Time(first, now) : parameters_.begin;
        offset_ = Replay_Offset(now, begin_, parameters_.now_flag);
        say_of_replay("ReP@: [" + log_image(begin_) + "] - begin data time for replaying");
        say_of_replay("ReP@: (" + log_image(begin_ + offset_) + ") - begin real time for replaying");
    }

    bool read() {
        next_ = reader_.Read_Next_Value();
        return next_.message != nullptr;
    }
    bool has_reached_begin() const { return next_.continuous && !Less(next_.time, begin_); }

    // `seek` and `catch_up` read up to the first value that must still be sent. They return false if the data do not contain
    // the begin time.
    bool seek() {
        const auto& files = reader_.files();
        const TTIME wanted = hour_start(begin_);
        const auto file = std::ranges::lower_bound(files, wanted, Less, &CFILEELM::file_time);
        if (file == files.end() || !nrcalendar::Equal(file->file_time, wanted)) return false;
        if (Less(begin_, reader_.Open_Data_File(static_cast<std::size_t>(file - files.begin())))) return false;
        while (read() && Less(next_.time, begin_)) continue;
        return has_reached_begin();
    }
    bool catch_up() {
        std::map<ValueKey, std::unique_ptr<m::o::NV>> latest;
        while (read() && !Less(Clock(), next_.time + offset_)) {
            const ValueKey key = key_of(*next_.message);
            latest[key] = std::move(next_.message);
        }
        if (!has_reached_begin()) return false;
        for (const auto& [key, message] : latest) send(*message);
        say_at_present(number::image(latest.size()) + " MSGS was sent to kernel");
        return true;
    }

    // Sends each value when its time has come. At the end of the data, it also waits for their end time.
    void send_in_time() {
        for (bool first = true; next_.continuous; first = false) {
            const auto delay = Wait_Time(next_.time, offset_, Clock());
            if ((first || delay > 0ms) && !the_control().wait_until(steady_clock::now() + delay)) return;
            if (!next_.message) return;
            send(*next_.message);
            read();
        }
    }

    void send(m::o::NV& message) const {
        Shift_Value_Times(message.value, offset_);
        client::Send_Message(message);
    }

    const TREPLAYPARAMS& parameters_;
    DataFileReader reader_;
    TTIME begin_ = 0.0; // a time in the recorded data
    TINTERVAL offset_ = 0.0;
    RecordedValue next_;
};

void replay(const TREPLAYPARAMS& parameters) {
    const std::string separator = "--------------------------- Replaying ---------------------------";
    say_of_replay(separator);
    say_of_replay(parameters.loop_flag ? "with /LOOP" : "without /LOOP");
    say_of_replay(separator);
    say_at_present(" process was started");
    while (true) {
        // A pass without data ends immediately. Without this pause, a loop of such passes would use a whole processor and fill
        // the log.
        const auto next_pass = steady_clock::now() + 1s;
        Pass(parameters).run();
        say_at_present(" process finished");
        say_of_replay("--------------------------- EndReplay ---------------------------");
        if (!parameters.loop_flag || !the_control().wait_until(next_pass)) return;
        say_of_replay("--------------------------- Replaying /LOOP ---------------------");
    }
}

[[noreturn]] void ReplayData_Task() {
    taskname::Set("ReplayData_Task");
    say_of_replay("ReplayData_Task - RUNNING");
    Control& control = the_control();
    std::unique_lock guard(control.lock);
    while (true) {
        control.changed.wait(guard, [&] { return control.run.has_value(); });
        const TREPLAYPARAMS parameters = *control.run;
        guard.unlock();
        replay(parameters);
        guard.lock();
        control.run.reset();
        control.replay_idle = true;
    }
}

} // namespace

std::string Start_Replay(std::string_view directory, TTIME begin, bool now_flag, bool loop_flag) {
    const DataDirectory place = Data_Directory(arguments::Application_Name.get(), directory, false);
    if (!place.exists) return place.refusal();
    Control& control = the_control();
    const std::scoped_lock guard(control.lock);
    if (control.run) return "Replaying is already in progress.";
    if (!control.thread.joinable()) control.thread = {"g_rdtask_ptr", 12'000'000, ReplayData_Task};
    control.run = {begin, place.path, now_flag, loop_flag};
    control.replay_idle = false;
    control.changed.notify_one();
    return {};
}

std::string Stop_Replay() {
    Control& control = the_control();
    const std::scoped_lock guard(control.lock);
    if (control.replay_idle) return "Replaying is not in progress.";
    say_at_present(" stop REPLAY request detected");
    control.replay_idle = true;
    control.changed.notify_one();
    return {};
}

} // namespace datarec
