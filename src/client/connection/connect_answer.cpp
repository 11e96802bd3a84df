#include "client/connection/connect_answer.h"

#include <memory>
#include <string>

#include "client/connection/client_information.h"
#include "client/connection/connection_slot.h"
#include "client/connection/disconnect.h"
#include "client/connection/reconnect.h"
#include "client/dispatch/channels.h"
#include "client/dispatch/message_queue.h"
#include "client/redundancy/redundancy.h"
#include "client/transactions/transaction_store.h"
#include "console/texts/connect_result_texts.h"
#include "foundation/text/letters/encodings.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/numbers/image.h"
#include "process/arguments/arguments.h"
#include "process/arguments/parsing.h"
#include "process/diagnostics/assertions.h"
#include "process/os/os_version.h"
#include "process/settings/property_sets.h"
#include "streams/sockets/socket.h"
#include "values/application_data.h"
#include "values/lines.h"
#include "values/nrcalendar/calendar.h"

namespace client {

namespace {

using cono::Line_Kind;
using mess32::TCONNECTINFO;
using result_codes::TANSCONNECTRESULT;

void put(const std::string& text) { cono::Put_Line(text, Line_Kind::I); }

void begin_transaction_store() {
    using namespace transstore::data;
    if (const auto previous = pgTransStoreData()) previous->Close_Store();
    Set_pgTransStoreData(std::make_shared<TTRANSSTOREDATA>(std::make_shared<TMPQW_CLIENT>()));
}

void take_time_zone() {
    const appdata::TAPPDATA data = appdata::Get_Application_Data();
    if (!data.useServerTimeZone) return;
    nrcalendar::Set_Local_Offsets(data.timeZoneOffset, data.summerTimeOffset);
    put("Setting server timezone!");
    put("Timezone offset is set to '" + number::decimal(data.timeZoneOffset) + "'");
    put("Summertime offset is set to '" + number::decimal(data.summerTimeOffset) + "'");
}

void take_identity(TCONNECTIONSLOT& slot, const TCONNECTINFO& info) {
    arguments::Application_Name = info.process_name;
    slot.ClientId = info.client_id;
    slot.ClientIndex = info.process_word;
    slot.ServerTime = info.server_time;
    if (arguments::Take_Server_Time) nrcalendar::Set_Clock(info.server_time);
    if (First_Connect_Time == 0.0) First_Connect_Time = nrcalendar::Clock();
}

void begin_work(TCONNECTIONSLOT& slot, const TCONNECTINFO& info) {
    take_startup_data(info.text_encoding, info.application_data, info.properties);
    if (!os_version::Is_Older_Than_8_1()) {
        put("This version of the System Norda does not fully support your version of operating system. Please contact "
            "technical support!");
    }
    begin_transaction_store();
    take_time_zone();
    take_identity(slot, info);
}

void report_refusal(const m::CANSCONNECT& answer) {
    const TANSCONNECTRESULT reason = answer.info.reason;
    cono::Put_Line("Connect error " + (enumeration::is_listed(reason) ? kernel_err_text::Connect_Result_Text(reason)
                                                                      : enumeration::image_or_number(reason)),
                   Line_Kind::E);
    auto result = std::make_unique<m::CANSCONNECTRESULT>();
    result->header = answer.header;
    result->info = answer.info;
    Enqueue_Received({CH_Server(), std::move(result)});
}

// --- a redundancy group

void turn_to_other_kernel() {
    FreeConnect(0, 0, false);
    RestoreConnect(0, 0);
}

void ask_for_hot_kernel() {
    cono::Put_Line("Connect with /RD and CAnsConnect.msg.RdState is non HS Free & RestoreConnect ...", Line_Kind::W);
    redundancy().FreeRDInfo();
    redundancy().Send_BCReqInfo();
}

// If the kernel has sent the address of the hot kernel, the process tries that one next. Otherwise, it tries the next kernel in
// the list.
void follow_address(TCONNECTIONSLOT& slot, std::uint32_t address) {
    if (address == 0) return;
    if (const std::int32_t index = redundancy().Find_Index_By_Address(address); index != 0) {
        rd::Trace("FreeConnect & RestoreConnect");
        slot.RestoreToKnlIdx = index;
    } else {
        rd::Trace("CLIENT - Norda Server " + commsocket::Address_Image(address) + " not found in list");
    }
}

// Whether the process stays with the kernel that has answered.
bool stay_in_group(TCONNECTIONSLOT& slot, const TCONNECTINFO& info, bool refused) {
    const bool hot = !refused && info.redundancy_state == mess32::TRDSTATE::RS_HS;
    if (arguments::Group_Multicast) {
        if (!hot) ask_for_hot_kernel();
    } else if (!hot) {
        follow_address(slot, refused ? 0 : info.server_address);
    } else if (info.outcome == 0) {
        slot.KernelName = redundancy().Find_Name_By_Address(info.server_address);
    }
    if (!hot) turn_to_other_kernel();
    return hot;
}

} // namespace

bool On_Connect_Answer(const m::CANSCONNECT& answer) {
    TCONNECTIONSLOT& slot = Connection_Slot(0);
    const TCONNECTINFO& info = answer.info;
    slot.AnswerPending = false;
    const bool refused = info.outcome == TCONNECTINFO::refused;
    const bool in_group = redundancy().Is_In_Group();
    if (!refused) {
        begin_work(slot, info);
    } else if (!in_group || info.reason != TANSCONNECTRESULT::ACRNEWPROCESSONSBSDISABLED) {
        report_refusal(answer);
        return false;
    }
    return !in_group || stay_in_group(slot, info, refused);
}

void take_startup_data(std::uint8_t encoding, std::string_view application_data, std::string_view properties) {
    if (!charencoding::Set_Default_Encoding(charencoding::ENCODING{encoding})) {
        cono::Put_Line("The kernel's text encoding is not known:" + number::image(encoding), Line_Kind::W);
    }
    if (!application_data.empty()) appdata::Read_Application_Data(application_data);
    // Check this before anything converts the properties: they may contain a password, and the report about an invalid text
    // shows its bytes.
    if (!krvu::sfutf8::Is_Valid(properties)) return cono::Put_Line("The kernel's properties are no valid text.", Line_Kind::E);
    propdata2::TPROPDATA set;
    propdata2::Load_Text(set, properties);
    for (const auto& [key, property] : set) {
        if (key.starts_with("CMDLINEARG.")) argset::Parse_Argument(property.value, false);
    }
}

} // namespace client
