#include "streams/shmem/single_copy.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstddef>
#include <memory>
#include <thread>
#include <utility>

#include "base/errors.h"
#include "console/faults/fatal_report.h"
#include "foundation/text/bounded_text.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/numbers/image.h"
#include "platform/thread.h"
#include "process/arguments/arguments.h"
#include "process/identity/process_kind.h"
#include "process/os/desktop.h"
#include "process/os/files_and_process.h"
#include "process/os/system_forms.h"
#include "streams/shmem/named_memory.h"
#include "values/lines.h"

namespace applsynchro {

using krvu::sfutf8::utils::To_Upper;
using platform::Mapping;
using prockind::TPROCESSKIND;

namespace {

constexpr std::int32_t refused = enumeration::code(errortolog::ERROR_KIND::APP_SYNCHRO_ERROR);

template <std::int32_t N>
struct Text {
    std::int32_t maximum;
    std::int32_t length;
    std::array<char, N> bytes;

    void set(std::string_view text) {
        const krvu::sbutf8::Bounded<N> cut(text, krvu::sbutf8::Truncation::Right);
        maximum = N;
        length = cut.Length();
        std::ranges::copy(std::string_view(cut), bytes.begin());
    }
    // Another process has written the length, so it may be wrong.
    std::string get() const { return {bytes.data(), static_cast<std::size_t>(std::clamp(length, 0, N))}; }
};

struct TKERNELINFO {
    consolewin::TWINDOW window;
    std::uint32_t reserved;
    std::uint8_t interactive;
    Text<32> application; // of kernels only
    Text<80> desktop;
    std::uint32_t unused;
};
static_assert(offsetof(TKERNELINFO, application) == 12 && offsetof(TKERNELINFO, desktop) == 52 && sizeof(TKERNELINFO) == 144);

struct Registrations {
    std::unique_ptr<Mapping> kernel;
    std::unique_ptr<Mapping> process;
    consolewin::TWINDOW window = 0;
};

Registrations& own() {
    static Registrations& registrations = *new Registrations;
    return registrations;
}

bool own_kind_is(int one, int other) {
    const auto kind = static_cast<int>(prockind::Own_Kind);
    return kind == one || kind == other;
}

// --- names

std::string port_text() { return number::decimal(static_cast<std::int32_t>(arguments::Server_Port)); }

std::string kernel_name() {
    return shmem::utils::global_name("Norda_Kernel_" + port_text() + "_" + arguments::Kernel_Instance_Names[0].get());
}

std::string process_name(std::string_view server) {
    using enum prockind::TPROCESSROLE;
    const char* const role = prockind::Own_Role == PROCESCLIENT ? "_C_" : prockind::Own_Role == PROCESSERVER ? "_S_" : "";
    return shmem::utils::global_name(arguments::Kernel_Instance_Names[0].get() + prockind::Image(prockind::Own_Kind) +
                                     To_Upper(server) + "_" + port_text() + "_" + To_Upper(arguments::Workstation_Name.get()) +
                                     role + "_" + number::decimal(static_cast<std::int32_t>(arguments::Workstation_Number)));
}

// --- the record

auto with_record(const Mapping& mapping, auto use) {
    const auto view = shmem::utils::Map_View(mapping, sizeof(TKERNELINFO));
    if (view.Failed) throw errors::RANGE_ERROR("a registration cannot be mapped: " + view.Message);
    return use(shmem::utils::To_Address<TKERNELINFO>(*view.Value));
}

TKERNELINFO read(const Mapping& mapping) {
    return with_record(mapping, [](const TKERNELINFO& record) { return record; });
}

void describe_self(TKERNELINFO& record, consolewin::TWINDOW window) {
    record.window = window;
    record.interactive = arguments::Service_Mode == 0;
    record.desktop.set(windesktop::Get_Desktop_Name());
}

// --- the end of a refused copy

void end_process() {
    const auto hook = End_Process_Hook.load();
    hook ? hook(refused) : os_services::Terminate_Self(refused);
}

void refuse(const std::string& line) {
    cono::Put_Line(line, cono::Line_Kind::E);
    end_process();
}

// Ends the process if its normal end hangs.
void start_watchdog() {
    platform::Thread("terminatetimeout_ptr", 0, [] {
        std::this_thread::sleep_for(std::chrono::seconds(20));
        errortolog::Put_Exit_Error(refused);
        end_process();
    });
}

std::string upper_or(std::string_view text, const char* otherwise) { return text.empty() ? otherwise : To_Upper(text); }

void refuse_client(const TKERNELINFO& first, std::string_view server) {
    const std::string who = "Process " + prockind::Image(prockind::Own_Kind) + " with name " +
                            upper_or(arguments::Workstation_Name.get(), "SELF") + " connected to " + upper_or(server, "local") +
                            " Norda Server";
    // The first copy has no window that could be shown instead of the line.
    if (first.interactive) return refuse(who + " is already running.");
    start_watchdog();
    refuse(who + " is already runnig as non-interactive service.");
}

void refuse_kernel(const TKERNELINFO& first) {
    const std::string application = ". Application name = " + first.application.get();
    if (!first.interactive) {
        start_watchdog();
        return refuse("Start kernel error: Kernel is already running on this computer as non interactive service" +
                      application);
    }
    const bool same_desktop = first.desktop.get() == windesktop::Get_Desktop_Name();
    if (same_desktop) consolewin::Show_Window(first.window);
    refuse(std::string("Found another kernel already running on this computer as interactive service") +
           (same_desktop ? "" : " on another session") + application);
}

} // namespace

void Attach_Process(std::string_view server) {
    if (own_kind_is(10, 28) && own().process) return; // these processes call this function for each of their connections
    auto [mapping, code] = Mapping::create(process_name(server), sizeof(TKERNELINFO));
    if (!mapping) return;
    if (code == platform::existing_object) {
        const TKERNELINFO first = read(*std::exchange(mapping, nullptr));
        return refuse_client(first, server);
    }
    const consolewin::TWINDOW window = consolewin::Get_Title().empty() ? own().window : consolewin::Find_Own_Window();
    with_record(*mapping, [&](TKERNELINFO& record) { describe_self(record, window); });
    own().process = std::move(mapping);
}

void Start_Kernel() {
    auto [mapping, code] = Mapping::create(kernel_name(), sizeof(TKERNELINFO));
    if (!mapping) {
        return refuse("Start kernel error. Cannot create SHM '" + kernel_name() +
                      "'. ErrorMessage : " + os_services_windows::Format_System_Error(code));
    }
    if (code == platform::existing_object) {
        const TKERNELINFO first = read(*std::exchange(mapping, nullptr));
        return refuse_kernel(first);
    }
    with_record(*mapping, [](TKERNELINFO& record) {
        describe_self(record, consolewin::Find_Own_Window());
        record.application.set(arguments::Application_Name_At_Start.get());
    });
    own().kernel = std::move(mapping);
}

// Only opens the mapping: if this function created it, a kernel that starts at this moment would find its name taken.
std::string Kernel_Running_Application() {
    const auto mapping = Mapping::open(kernel_name()).object;
    return mapping ? read(*mapping).application.get() : "";
}

void Set_Window_Handle(consolewin::TWINDOW window) {
    own().window = window;
    if (own_kind_is(1, 14) || !own().process) return;
    with_record(*own().process, [&](TKERNELINFO& record) {
        record.window = window;
        record.reserved = 0;
    });
}

void Detach_Process() {
    if (own_kind_is(14, 28)) return;
    (prockind::Own_Kind == TPROCESSKIND::KERNEL ? own().kernel : own().process).reset();
}

} // namespace applsynchro
