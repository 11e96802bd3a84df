#include "quillon/reports/system_alarms.h"

#include <memory>
#include <string>

#include "client/connection/connection_slot.h"
#include "client/connection/send.h"
#include "console/hub/hub.h"
#include "messages/m-log/log.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/scripts/script_fetch.h"
#include "quillon/state/answers.h"

namespace systemalarms {

namespace {

using krvu::sbutf8::Truncation;

template <class Alarm>
void send(std::string_view text) {
    Alarm alarm;
    alarm.alarm_text = krvu::sbutf8::BOUNDED_200(text, Truncation::Right);
    client::Send_Message(alarm);
}

} // namespace

void Initialize() {
    nrstruct_sql::send_error_alarm = [](std::string_view text) { Send_Alarm(text, true); };
    nrstruct_sql::kernel_connection = {
        .send = [](m::CMESSAGE& message, std::uint8_t priority) { client::Send_Message(message, {.priority = priority}); },
        .connection_id = [] { return client::Connection_Id(0); },
        .send_debug_text = &utility::Send_Debug_Text};
}

void Send_Alarm(std::string_view text, bool is_error) {
    if (is_error) {
        send<m::log::CSYSTEMERROR>(text);
    } else {
        send<m::log::CSYSTEMWARNING>(text);
    }
    cono::Put_Line(text, cono::Line_Kind::E);
}

void Write_Log(std::string_view text, std::string_view source, bool flag) {
    m::log::CLOGWRITEMSG entry;
    entry.sender_id = client::Connection_Id(0);
    entry.text = krvu::sbutf8::BOUNDED_200(text, Truncation::Right);
    entry.source = krvu::sbutf8::BOUNDED_80(source, Truncation::Right);
    entry.kind = flag ? 1 : 0;
    client::Send_Message(entry);
    cono::Put_Line(std::string(text) + " " + std::string(source), cono::Line_Kind::I);
}

} // namespace systemalarms
