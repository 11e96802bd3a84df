// Pools of threads that wait for jobs. With them, a short job can run in its own thread without creating a new thread each
// time.
//
//     workertask::Task_Record task = workertask::Get_Task(pool);
//     if (!workertask::Is_Valid(task)) return refuse(request);
//     workertask::Run_Job(std::move(task), std::make_unique<TSEND_JOB>(request));
//
// Any thread can use any pool. Each pool also has a run-time-information object "TaskPool::NAME". It has the commands "info"
// and "set_size N", and writes its output to the console.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace workertask {

// A job for a thread, which executes it once and then destroys it.
class TJOB {
public:
    virtual ~TJOB() = default;
    virtual void Execute() = 0;
};

class TTASKWRAPPER;
class CREFCOUNTER_TASKPOOL;

// A thread that was taken from a pool, or none. The owner of the record must give the thread a job or return it. If the record
// is destroyed instead, the thread ends, but the pool continues to count it as running.
struct Task_Record {
    std::unique_ptr<TTASKWRAPPER> task;
    std::shared_ptr<CREFCOUNTER_TASKPOOL> pool;
};

// --- the interface with which the owner of a pool provides the threads

// One thread of a pool. When this object is destroyed, the thread ends after its current job.
class TTASKWRAPPER {
public:
    explicit TTASKWRAPPER(std::int32_t stack_size);
    virtual ~TTASKWRAPPER();
    TTASKWRAPPER(const TTASKWRAPPER&) = delete;
    TTASKWRAPPER& operator=(const TTASKWRAPPER&) = delete;

    // Gives the waiting thread a job and its own record, which owns this object. From then on, the thread owns the record and
    // returns it with `Return_Task`. Without a job, the thread ends.
    virtual void Assign(Task_Record task, std::unique_ptr<TJOB> job) = 0;

private:
    const std::int64_t stack_size_;
};

class TTASKFACTORY {
public:
    virtual ~TTASKFACTORY() = default;
    // Returns a thread that is running and waits for its first job.
    virtual std::unique_ptr<TTASKWRAPPER> Create_Task() = 0;
    virtual std::int32_t Stack_Size() const = 0; // bytes for each thread
};

// --- pools

// What a pool does if a job needs a thread but none is idle, and what it does with a thread after its job.
enum class Pool_Kind : std::uint8_t {
    PTSTATIC,           // refuses the job; keeps the thread
    PTDYNAMICBOUNDED,   // creates a thread; keeps idle threads up to the size of the pool
    PTDYNAMICUNBOUNDED, // creates a thread; keeps the thread
};

// Called at the start of the program. Registers the debug category.
void Initialize();

// Creates a pool of size 0 without threads. The factory must exist longer than the pool. The run-time-information object keeps
// the pool until the process ends.
std::shared_ptr<CREFCOUNTER_TASKPOOL> Create_Pool(TTASKFACTORY& factory, Pool_Kind kind, std::string name);

// Creates `count` idle threads and increases the size of the pool by this number.
void Add_Tasks(const std::shared_ptr<CREFCOUNTER_TASKPOOL>& pool, std::int32_t count);

// Ends the idle threads now, and the others after their jobs.
void Shutdown_Pool(const std::shared_ptr<CREFCOUNTER_TASKPOOL>& pool);

// Writes an information line about a static pool.
void Pool_Initialized_Message(const std::shared_ptr<CREFCOUNTER_TASKPOOL>& pool);

// The total size of the stacks of all threads in all pools, in bytes.
std::int64_t Total_Memory();

// The number of threads of the pool that are running a job.
std::int64_t Running(const std::shared_ptr<CREFCOUNTER_TASKPOOL>& pool);

// --- jobs

// Returns an empty record if a static pool has no idle thread, or if the operating system cannot create one. The pool then
// writes an error line.
Task_Record Get_Task(const std::shared_ptr<CREFCOUNTER_TASKPOOL>& pool);
inline bool Is_Valid(const Task_Record& task) { return task.task != nullptr; }

// Executes the job on the thread, which then returns to its pool. Throws PROGRAM_ERROR if the record is empty.
void Run_Job(Task_Record task, std::unique_ptr<TJOB> job);

// Returns a thread to its pool, after a job or without one. The pool keeps the thread or ends it. An empty record is ignored.
void Return_Task(Task_Record task);

} // namespace workertask
