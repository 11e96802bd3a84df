#include "process/threads/pool_thread.h"

#include <optional>
#include <utility>

#include "platform/event.h"
#include "platform/thread.h"

namespace workertask {

// Through this object, the thread receives its jobs. It is written only while the thread is waiting or about to wait, so the
// event is sufficient to protect it. The thread and its `PoolThread` share the object, because either of them can end first.
struct PoolThread::HandOver {
    platform::Event filled{platform::EventState::NOT_SIGNALLED, platform::EventReset::AUTOMATIC};
    Task_Record task;
    std::unique_ptr<TJOB> job;

    void serve() {
        for (;;) {
            filled.wait(std::nullopt);
            Task_Record own_task = std::exchange(task, {});
            std::unique_ptr<TJOB> own_job = std::move(job);
            if (!own_job) return;
            own_job->Execute();
            own_job.reset();
            Return_Task(std::move(own_task));
        }
    }
};

PoolThread::PoolThread(std::string name, std::int32_t stack_size)
    : TTASKWRAPPER(stack_size), hand_over_(std::make_shared<HandOver>()) {
    platform::Thread(std::move(name), static_cast<std::size_t>(stack_size), [hand_over = hand_over_] {
        try {
            hand_over->serve();
        } catch (...) {
            platform::report_escape("TASKPool");
        }
    });
}

PoolThread::~PoolThread() { hand_over_->filled.set(); }

void PoolThread::Assign(Task_Record task, std::unique_ptr<TJOB> job) {
    // `task` owns this `PoolThread`, which can be destroyed as soon as the thread has the job. So only the local copy of the
    // pointer is used.
    const std::shared_ptr<HandOver> hand_over = hand_over_;
    hand_over->task = std::move(task);
    hand_over->job = std::move(job);
    hand_over->filled.set();
}

} // namespace workertask
