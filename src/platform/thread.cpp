#include "platform/thread.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdio>
#include <utility>

#include <pthread.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "base/errors.h"
#include "platform/faults/crash_signals.h"
#include "platform/thread_niceness.h"

namespace platform {

namespace {

std::atomic<EscapeHandler> escape_handler = nullptr;

struct Start {
    std::string name;
    std::function<void()> body;
    std::optional<int> niceness; // no value when the new thread inherits the niceness of its creator
};

thread_local std::string own_name;
thread_local std::optional<int> usual_niceness;

// On Linux, PRIO_PROCESS with the id 0 changes only the calling thread.
bool set_niceness(int niceness) { return setpriority(PRIO_PROCESS, 0, niceness) == 0; }

void* run(void* argument) {
    const std::unique_ptr<Start> start(static_cast<Start*>(argument));
    own_name = std::move(start->name);
    if (start->niceness) set_niceness(*start->niceness);
    // Linux allows at most 15 bytes for the name of a thread.
    pthread_setname_np(pthread_self(), own_name.substr(0, 15).c_str());
    const FaultStack fault_stack;
    try {
        start->body();
    } catch (...) {
        report_escape(own_name);
    }
    return nullptr;
}

} // namespace

struct Thread::Handle {
    pthread_t id{};
    bool joined = false;
    ~Handle() {
        if (!joined) pthread_detach(id);
    }
};

Thread::Thread(std::string name, std::size_t stack_size, std::function<void()> body) {
    auto handle = std::make_unique<Handle>();
    handle->joined = true; // there is no thread to detach yet
    auto start = std::make_unique<Start>(std::move(name), std::move(body), usual_niceness);

    const auto page = static_cast<std::size_t>(sysconf(_SC_PAGESIZE));
    const std::size_t size = std::max(stack_size, smallest_stack);
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, (size + page - 1) / page * page);
    const int error = pthread_create(&handle->id, &attributes, &run, start.get());
    pthread_attr_destroy(&attributes);
    if (error != 0) throw errors::STORAGE_ERROR("no thread could be created for " + start->name);
    static_cast<void>(start.release());
    handle->joined = false;
    handle_ = std::move(handle);
}

void Thread::join() {
    if (!handle_) return;
    pthread_join(handle_->id, nullptr);
    handle_->joined = true;
    handle_.reset();
}

bool change_own_niceness(std::optional<int> niceness) {
    if (!niceness) return !usual_niceness || set_niceness(*std::exchange(usual_niceness, std::nullopt));
    if (!usual_niceness) usual_niceness = getpriority(PRIO_PROCESS, 0);
    return set_niceness(*niceness);
}

std::string_view thread_name() { return own_name; }

std::uint32_t thread_number() {
    thread_local const auto number = static_cast<std::uint32_t>(syscall(SYS_gettid));
    return number;
}

std::string thread_identity() {
    std::array<char, 9> digits;
    std::snprintf(digits.data(), digits.size(), "%08X", thread_number());
    return own_name.empty() ? std::string(digits.data()) : own_name + "_" + digits.data();
}

void set_escape_handler(EscapeHandler handler) { escape_handler.store(handler); }

void report_escape(std::string_view place) noexcept {
    if (const EscapeHandler handler = escape_handler.load()) return handler(place);
    const errors::Description escaped = errors::describe_current();
    std::fprintf(stderr, "Thread %s: %s: %s\n", thread_identity().c_str(), escaped.name.c_str(), escaped.message.c_str());
    _exit(2);
}

} // namespace platform
