// Small actions that are repeated every second, until they are finished or as long as the process runs.
//
//     struct TPA_WD : periodic_actions::CPACTION {
//         bool Execute() override { return watch(); }
//     };
//     periodic_actions::Add(std::make_unique<TPA_WD>());
//
// One thread, "ppad_task", calls all actions one after the other, in the order in which they were added. So an action never
// runs twice at the same time, and a slow action delays the others.
#pragma once

#include <atomic>
#include <chrono>
#include <memory>

namespace periodic_actions {

class CPACTION {
public:
    virtual ~CPACTION() = default;
    // Returns true if the action is finished; it is then destroyed. If it throws, the process writes a report and ends.
    virtual bool Execute() = 0;
};

// Called at the start of the program. Registers the debug categories.
void Elaborate();

// Adds an action, which is called every second from now on. If `action` is null, this only starts the thread. While the thread
// is disabled, new actions are stored.
void Add(std::unique_ptr<CPACTION> action);

// Starts or stops the thread. Stopping waits until no action is running, and destroys the actions that have already been
// called. Actions that were not called yet are kept for the next thread. An action must not stop the thread.
void Enable(bool on);

// The pause between two rounds. Only tests change this.
inline std::atomic<std::chrono::milliseconds> pause = std::chrono::milliseconds(1000);

} // namespace periodic_actions
