#include "process/threads/periodic_actions.h"

#include <algorithm>
#include <cstdint>
#include <mutex>
#include <string>
#include <typeinfo>
#include <utility>

#include "base/readable_name.h"
#include "foundation/containers/linked_list.h"
#include "foundation/memory/debug_heap_slots.h"
#include "foundation/text/numbers/image.h"
#include "platform/clock.h"
#include "platform/event.h"
#include "platform/process_figures.h"
#include "platform/thread.h"
#include "process/diagnostics/assertions.h"
#include "process/diagnostics/debug_categories.h"
#include "process/locks/locks.h"
#include "values/lines.h"

namespace periodic_actions {

namespace {

using cono::Line_Kind;
using number::image;

using PGKPACTIONS = dlist::DLIST<std::unique_ptr<CPACTION>, "PERIODIC_ACTIONS.PGKPACTIONS">;

std::int32_t trace_actions = 0;
std::int32_t trace_ticks = 0;
std::int32_t trace_statistics = 0;

struct State {
    std::mutex switching; // held during all of `Enable`, so that there is never a second dispatcher
    platform::Event stop{platform::EventState::NOT_SIGNALLED, platform::EventReset::AUTOMATIC};

    synchro::TCRITICALSECTION lock{synchro::LockPlace::none}; // protects the members below
    PGKPACTIONS queue;                                        // actions that wait for their first call
    bool enabled = true;
    platform::Thread dispatcher;
};

State& state() {
    static State& state = *new State;
    return state;
}

// A number and its highest value so far.
struct Figure {
    std::int64_t now = 0;
    std::int64_t highest = 0;

    void set(std::int64_t value) {
        now = value;
        highest = std::max(highest, value);
    }
    std::string text() const { return image(now) + " /" + image(highest); }
};

// The code of the thread, and the data that only this thread uses.
class Dispatcher {
public:
    void run() {
        cono::Put_Line("PAD::TASK STARTED", Line_Kind::I);
        while (state().stop.wait(pause.load()) == platform::WaitResult::TIMED_OUT) tick();
        actions_.Clear();
        cono::Put_Line("PAD::TASK END", Line_Kind::I);
    }

private:
    void tick() {
        const bool report = debuginfo::Is_On(trace_ticks);
        const std::int64_t start = platform::steady_clock();
        if (report) cono::Put_Line("PAD::BEGIN", Line_Kind::D);

        take_queued();
        // The highest number includes the actions that finish in this round.
        queued_.set(actions_.Length());
        const std::int64_t freed = call_actions();
        queued_.now = actions_.Length();
        threads_.set(platform::thread_count(platform::own_id()));

        if (report) {
            const std::int64_t milliseconds = (platform::steady_clock() - start + 500'000) / 1'000'000;
            cono::Put_Line("PAD::END   freed =" + image(freed) + "  queued =" + queued_.text() +
                               "  threads =" + threads_.text() + "  time =" + image(milliseconds) + "ms",
                           Line_Kind::D);
        }
        if (++ticks_ > 30) {
            ticks_ = 0;
            if (debuginfo::Is_On(trace_statistics)) {
                cono::Put_Line("PAD::   queued =" + queued_.text() + "  total =" + threads_.text(), Line_Kind::I);
            }
            krnmp_checkOverWrite(false);
        }
    }

    void take_queued() {
        const synchro::Guard guard(state().lock);
        while (!state().queue.Is_Empty()) actions_.Append(state().queue.Remove_First());
    }

    // Calls all actions. Returns the number of actions that have finished and were destroyed.
    std::int64_t call_actions() {
        std::int64_t freed = 0;
        for (auto place = actions_.First(); place;) {
            const auto next = actions_.Next(place);
            CPACTION& action = *actions_.Element(place);
            const bool finished = action.Execute();
            if (debuginfo::Is_On(trace_actions)) {
                cono::Put_Line((finished ? " PAD::Action finished " : " PAD::Action running ") + expanded_name(typeid(action)),
                               Line_Kind::D);
            }
            if (finished) {
                actions_.Delete(place);
                ++freed;
            }
            place = next;
        }
        return freed;
    }

    PGKPACTIONS actions_;
    Figure queued_;
    Figure threads_;
    int ticks_ = 0;
};

void TPADispatcher_Task() {
    try {
        Dispatcher().run();
    } catch (...) {
        const assertutils::Occurrence raised = assertutils::occurrence();
        cono::Put_Line("PAD::" + raised.name + raised.message + assertutils::information(raised), Line_Kind::E);
        platform::report_escape("TPADispatcher_Task");
    }
}

// The caller holds the lock.
void start_dispatcher() {
    if (!state().enabled || state().dispatcher.joinable()) return;
    state().stop.reset(); // the event can still be set if the last dispatcher has failed
    state().dispatcher = platform::Thread("ppad_task", 12'000'000, &TPADispatcher_Task);
}

} // namespace

void Elaborate() {
    trace_actions = debuginfo::Register("DBG.PERIODIC_ACTIONS.TRACE");
    trace_ticks = debuginfo::Register("DBG.PERIODIC_ACTIONS");
    trace_statistics = debuginfo::Register("DBG.PERIODIC_ACTIONS.STATS");
}

void Add(std::unique_ptr<CPACTION> action) {
    const synchro::Guard guard(state().lock);
    start_dispatcher();
    if (action) state().queue.Append(std::move(action));
}

void Enable(bool on) {
    const std::scoped_lock switching(state().switching);
    platform::Thread stopped;
    {
        const synchro::Guard guard(state().lock);
        state().enabled = on;
        if (!on) {
            stopped = std::exchange(state().dispatcher, {});
        } else if (!state().queue.Is_Empty()) {
            start_dispatcher();
        }
    }
    if (!stopped.joinable()) return;
    state().stop.set();
    stopped.join();
}

} // namespace periodic_actions
