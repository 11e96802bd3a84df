#include "platform/faults/crash_signals.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <cstring>
#include <span>
#include <string_view>

#include <fcntl.h>
#include <poll.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/uio.h>
#include <ucontext.h>
#include <unistd.h>

#include "base/errors.h"
#include "platform/faults/code_places.h"

namespace platform {

namespace {

constexpr std::size_t fault_stack_size = std::size_t{64} << 10;
constexpr int exit_code = 2;
constexpr unsigned longest_report = 15; // seconds

struct Prepared {
    std::string description;
    std::string emergency_file;
};
const Prepared* prepared = nullptr;

// A text with a maximum length that does not use the heap.
class ReportText {
public:
    ReportText& add(std::string_view text) {
        const std::size_t fitting = std::min(text.size(), text_.size() - length_);
        std::copy_n(text.data(), fitting, text_.data() + length_);
        length_ += fitting;
        return *this;
    }
    ReportText& add_address(std::uintptr_t address) { return add(AddressImage(link_address(address))); }
    ReportText& add_number(std::int64_t number, int digits) {
        char text[20];
        for (char* place = text + digits; place != text; number /= 10) *--place = static_cast<char>('0' + number % 10);
        return add({text, static_cast<std::size_t>(digits)});
    }
    operator std::string_view() const { return {text_.data(), length_}; }

private:
    std::array<char, 2048> text_;
    std::size_t length_ = 0;
};

// Adds the time in the form "2026-12-31 23:59:59 UTC". Computing the local time would use the heap.
void add_clock(ReportText& text) {
    using namespace std::chrono;
    const auto now = floor<seconds>(system_clock::now());
    const auto day = floor<days>(now);
    const year_month_day date(day);
    const hh_mm_ss time(now - day);
    text.add_number(int{date.year()}, 4).add("-").add_number(unsigned{date.month()}, 2).add("-");
    text.add_number(unsigned{date.day()}, 2).add(" ").add_number(time.hours().count(), 2).add(":");
    text.add_number(time.minutes().count(), 2).add(":").add_number(time.seconds().count(), 2).add(" UTC");
}

// Whether a write to the file will not block. The reader of standard error may be stuck, and the report must not wait for it.
// Returns False also for a file that is not open.
bool takes_text(int file) {
    pollfd asked{file, POLLOUT, 0};
    return poll(&asked, 1, 0) == 1;
}

void write_everywhere(int file, std::initializer_list<std::string_view> texts) {
    std::array<iovec, 2> parts{};
    std::ranges::transform(texts, parts.begin(), [](std::string_view text) {
        return iovec{const_cast<char*>(text.data()), text.size()};
    });
    for (const int target : {file, STDERR_FILENO}) {
        if (!takes_text(target)) continue;
        [[maybe_unused]] const ssize_t written = writev(target, parts.data(), static_cast<int>(texts.size()));
    }
}

// After a jump to an invalid address, the stack cannot be unwound from that address. This function sets the registers to the
// state after a return, so that the unwinding begins at the return address on top of the stack.
[[gnu::no_sanitize_address]] void step_back(gregset_t& registers) {
    registers[REG_RIP] = *reinterpret_cast<const greg_t*>(registers[REG_RSP]);
    registers[REG_RSP] += greg_t{sizeof(greg_t)};
}

// Adds the calls that led to a place in the interrupted code.
void add_callers(ReportText& text, std::uintptr_t place) {
    const errors::CallChain chain = errors::CallChain::here();
    const std::span calls = chain.addresses();
    auto call = std::ranges::find(calls, reinterpret_cast<void*>(place));
    while (call != calls.end() && ++call != calls.end()) text.add_address(reinterpret_cast<std::uintptr_t>(*call) - 1);
}

[[noreturn]] void end_by_signal(int) { _exit(exit_code); }

// Only the first fault is reported. A fault in the report itself ends the process. A second thread with a fault waits here
// until the process ends.
void claim_report() {
    static std::atomic<pid_t> reporter = 0;
    const pid_t own = gettid();
    pid_t first = 0;
    if (reporter.compare_exchange_strong(first, own)) return;
    if (first == own) _exit(exit_code);
    for (;;) pause();
}

[[noreturn]] void report_fault(int number, siginfo_t* information, void* context) {
    claim_report();
    limit_report_time();

    gregset_t& registers = static_cast<ucontext_t*>(context)->uc_mcontext.gregs;
    auto place = static_cast<std::uintptr_t>(registers[REG_RIP]);
    const auto address = reinterpret_cast<std::uintptr_t>(information->si_addr);
    char thread[16] = {};
    prctl(PR_GET_NAME, thread);

    ReportText text;
    text.add("--- Fault information ---\n\nSignal: SIG").add(sigabbrev_np(number)).add("\nClock: ");
    add_clock(text);
    text.add("\nThread: ").add(thread);
    if (number != SIGABRT) text.add("\nAddress:").add(AddressImage(address));
    text.add("\nCall stack traceback locations: \n").add_address(place);

    const int file = open(prepared->emergency_file.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0666);
    write_everywhere(file, {prepared->description, text});
    // From here on, a damaged stack may end the process. The first part of the report has already been written.
    ReportText callers;
    if (number == SIGSEGV && address == place) {
        step_back(registers);
        place = static_cast<std::uintptr_t>(registers[REG_RIP]);
        callers.add_address(place - 1);
    }
    add_callers(callers, place);
    write_everywhere(file, {callers.add("\n")});
    _exit(exit_code);
}

} // namespace

FaultStack::FaultStack()
    : memory_(mmap(nullptr, fault_stack_size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0)) {
    if (memory_ == MAP_FAILED) memory_ = nullptr;
    if (!memory_) return;
    stack_t own{};
    own.ss_sp = memory_;
    own.ss_size = fault_stack_size;
    sigaltstack(&own, &previous_);
}

FaultStack::~FaultStack() {
    if (!memory_) return;
    sigaltstack(&previous_, nullptr);
    munmap(memory_, fault_stack_size);
}

void limit_report_time() noexcept {
    signal(SIGALRM, &end_by_signal);
    alarm(longest_report);
}

void install_crash_signals(std::string description, std::string emergency_file) {
    // Never destroyed, because a fault may occur while the process ends.
    static const auto* const main_stack = new FaultStack;
    static_cast<void>(main_stack);
    prepared = new Prepared{std::move(description), std::move(emergency_file)};
    errors::CallChain::here(); // the first stack walk may allocate memory

    struct sigaction action {};
    action.sa_sigaction = &report_fault;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    sigemptyset(&action.sa_mask);
    for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) sigaction(signal, &action, nullptr);
}

} // namespace platform
