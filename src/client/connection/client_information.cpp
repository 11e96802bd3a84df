#include "client/connection/client_information.h"

#include <initializer_list>
#include <string_view>

#include "client/connection/connection_slot.h"
#include "client/connection/send.h"
#include "console/hub/hub.h"
#include "console/texts/version.h"
#include "foundation/memory/allocator.h"
#include "foundation/text/command_line.h"
#include "foundation/text/json_strings.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/numbers/image.h"
#include "platform/process_figures.h"
#include "process/diagnostics/figures.h"
#include "process/diagnostics/processor_load.h"
#include "process/os/files_and_process.h"
#include "process/os/system_forms.h"
#include "values/nrcalendar/pictures.h"

namespace client {

namespace {

std::string version_text() {
    using namespace version_info;
    return std::string(Product_Text()) + " " + std::string(Version()) + "  (" + std::string(Release()) + ") [s" +
           number::decimal(Version_Record.protocol) + "] - " + std::string(Release_Word());
}

// Paths may contain invalid text.
std::string json_string(std::string_view text) { return strescape::Escape_UTF8(krvu::sfutf8::utils::From_C_Array(text)); }

} // namespace

std::string Client_Info_Json() {
    const std::string program = os_services::Get_Self_File_Name();
    const os_services::TFILE_STAMP stamp = os_services::Get_File_Time_Stamp(program);
    const std::string changed = nrcalendar::Image_With_Offset(stamp.Time, 0, "rrrr-mm-ddThh:mi:ss.mss") + "Z";

    struct Member {
        std::string_view key;
        std::string value;
    };
    std::string record;
    for (const auto& [key, value] : std::initializer_list<Member>{
             {"host_name", json_string(os_services::Get_Local_Host_Name(false))},
             {"platform", json_string(version_info::Platform_Code())},
             {"os_info", json_string("")},
             {"norda_version", json_string(version_text())},
             {"image_path", json_string(program)},
             {"image_ts", json_string(changed)},
             {"image_size", number::decimal(stamp.Size)},
             {"command_line", json_string(nrcommand_line::Command_Line())},
             {"log_path", json_string(cono::Directory_For(cono::Line_Kind::I, false))},
             {"log_file", json_string(cono::File_Name_For(cono::Line_Kind::I, false))},
         }) {
        record += (record.empty() ? "{\"" : ",\"") + std::string(key) + "\":" + value;
    }
    return record + "}";
}

void Send_Client_Info() {
    TCONNECTIONSLOT& slot = Connection_Slot(0);
    const synchro::Guard guard(slot.Lock);
    const auto& stream = slot.Stream;
    if (!stream) throw errors::PROGRAM_ERROR("no connection to tell of");
    m::CCLIENTINFO figures;
    figures.memory_in_use = static_cast<double>(allocator::Bytes_In_Use());
    figures.free_page_file = os_services_windows::Get_Available_Page_File().KiB;
    figures.cpu_load = cpuload::Measure();
    figures.handle_count = static_cast<std::int32_t>(processsysinfo::Own_Handle_Count());
    figures.thread_count = static_cast<std::int32_t>(processsysinfo::Own_Thread_Count());
    figures.private_bytes = static_cast<double>(processsysinfo::Own_Private_Usage());
    figures.free_virtual_memory = processsysinfo::Available_Virtual_Memory();
    figures.first_connect_time = First_Connect_Time;
    figures.messages_received = static_cast<double>(stream->Messages_Received());
    figures.messages_sent = static_cast<double>(stream->Messages_Queued());
    Send_Message(figures, {.priority = highest_priority});
}

} // namespace client
