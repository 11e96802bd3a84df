// Pools of threads that wait for jobs, so that short work gets a thread of its own without making one each time.
//
//     workertask::Task_Record task = workertask::Get_Task(pool);
//     if (!workertask::Is_Valid(task)) return refuse(request);
//     workertask::Run_Job(std::move(task), std::make_unique<TSEND_JOB>(request));
//
// Any thread may use any pool. Each pool is also the run-time-information object "TaskPool::" with its name, which answers
// "info" and "set_size N" with lines on the console.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace workertask {

// Work for one thread, which executes it once and then destroys it.
class TJOB {
public:
    virtual ~TJOB() = default;
    virtual void Execute() = 0;
};

class TTASKWRAPPER;
class CREFCOUNTER_TASKPOOL;

// A thread that a pool has handed out, or none. Its holder gives it a job or gives it back. A thread whose record is destroyed
// ends, and its pool counts it as running for good.
struct Task_Record {
    std::unique_ptr<TTASKWRAPPER> task;
    std::shared_ptr<CREFCOUNTER_TASKPOOL> pool;
};

// --- what a pool's owner says about its threads

// One thread of a pool. Destroying this object makes the thread end after the job that it may be running.
class TTASKWRAPPER {
public:
    explicit TTASKWRAPPER(std::int32_t stack_size);
    virtual ~TTASKWRAPPER();
    TTASKWRAPPER(const TTASKWRAPPER&) = delete;
    TTASKWRAPPER& operator=(const TTASKWRAPPER&) = delete;

    // Hands the waiting thread a job together with its own record, this object included: it belongs to the thread from then on
    // and comes back through `Return_Task`. Without a job the thread ends.
    virtual void Assign(Task_Record task, std::unique_ptr<TJOB> job) = 0;

private:
    const std::int64_t stack_size_;
};

class TTASKFACTORY {
public:
    virtual ~TTASKFACTORY() = default;
    // A thread that has started and waits for its first job.
    virtual std::unique_ptr<TTASKWRAPPER> Create_Task() = 0;
    virtual std::int32_t Stack_Size() const = 0; // bytes for each thread
};

// --- pools

// What a pool does when no thread is idle, and with a thread whose job is done.
enum class Pool_Kind : std::uint8_t {
    PTSTATIC,           // refuses; keeps it
    PTDYNAMICBOUNDED,   // makes one; keeps as many idle ones as its size says
    PTDYNAMICUNBOUNDED, // makes one; keeps it
};

// Start of the unit: registers its debug category.
void Initialize();

// A pool without threads and of size 0. The factory must outlive it, and its run-time-information object keeps the pool for as
// long as the process lives.
std::shared_ptr<CREFCOUNTER_TASKPOOL> Create_Pool(TTASKFACTORY& factory, Pool_Kind kind, std::string name);

// Makes so many idle threads and raises the size by their number.
void Add_Tasks(const std::shared_ptr<CREFCOUNTER_TASKPOOL>& pool, std::int32_t count);

// The idle threads end now, the others after their jobs.
void Shutdown_Pool(const std::shared_ptr<CREFCOUNTER_TASKPOOL>& pool);

// An information line about a static pool.
void Pool_Initialized_Message(const std::shared_ptr<CREFCOUNTER_TASKPOOL>& pool);

// The stacks of all threads of all pools, in bytes.
std::int64_t Total_Memory();

// --- jobs

// No task when a static pool has none idle, or the system gives no thread; the pool then writes an error line.
Task_Record Get_Task(const std::shared_ptr<CREFCOUNTER_TASKPOOL>& pool);
inline bool Is_Valid(const Task_Record& task) { return task.task != nullptr; }

// The job runs on the thread, which then goes back to its pool. PROGRAM_ERROR without a task.
void Run_Job(Task_Record task, std::unique_ptr<TJOB> job);

// Gives a thread back, after its job or without one: the pool keeps it idle or lets it end. No task is ignored.
void Return_Task(Task_Record task);

} // namespace workertask
