// Small duties that come again every second, until they are finished or for ever.
//
//     struct TPA_WD : periodic_actions::CPACTION {
//         bool Execute() override { return watch(); }
//     };
//     periodic_actions::Add(std::make_unique<TPA_WD>());
//
// One thread, "ppad_task", calls them all, one after the other in the order in which they were added. So an action never runs
// twice at once, and a slow one delays the others.
#pragma once

#include <atomic>
#include <chrono>
#include <memory>

namespace periodic_actions {

class CPACTION {
public:
    virtual ~CPACTION() = default;
    // True when the action is finished: it is then destroyed. What escapes ends the process with a report.
    virtual bool Execute() = 0;
};

// Start of the unit: registers its debug categories.
void Elaborate();

// The action is called from the next second on. Without an action this only starts the thread. While the thread is disabled,
// actions wait.
void Add(std::unique_ptr<CPACTION> action);

// Switching off waits until no action runs, and destroys those that have been called; an action must not do it itself. Actions
// that still wait for their first call are kept for the next thread.
void Enable(bool on);

// The pause between two rounds. Only tests change it.
inline std::atomic<std::chrono::milliseconds> pause = std::chrono::milliseconds(1000);

} // namespace periodic_actions
