#include "process/threads/worker_pools.h"

#include <algorithm>
#include <atomic>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "base/errors.h"
#include "foundation/containers/linked_list.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/numbers/integer_literal.h"
#include "process/diagnostics/assertions.h"
#include "process/diagnostics/debug_categories.h"
#include "process/diagnostics/run_time_information.h"
#include "process/locks/locks.h"
#include "values/lines.h"

namespace workertask {

using cono::Line_Kind;
using number::image;
using synchro::Guard;

class CREFCOUNTER_TASKPOOL {
public:
    CREFCOUNTER_TASKPOOL(TTASKFACTORY& its_factory, Pool_Kind its_kind, std::string its_name)
        : factory(its_factory), kind(its_kind), name(std::move(its_name)) {}

    TTASKFACTORY& factory;
    const Pool_Kind kind;
    const std::string name;

    // Protects the members below. No lines are written while it is held.
    synchro::TCRITICALSECTION lock{synchro::LockPlace::none};
    dlist::DLIST<std::unique_ptr<TTASKWRAPPER>, "WORKERTASK.PKGTASKPOOL"> ready;
    bool closing = false;
    std::int64_t total = 0;
    std::int64_t running = 0;
    std::int64_t max_running = 0;
    std::int64_t failed = 0;

    void add_idle_tasks(std::int64_t count) {
        for (; count > 0; --count) ready.Append(factory.Create_Task());
    }

    // The text about a request, with the numbers of the pool: "TaskPool:NAME --> OK. Total = 0 ...".
    std::string figures(std::string_view outcome) const {
        return "TaskPool:" + name + std::string(outcome) + " Total =" + image(total) + " Max.run =" + image(max_running) +
               " Running =" + image(running) + " Ready =" + image(ready.Length()) + " Failed =" + image(failed);
    }
};

namespace {

std::int32_t trace = 0;
std::atomic<std::int64_t> task_memory = 0;

using Lines = std::vector<std::pair<Line_Kind, std::string>>;

void put_lines(const Lines& lines) {
    for (const auto& [kind, text] : lines) cono::Put_Line(text, kind);
}

// Returns null if the operating system cannot create a thread. Clients can cause this by opening many connections.
std::unique_ptr<TTASKWRAPPER> create_task(TTASKFACTORY& factory) try {
    return factory.Create_Task();
} catch (const errors::STORAGE_ERROR&) {
    return nullptr;
}

class CRTIP_TASKPOOL final : public rti::CDMRTIPROCESS {
public:
    explicit CRTIP_TASKPOOL(std::shared_ptr<CREFCOUNTER_TASKPOOL> pool) : pool_(std::move(pool)) {}

    std::string Get_Name() const override { return "TaskPool::" + pool_->name; }

    // The output is written to the console, and the returned text is empty.
    std::string Process_Command(std::string_view command) override {
        const std::string request = krvu::sfutf8::utils::To_Upper(command);
        Lines lines;
        try {
            execute(request, lines);
        } catch (...) {
            const assertutils::Occurrence raised = assertutils::occurrence();
            lines.emplace_back(Line_Kind::E,
                               title() + "EXCEPTION " + raised.name + raised.message + assertutils::information(raised));
        }
        put_lines(lines);
        return {};
    }

private:
    std::string title() const { return "TaskPool:" + pool_->name + ":RTI:"; }

    void execute(std::string_view request, Lines& lines) {
        constexpr std::string_view set_size = "SET_SIZE";
        const Guard guard(pool_->lock);
        if (request == "INFO") {
            report(lines);
        } else if (request.starts_with(set_size) && request.size() > set_size.size() + 1) {
            const std::optional<std::int32_t> size = integer_literal::whole(request.substr(set_size.size() + 1));
            if (size && *size >= 0) resize(*size, lines);
        } else {
            lines.emplace_back(Line_Kind::E, title() + "UNKNOWN COMMAND.");
            for (const char* usage : {"Usage:", "  SET_SIZE <size>", "  INFO"}) lines.emplace_back(Line_Kind::E, usage);
        }
    }

    void report(Lines& lines) const {
        const std::int64_t stack = pool_->factory.Stack_Size();
        for (const std::string& line : {
                 title() + "INFO",
                 "  Total =" + image(pool_->total),
                 "  Max.run =" + image(pool_->max_running),
                 "  Running =" + image(pool_->running),
                 "  Ready =" + image(pool_->ready.Length()),
                 "  Failed =" + image(pool_->failed),
                 "  Stacksize =" + image(stack / 1024) + " KiB",
                 "  Memory used by this pool =" + image(pool_->total * stack / 1024) + " KiB",
                 "  Total memory used by all pools =" + image(Total_Memory() / (1024 * 1024)) + " MiB",
             }) {
            lines.emplace_back(Line_Kind::D, line);
        }
    }

    // Changes the size of the pool. Threads that are running a job are counted but not ended. When their job is done,
    // `Return_Task` decides if they stay in the pool.
    void resize(std::int32_t size, Lines& lines) {
        lines.emplace_back(Line_Kind::I, title() + "SET_SIZE" + image(pool_->total) + " ->" + image(size));
        std::int64_t tasks = pool_->ready.Length() + pool_->running;
        if (size > pool_->total) {
            pool_->add_idle_tasks(size - tasks);
        } else if (size < pool_->total) {
            for (; tasks > size && !pool_->ready.Is_Empty(); --tasks) pool_->ready.Remove_Last();
        }
        pool_->total = size;
    }

    const std::shared_ptr<CREFCOUNTER_TASKPOOL> pool_;
};

} // namespace

TTASKWRAPPER::TTASKWRAPPER(std::int32_t stack_size) : stack_size_(stack_size) { task_memory += stack_size_; }

TTASKWRAPPER::~TTASKWRAPPER() { task_memory -= stack_size_; }

void Initialize() { trace = debuginfo::Register("DBG.TASKPOOL"); }

std::shared_ptr<CREFCOUNTER_TASKPOOL> Create_Pool(TTASKFACTORY& factory, Pool_Kind kind, std::string name) {
    auto pool = std::make_shared<CREFCOUNTER_TASKPOOL>(factory, kind, std::move(name));
    rti::executive::Register(std::make_shared<CRTIP_TASKPOOL>(pool));
    return pool;
}

void Add_Tasks(const std::shared_ptr<CREFCOUNTER_TASKPOOL>& pool, std::int32_t count) {
    const Guard guard(pool->lock);
    pool->add_idle_tasks(count);
    pool->total += count;
}

void Shutdown_Pool(const std::shared_ptr<CREFCOUNTER_TASKPOOL>& pool) {
    const Guard guard(pool->lock);
    pool->closing = true;
    pool->ready.Clear();
}

void Pool_Initialized_Message(const std::shared_ptr<CREFCOUNTER_TASKPOOL>& pool) {
    if (pool->kind != Pool_Kind::PTSTATIC) return;
    std::int64_t total = 0;
    {
        const Guard guard(pool->lock);
        total = pool->total;
    }
    cono::Put_Line("TaskPool " + pool->name + " initialized. Task count =" + image(total) +
                       ". Memory =" + image(total * pool->factory.Stack_Size() / 1024) + " KiB",
                   Line_Kind::I);
}

std::int64_t Total_Memory() { return task_memory; }

std::int64_t Running(const std::shared_ptr<CREFCOUNTER_TASKPOOL>& pool) {
    const Guard guard(pool->lock);
    return pool->running;
}

Task_Record Get_Task(const std::shared_ptr<CREFCOUNTER_TASKPOOL>& pool) {
    Task_Record task{nullptr, pool};
    Lines lines;
    {
        const Guard guard(pool->lock);
        if (!pool->ready.Is_Empty()) {
            task.task = pool->ready.Remove_Last(); // the stack of this thread is most likely still in the caches
        } else if (pool->kind != Pool_Kind::PTSTATIC) {
            task.task = create_task(pool->factory);
        }
        if (Is_Valid(task)) {
            pool->max_running = std::max(pool->max_running, ++pool->running);
            if (debuginfo::Is_On(trace)) lines.emplace_back(Line_Kind::D, pool->figures(" --> OK."));
        } else {
            ++pool->failed;
            lines.emplace_back(Line_Kind::E, pool->figures(" --> FAILED."));
        }
    }
    put_lines(lines);
    return task;
}

void Run_Job(Task_Record task, std::unique_ptr<TJOB> job) {
    if (!Is_Valid(task)) throw errors::PROGRAM_ERROR("a job without a task");
    TTASKWRAPPER& thread = *task.task;
    thread.Assign(std::move(task), std::move(job));
}

void Return_Task(Task_Record task) {
    if (!Is_Valid(task)) return;
    CREFCOUNTER_TASKPOOL& pool = *task.pool;
    Lines lines;
    {
        const Guard guard(pool.lock);
        --pool.running;
        const bool stays = !pool.closing && (pool.kind == Pool_Kind::PTDYNAMICUNBOUNDED || pool.ready.Length() < pool.total);
        if (!stays) return; // this destroys the record, which ends the thread
        pool.ready.Append(std::move(task.task));
        if (debuginfo::Is_On(trace)) lines.emplace_back(Line_Kind::D, pool.figures(" <-- OK."));
    }
    put_lines(lines);
}

} // namespace workertask
