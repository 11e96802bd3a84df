#include "client/connection/connect.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <string>
#include <thread>

#include "client/connection/client_information.h"
#include "client/connection/disconnect.h"
#include "client/connection/send.h"
#include "client/redundancy/hot_server.h"
#include "client/start.h"
#include "console/texts/version.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/numbers/image.h"
#include "process/arguments/arguments.h"
#include "process/identity/client_names.h"
#include "process/os/files_and_process.h"
#include "process/settings/settings.h"
#include "streams/shmem/single_copy.h"
#include "streams/tls/tls_settings.h"
#include "values/lines.h"

namespace client {

namespace {

using cono::Line_Kind;
using ipc::TTRANSPORT_KIND;

constexpr std::string_view default_name = "SELF";

void put_client_line(const std::string& text) { cono::Put_Line("CLIENT - " + text, Line_Kind::I); }

std::string or_default(std::string_view text, auto&& value) { return text.empty() ? std::string(value()) : std::string(text); }

// --- one kernel

std::array<char32_t, 3> process_code(std::string_view text) {
    const std::u32string characters = krvu::sfutf8::To_UTF32(text);
    std::array<char32_t, 3> code{};
    if (characters.size() != code.size()) throw errors::LENGTH_ERROR("a process code has three characters");
    std::ranges::copy(characters, code.begin());
    return code;
}

m::CCONNECTMESS connect_request(const ClientIdentity& identity) {
    using namespace krvu::sbutf8;
    m::CCONNECTMESS request;
    request.header.priority = highest_priority;
    request.header.headerInt2 = identity.header_word_2;
    request.client_name = BOUNDED_32(or_default(identity.name, [] { return arguments::Workstation_Name.get(); }));
    request.process_code = process_code(identity.process_code);
    request.watchdog_period = identity.watchdog_period;
    request.major_version = version_info::Version_Record.major;
    request.minor_version = version_info::Version_Record.minor;
    request.release = version_info::Version_Record.build;
    request.computer_name =
        BOUNDED_80(or_default(identity.computer_name, [] { return os_services::Get_Local_Host_Name(true); }));
    request.self_chosen_name = identity.unique_name;
    request.console = static_cast<std::int32_t>(registrykey::Read_DWORD(registrykey::Base_Key() + "Console", 1, true));
    request.text_11 = BOUNDED_20(identity.second_text);
    request.instance_number = arguments::Workstation_Number;
    request.client_information = Client_Info_Json();
    return request;
}

std::string kernel_description(const TCONNECTIONSLOT& slot) {
    switch (slot.Transport.kind) {
    case TTRANSPORT_KIND::IPC_SHAREDMEMORY2: return "local kernel";
    case TTRANSPORT_KIND::IPC_TCPIP: return "kernel [" + slot.Server1 + "]";
    case TTRANSPORT_KIND::IPC_DUALTCPIP: break;
    }
    return "kernel [" + slot.Server1 + "," + slot.Server2 + "]";
}

void report_begin(const TCONNECTIONSLOT& slot) {
    const auto tls = tls_params::Read_Level(tls_params::TTLSROLE::TLS_CLIENT_CONNECT);
    put_client_line("Connecting to " + kernel_description(slot) + " " + std::string(enumeration::image(slot.Transport.kind)) +
                    (slot.Transport.packed ? "|PACKED" : "") + (tls != tls_params::TTLSLEVEL::TLSL_NONE ? "|TLS" : "") +
                    " ...");
}

// Returns false if the time for connecting is over. Otherwise, writes a line, waits a second and returns true.
bool may_retry(std::chrono::steady_clock::time_point start) {
    using std::chrono::seconds;
    const auto elapsed = std::chrono::round<seconds>(std::chrono::steady_clock::now() - start);
    const auto left = seconds(arguments::Server_Wait_Time) - elapsed;
    if (left <= seconds(0)) {
        put_client_line("Connection failed (connect error)");
        return false;
    }
    put_client_line("Connection failed (connect error), retrying with timeout" + number::image(left.count()));
    std::this_thread::sleep_for(seconds(1));
    return true;
}

TCONNECTRESULT open_in_time(TCONNECTIONSLOT& slot) {
    const std::int32_t connection_number = next_connection_number();
    const auto start = std::chrono::steady_clock::now();
    for (;;) {
        const TCONNECTRESULT result = Open_Stream(slot, connection_number);
        if (result == TCONNECTRESULT::CROK) {
            put_client_line("Connection established. connectionSqId=" + number::image(connection_number));
            return result;
        }
        if (result == TCONNECTRESULT::CRINCOMPATIBLEVERSION) {
            put_client_line("Connection failed (incompatible version)");
            return result;
        }
        if (!may_retry(start)) return result;
    }
}

// --- a redundancy group

TCONNECTRESULT connect_to_member(TCONNECTIONSLOT& slot, const ClientIdentity& identity, const std::string& name,
                                 const ServerAddresses& server) {
    Disconnect(slot.Number, Farewell::send_and_wait); // it also clears the slot's group
    arguments::Server_Name = server.first;
    arguments::Second_Server_Name = server.second;
    arguments::Offline_Allowed = true;
    slot.RedundancyGroup = arguments::Redundancy_Group;
    slot.KernelName = name;
    return Connect_Kernel(identity, server, ipc::Transport_Flags());
}

// Tries the kernels in the settings' list, one after the other.
TCONNECTRESULT connect_from_list(TCONNECTIONSLOT& slot, const ClientIdentity& identity) {
    arguments::Server_Wait_Time = 1;
    const std::string group = arguments::Redundancy_Group;
    const synchro::Guard guard(slot.Lock);
    for (std::int32_t index = 1;; ++index) {
        const std::string place = ". RestoreToKnlIdx = " + number::image(index);
        const auto member = redundancy().Get_Server(index);
        if (!member) {
            rd::Trace("CLIENT - End of redundancy group member's list. . Group Name = " + group + place);
            slot.RestoreToKnlIdx = 0;
            return TCONNECTRESULT::CRCONNECTERROR;
        }
        rd::Trace("CLIENT - Attempt to connect to the kernel name: " + group + "." + member->name +
                  " IP1: " + member->addresses.first + " IP2: " + member->addresses.second + place);
        const TCONNECTRESULT result = connect_to_member(slot, identity, "", Choose_Server_Addresses(member->addresses));
        slot.RestoreToKnlIdx = index + 1;
        if (result == TCONNECTRESULT::CROK) return result;
    }
}

// Connects to the kernel that has announced itself as hot.
TCONNECTRESULT connect_to_hot(TCONNECTIONSLOT& slot, const ClientIdentity& identity) {
    const auto hot = FindHS(5);
    const synchro::Guard guard(slot.Lock);
    return hot ? connect_to_member(slot, identity, redundancy().Get_Hot_Name(), *hot) : TCONNECTRESULT::CRCONNECTERROR;
}

// --- this computer

// Ends the process when another copy of it runs.
void register_on_this_computer(bool unique_name) {
    if (const std::string name = arguments::Workstation_Name; unique_name && (name.empty() || name == default_name)) {
        arguments::Workstation_Name = uniqclientname::Make(krvu::sbutf8::BOUNDED_64(os_services::Get_Local_Host_Name(true)));
    }
    static std::atomic<bool> attached = false; // a second call would find the process itself and end it as a copy
    if (attached.exchange(true)) return;
    const std::int32_t port = arguments::Server_Port;
    applsynchro::Attach_Process(redundancy().Is_In_Group() ? arguments::Redundancy_Group.get()
                                                           : arguments::Server_Name.get() + "." + number::decimal(port));
}

} // namespace

TCONNECTRESULT Connect(std::string_view process_code, bool unique_name, bool register_locally) {
    tls_params::Hold_Level(tls_params::TTLSROLE::TLS_CLIENT_CONNECT);
    if (register_locally && !arguments::Kernel_Instance_Given) register_on_this_computer(unique_name);
    const ClientIdentity identity{process_code, unique_name, arguments::Watchdog_Period};
    if (redundancy().Is_In_Group()) return Connect_Group_Member(identity);
    return Connect_Kernel(identity, {arguments::Server_Name, arguments::Second_Server_Name}, ipc::Transport_Flags());
}

TCONNECTRESULT Connect_Group_Member(const ClientIdentity& identity) {
    TCONNECTIONSLOT& slot = Connection_Slot(identity.slot);
    return arguments::Group_Multicast ? connect_to_hot(slot, identity) : connect_from_list(slot, identity);
}

TCONNECTRESULT Connect_Kernel(const ClientIdentity& identity, const ServerAddresses& server,
                              const ipc::TTRANSPORTFLAGS& transport) {
    Init_Queue_Once();
    TCONNECTIONSLOT& slot = Connection_Slot(identity.slot);
    const synchro::Guard guard(slot.Lock);
    Disconnect(slot.Number, Farewell::send_and_wait);

    if (arguments::Workstation_Name.get().empty()) arguments::Workstation_Name = default_name;
    slot.ConnectMsg = connect_request(identity);
    slot.ClientName = client_and_process(slot.ConnectMsg);
    if (const std::int32_t instance = arguments::Workstation_Number; instance > 0) {
        slot.ClientName += "_" + number::decimal(instance);
    }
    slot.WDPeriod = identity.watchdog_period;
    slot.Server1 = server.first;
    slot.Server2 = server.second;
    slot.Transport = transport;

    report_begin(slot);
    const TCONNECTRESULT result = open_in_time(slot);
    if (result == TCONNECTRESULT::CROK) {
        Send_Connect_Request(slot);
        Start_Tasks();
    }
    return result;
}

} // namespace client
