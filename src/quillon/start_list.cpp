#include "quillon/start_list.h"

#include <cstdint>

#include "client/start.h"
#include "console/faults/exception_counter.h"
#include "console/faults/fatal_report.h"
#include "console/hub/hub.h"
#include "console/monitors/database_trace.h"
#include "console/monitors/resource_watch.h"
#include "foundation/clocks/base_clock.h"
#include "foundation/memory/debug_heap_slots.h"
#include "foundation/streams/scrambler.h"
#include "foundation/text/command_line.h"
#include "messages/packages.h"
#include "messages/stream/observers.h"
#include "platform/memory.h"
#include "platform/service/own_service.h"
#include "platform/terminal/terminal.h"
#include "process/arguments/arguments.h"
#include "process/diagnostics/assertions.h"
#include "process/diagnostics/processor_load.h"
#include "process/identity/process_kind.h"
#include "process/os/files_and_process.h"
#include "process/settings/settings.h"
#include "process/threads/periodic_actions.h"
#include "process/threads/worker_pools.h"
#include "quillon/blobs/dbblobreadwrite.h"
#include "quillon/blobs/executors.h"
#include "quillon/databases/waiting_line.h"
#include "quillon/intake/handlers.h"
#include "quillon/nrstruct_sql/login.h"
#include "quillon/pages/executors.h"
#include "quillon/reports/system_alarms.h"
#include "quillon/script/executors.h"
#include "quillon/settings_check.h"
#include "quillon/tables/executors.h"
#include "quillon/worker/executors.h"
#include "quillon/worker/session_context.h"
#include "recording/commands.h"
#include "streams/connection/listener.h"
#include "streams/dualtcpip/diagnostics.h"
#include "streams/shmem/named_memory.h"
#include "streams/sockets/transport_choice.h"
#include "streams/tls/tls_streams.h"
#include "values/nrcalendar/calendar.h"

namespace start_list {

void start_units(int argument_count, const char* const* arguments) {
    platform::own_service::start();
    platform::replace_missing_streams();
    platform::survive_lost_readers();
    platform::return_large_blocks();
    nrcommand_line::Initialize(argument_count, arguments);
    prockind::Own_Kind = prockind::TPROCESSKIND::QUILLON;
    nros_primitives::Initialize();
    nrcalendar::InitLocalTimeOffset();

    // From here on, lines are written to the log.
    cono::Start_Up();
    registrykey::Base_Key(); // the first call finds the key; later calls read it without a lock
    warn_of_bad_settings();

    // From here on, a crash leaves a report.
    assertutils::Initialize();
    exceptmgmt::Install();
    errortolog::Initialize();
    krnmp::report_finding = &cono::KRNMP_THROWMEMORYEXCEPTION;

    arguments::Start_Up(os_services::Get_OS_Language());
    cpuload::Initialize();
    workertask::Initialize();
    periodic_actions::Elaborate();
    qln_trace::Initialize();

    // Before the first connection.
    ipc::Unit_Start();
    ipc::server::Unit_Start();
    t3iostream_dualtcpip::Unit_Start();
    krvcr::set_starting_key(
        static_cast<std::uint8_t>(registrykey::Read_DWORD(registrykey::Base_Key() + "ScrambleKey", krvcr::starting_key())));
    messages::register_packages();
    dccono::Start_Up();
    client::Start_Up();
    shmem::utils::Unit_Start();
    t3iostream_tls::Library_Startup();
    datarec::Start_Up();

    // Before the first database request.
    nrstruct_sql::Initialize();
    systemalarms::Initialize();
    utility::Register_Context_Categories();
    utility::Set_Worker_Executors();
    utility::Set_Script_Executors();
    utility::Set_Table_Executors();
    utility::Set_Page_Executors();
    utility::Set_Blob_Executors();
    dbblobreadwrite::Initialize();
    utility::Try_At_Each_Opening();
    handlers::Register_Process_Handlers();

    // This must come last: it lists the locks that are created after it, not those of the units above.
    resourcewatch_rtm::Start();
}

} // namespace start_list
