#include "console/faults/exception_counter.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <mutex>

#include "base/readable_name.h"
#include "foundation/text/bounded_text.h"
#include "foundation/text/letters/code_pages.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/numbers/image.h"
#include "platform/faults/raise_hook.h"
#include "process/diagnostics/assertions.h"
#include "process/diagnostics/run_time_information.h"
#include "values/lines.h"
#include "values/nrcalendar/pictures.h"

namespace exceptmgmt {

namespace {

constexpr std::size_t trace_length = 20;
constexpr std::size_t longest_text = 1000;

// The data of an exception that can be stored without heap memory. The text is made only when the trace is read.
struct Trace_Entry {
    nrcalendar::TTIME time = 0.0; // 0.0 for an empty entry
    krvu::sbutf8::BOUNDED_200 name;
    bool is_type_name = false; // as the compiler encodes it
    krvu::sbutf8::BOUNDED_1000 message;
    errors::CallChain calls;
};
using Trace = std::array<Trace_Entry, trace_length>;

std::atomic<std::uint32_t> exception_count = 0;
std::atomic<bool> trace_on = false;

std::mutex trace_lock; // held only to copy entries, because any thread that throws can need it
Trace trace;
std::size_t next_slot = 0;

// The part of a UTF-8 text that is stored. It ends with a complete character.
std::string_view kept(std::string_view text) {
    if (text.size() <= longest_text) return text;
    std::size_t end = longest_text;
    while (end > 0 && (text[end] & 0xC0) == 0x80) --end;
    return text.substr(0, end);
}

// Called for every exception that is thrown. The thread can hold any locks.
void On_Raise(const std::type_info& type, const std::exception* exception) noexcept {
    exception_count.fetch_add(1, std::memory_order_relaxed);
    if (!trace_on.load(std::memory_order_relaxed)) return;

    using enum krvu::sbutf8::Truncation;
    Trace_Entry entry;
    entry.time = nrcalendar::Clock();
    const auto* const failure = dynamic_cast<const errors::Failure*>(exception);
    entry.is_type_name = !failure;
    entry.name.Set_Bounded_String(failure ? failure->name() : type.name(), Right);
    if (exception) entry.message.Set_Bounded_String(kept(exception->what()), Right);
    entry.calls = platform::raise_chain(exception);

    const std::scoped_lock guard(trace_lock);
    trace[next_slot] = entry;
    next_slot = (next_slot + 1) % trace_length;
}

// The entries from the oldest to the newest.
Trace copy_of_trace() {
    const std::scoped_lock guard(trace_lock);
    Trace copy;
    std::ranges::rotate_copy(trace, trace.begin() + next_slot, copy.begin());
    return copy;
}

std::string information(const Trace_Entry& entry) {
    const std::string name(entry.name);
    const std::string text = (entry.is_type_name ? readable_name(name.c_str()) : name) + ": " +
                             krvu::sfutf8::From_UTF8_Or_Default(entry.message) + assertutils::addresses_image(entry.calls);
    return krvu::sfutf8::Cut_To_Length(text, longest_text);
}

std::string trace_listing() {
    const std::string rule(54, '-');
    std::string listing = "{{" + rule + "\n";
    for (const Trace_Entry& entry : copy_of_trace()) {
        if (entry.time == 0.0) continue;
        listing += "EX: " + nrcalendar::Image(entry.time, "rrrr-mm-dd hh:mi:ss.mss", nrcalendar::Local_Offset()) +
                   information(entry) + "\n";
    }
    return listing + "}}" + rule + "\n";
}

std::string answer(std::string_view command) {
    if (command == "show") return "Exception count =" + number::image(exception_count.load()) + "\n";
    if (command == "reset") {
        exception_count = 0;
        return "Exception count set to 0.\n";
    }
    if (command == "starttrace") {
        trace_on = true;
        return "Trace started.\n";
    }
    if (command == "stoptrace") {
        trace_on = false;
        return "Trace stopped.\n";
    }
    if (command == "showtrace") return trace_listing();
    return "USAGE:\n  show\n  reset\n  starttrace\n  stoptrace\n  showtrace\n";
}

class CRTIP_EXCEPTIONCOUNT : public rti::CDMRTIPROCESS {
public:
    std::string Process_Command(std::string_view command) override {
        std::string response = answer(command);
        for (const std::string& line :
             {Get_Name() + "::Request:", std::string(command), Get_Name() + "::Response:", response}) {
            cono::Put_Line(line, cono::Line_Kind::I);
        }
        return response;
    }
    std::string Get_Name() const override { return "RTI::ExceptionCount"; }
};

} // namespace

void Install() {
    rti::executive::Register(std::make_shared<CRTIP_EXCEPTIONCOUNT>());
    platform::set_raise_hook(&On_Raise);
}

} // namespace exceptmgmt
