#include "quillon/diagnostics/performance_variable.h"

#include <exception>
#include <memory>
#include <mutex>
#include <optional>
#include <string_view>
#include <typeinfo>
#include <utility>
#include <vector>

#include "client/connection/connection_slot.h"
#include "client/connection/send.h"
#include "client/dispatch/handlers.h"
#include "client/transactions/answer_delivery.h"
#include "client/transactions/data_store_requests.h"
#include "client/transactions/waiting_object.h"
#include "console/hub/hub.h"
#include "messages/core/class_registry.h"
#include "messages/m-o/notices.h"
#include "messages/m-o/values.h"
#include "platform/lock_order.h"
#include "values/global/record.h"

namespace sv_system_qlndbperf {

namespace {

using cono::Line_Kind;
using global::TSTATUSBIT;
using global::TUNIVAL;
using global::TUNIVALKIND;

constexpr std::string_view object_name = "SV._System_QLNDbPerf";

void put(std::string_view before, const std::string& behind, Line_Kind kind) {
    cono::Put_Line(std::string(before) + " '" + std::string(object_name) + "' " + behind, kind);
}

std::string row_name(std::string_view text) {
    return std::string(krvu::sbutf8::BOUNDED_64(text, krvu::sbutf8::Truncation::Right));
}

struct Variable {
    bool is_open = false;
    std::int32_t connection = 0; // to the kernel; the next kernel may have another object with this id
    std::uint32_t id = 0;        // it is kept when the variable is closed, so the copy still follows the kernel's value
    std::uint32_t client_index = 0;
    std::string own_row = {};
    TUNIVAL value = {};
};

struct State {
    platform::OrderedMutex lock{platform::LockPlace::performance_variable};
    Variable variable;
};

State& state() {
    static State& only = *new State;
    return only;
}

// --- from the kernel

class COPENOBJECTRQ final : public dstrans::CDS_TRANS {
public:
    void Handle_Message(const m::CMESSAGE& message) override {
        datastore::client::Remove_Trans(message.header.dsTransId);
        if (const auto* const opened = dynamic_cast<const m::o::COBJOPENRESP*>(&message)) {
            take(opened->object);
            put("Object", "was opened", Line_Kind::I);
        } else if (const auto* const refusal = dynamic_cast<const m::o::CERRCODERESP*>(&message)) {
            put("Open object", "failed with error : " + enumeration::image_or_number(refusal->Error), Line_Kind::W);
        } else {
            cono::Put_Line("Received unknown message for COpenObjectRq. Tag = " + std::string(messages::External_Name(message)),
                           Line_Kind::W);
        }
    }

private:
    static void take(const mess32::TOBJBASEINFO& object) {
        Variable opened{.is_open = true,
                        .connection = client::Request_Connection,
                        .id = object.object_id,
                        .client_index = client::Client_Index(0),
                        .own_row = row_name(client::Client_Process_Name(0)),
                        .value = object.value};
        const std::scoped_lock guard(state().lock);
        state().variable = std::move(opened);
    }
};

void change(TUNIVAL& value, const TUNIVAL& new_value, std::int32_t row, std::int32_t column) {
    if (row != 0 && column != 0) {
        global::Rec_Set_Element(value, new_value, row, column);
    } else if (row != 0) {
        global::Arr_Set_Element(value, new_value, row);
    } else if (column == 0) {
        value = new_value;
    }
}

void On_New_Value(const m::o::NV& message) try {
    const auto* const part = dynamic_cast<const m::o::RINV*>(&message);
    const std::scoped_lock guard(state().lock);
    Variable& variable = state().variable;
    if (variable.id == 0 || message.id != variable.id) return;
    change(variable.value, message.value, part ? part->first_index : 0, part ? part->second_index : 0);
} catch (const std::exception&) {
    put("Processing", "new value: Exception occured", Line_Kind::E);
}

// --- to the kernel

// The cells that differ from the present records.
class Changes {
public:
    explicit Changes(const Variable& variable) : variable_(variable), now_(nrcalendar::Clock()) {}

    std::vector<m::o::RISNV> of(std::span<const CPERF_CONNECTION> records) && {
        for (std::int32_t row = 1; row <= global::Rec_Rows(variable_.value); ++row) {
            const TUNIVAL first = global::Rec_Get_Element(variable_.value, row, 1);
            if (first.kind() != TUNIVALKIND::TXT || !first.status.has(TSTATUSBIT::VALID)) continue;
            const std::string name = row_name(first.text());
            if (name == variable_.own_row) {
                write_row(row, records.back());
                continue;
            }
            for (const CPERF_CONNECTION& record : records.first(records.size() - 1)) {
                if (record.name == name) write_row(row, record);
            }
        }
        return std::move(cells_);
    }

private:
    void write_row(std::int32_t row, const CPERF_CONNECTION& record) {
        std::int32_t column = 1;
        for (const TLOAD& load : record.kinds) {
            for (const std::int32_t number : {load.connections, load.queued, load.peak}) write_cell(row, ++column, number);
        }
    }

    void write_cell(std::int32_t row, std::int32_t column, std::int32_t number) {
        if (column > global::Rec_Columns(variable_.value)) return;
        TUNIVAL cell = global::Rec_Get_Element(variable_.value, row, column);
        if (cell.kind() != TUNIVALKIND::INT) return;
        if (!cell.status.has(TSTATUSBIT::VALID)) {
            cell = TUNIVAL(TUNIVALKIND::INT);
            cell.status = TSTATUSBIT::VALID;
        } else if (cell.integer() == number) {
            return;
        }
        cell.integer() = number;
        cell.time = now_;

        m::o::RISNV& message = cells_.emplace_back();
        message.id = variable_.id;
        message.idClient = variable_.client_index;
        message.value = std::move(cell);
        message.Row = row;
        message.Col = column;
    }

    const Variable& variable_;
    const nrcalendar::TTIME now_;
    std::vector<m::o::RISNV> cells_;
};

std::optional<Variable> open_table() {
    const std::scoped_lock guard(state().lock);
    const Variable& variable = state().variable;
    if (!variable.is_open || variable.id == 0 || variable.value.kind() != TUNIVALKIND::REC) return std::nullopt;
    return variable;
}

} // namespace

void Open() {
    using client::Register_Handler;
    Register_Handler(typeid(m::o::CERRCODERESP), dstranshandler::CommonDSTransHandlerDirect);
    Register_Handler(typeid(m::o::COBJOPENRESP), dstranshandler::CommonDSTransHandlerDirect);
    Register_Handler<m::o::NV, On_New_Value>();
    Register_Handler<m::o::RINV, On_New_Value>();

    put("Open object", ".... ", Line_Kind::I);
    m::o::COBJOPENSTD request;
    request.object_name = krvu::sbutf8::BOUNDED_64(object_name);
    request.header.dsTransId = datastore::client::Add_Trans(std::make_shared<COPENOBJECTRQ>());
    client::Send_Message(request);
}

void Close() {
    const std::scoped_lock guard(state().lock);
    state().variable.is_open = false;
}

void Write(std::span<const CPERF_CONNECTION> records) {
    const std::optional<Variable> variable = open_table();
    if (!variable || records.empty()) return;
    const client::AnswersBy connection(variable->connection);
    for (m::o::RISNV& cell : Changes(*variable).of(records)) client::Send_Message(cell, {.is_answer = true});
}

} // namespace sv_system_qlndbperf
