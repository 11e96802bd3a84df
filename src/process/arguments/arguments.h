// The settings of the process that come from its start arguments.
//
// The parser of the start arguments (parsing.h) writes the settings before other threads run. Later, the connect answer and the
// properties of the kernel can change some of them while other threads read them. So each single setting can be read and
// written at any time.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/text/bounded_text.h"

namespace arguments {

// A setting that is a number or a switch.
template <class T>
class Setting {
public:
    constexpr Setting(T initial) : value_(initial) {}
    operator T() const { return value_.load(std::memory_order_relaxed); }
    Setting& operator=(T value) {
        value_.store(value, std::memory_order_relaxed);
        return *this;
    }

private:
    std::atomic<T> value_;
};

// One lock protects all texts.
std::mutex& text_lock();

// A setting that is a text. Reading returns a copy. If a text is too long for a bounded type, the assignment throws a length
// error and changes nothing.
template <class Text>
class TextSetting {
public:
    std::string get() const {
        const std::scoped_lock guard(text_lock());
        return std::string(std::string_view(value_));
    }
    operator std::string() const { return get(); }
    TextSetting& operator=(std::string_view value) {
        Text text(value);
        const std::scoped_lock guard(text_lock());
        value_ = std::move(text);
        return *this;
    }

private:
    Text value_;
};
template <int N>
using Bounded = TextSetting<krvu::sbutf8::Bounded<N>>;
using Unbounded = TextSetting<std::string>;

enum class TLANGUAGE : std::uint8_t { SK, CZ, EN, RU, KZ, RS };

// --- the names of this process and the address of the kernel
inline Bounded<32> Application_Name;          // each connect answer of the kernel replaces it
inline Bounded<32> Application_Name_At_Start; // the name from the start arguments
inline Bounded<80> Server_Name;               // empty for this computer
inline Bounded<80> Second_Server_Name;
inline Bounded<80> Workstation_Name;
inline Setting<std::int32_t> Workstation_Number = 0;
inline Setting<std::int32_t> Server_Port = 3119;
inline Setting<bool> Use_TCP = false;
inline Setting<bool> Use_TCP_Packed = false;
// The name of the kernel for each connection slot. Together with the port, it distinguishes the kernels of one computer.
inline std::array<Bounded<20>, 16> Kernel_Instance_Names;
inline Setting<bool> Kernel_Instance_Given = false;
inline Setting<std::int32_t> Selected_Slot = 0;

// --- the connection
inline Setting<std::int32_t> Watchdog_Period = 60;   // seconds; 0: no keep-alives
inline Setting<std::int32_t> Server_Wait_Time = 1;   // seconds
inline Setting<std::int32_t> Server_Wait_Limit = 10; // seconds
inline Bounded<32> Redundancy_Group;
inline Setting<bool> Group_Multicast = true; // if false, the settings contain the servers of the group
inline Setting<bool> Offline_Allowed = false;
inline Setting<bool> Take_Server_Time = true;

// --- the process
inline Setting<std::int32_t> Service_Mode = 0; // 0: console, 1 to 4: variants of a service
inline Setting<bool> Keep_Console_Window = false;
inline Setting<TLANGUAGE> OS_Language = TLANGUAGE::EN;
inline Setting<TLANGUAGE> Language = TLANGUAGE::EN;
inline Unbounded Start_Message; // if not empty, the process prints it and ends
inline Unbounded Documentation_Link;

// --- the trace of messages
using TraceCallback = void (*)(std::string_view image, bool sent, std::string_view extra);
inline Setting<bool> Message_Trace = false;
inline Setting<std::int32_t> Message_Trace_Mode = 0; // 0 on receipt, 1 at processing, 2 both
inline Setting<TraceCallback> Message_Trace_Callback = nullptr;

// --- databases
inline Setting<bool> Quote_Identifiers = true;
inline Setting<bool> Read_Only_Databases = false;
inline Setting<std::int32_t> Text_Column_Limit = 0; // characters; 0 or less means 4000
inline Setting<bool> Shared_Database = false;
inline Setting<std::int32_t> Queue_Log_Threshold = 0;
inline Setting<std::int32_t> Database_Watchdog_Timeout = 0; // seconds; 0 or less keeps the default of 60
inline Setting<std::int32_t> Free_Connection_Attempts = 0;  // of one second each; 0 or less means 10

// The debug categories of the message traces.
struct TraceCategories {
    std::int32_t nv_out, msg_out, broadcast_out, nv_in, msg_in, broadcast_in;
};
extern TraceCategories Trace;

// Called once, before the arguments are parsed. Sets the languages and registers the debug categories.
void Start_Up(TLANGUAGE os_language);

} // namespace arguments
