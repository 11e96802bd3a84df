#include "tests/kernel/database_requests.h"

#include <atomic>
#include <stdexcept>

#include "messages/m-d/database.h"
#include "messages/m-d/structures.h"
#include "messages/m-o/notices.h"

namespace stand_in {

namespace {

// Throws when the text is too long for the field, which is a mistake in the test.
template <std::int32_t N>
void set(krvu::sbutf8::Bounded<N>& field, const std::string& text) {
    field = krvu::sbutf8::Bounded<N>(std::string_view(text));
}

void describe(m::COBJDESCRIPT& message, std::uint32_t id, const std::string& name, std::uint32_t parent = 0) {
    message.object.item.object_id = id;
    message.object.item.database_id = parent;
    set(message.object.item.object_name, name);
}

} // namespace

void define(Kernel& kernel, const Database& database) {
    m::d::CDB_CONNECTDEFMSG message;
    describe(message, database.id, database.name);
    set(message.connection.data_source, database.data_source);
    set(message.connection.parameters, database.parameters);
    set(message.connection.user_name, database.user);
    set(message.connection.password, database.password);
    message.connection.times_in_utc = database.utc_offset.has_value();
    message.connection.utc_offset = database.utc_offset.value_or(1);
    kernel.send(message);
}

void define(Kernel& kernel, const Structure& structure) {
    m::d::CSTRUCTMSG message;
    describe(message, structure.id, structure.name);
    for (const Column& column : structure.columns) {
        sqlrec32::TSTRUCTITEMDATA item;
        item.kind = column.kind;
        set(item.column_name, column.name);
        message.columns.push_back(item);
    }
    kernel.send(message);
}

void define(Kernel& kernel, const Table& table) {
    m::d::CDB_TABLEMSG message;
    describe(message, table.id, table.name, table.database);
    message.table.structure_id = table.structure;
    message.table.access_right = table.access;
    message.table.DB_DeepCol = table.time_column;
    message.table.time_depth = table.time_depth;
    set(message.table.table_name, table.table_name);
    set(message.table.key_columns, table.key_columns);
    set(message.table.not_null_columns, table.not_null_columns);
    kernel.send(message);
}

void end_definitions(Kernel& kernel) { kernel.send(m::o::CITISALLMSG{}); }

std::int32_t next_request() {
    static std::atomic<std::int32_t> last = 0;
    return ++last;
}

Answer wait_for_answer(Kernel& kernel, std::int32_t number) {
    Answer answer;
    const auto next = [&] {
        return kernel.wait_for<m::CTRANSSTATUS>([=](const m::CTRANSSTATUS& message) { return message.status.TID == number; });
    };
    for (std::int32_t block = 0;; ++block) {
        answer.message = next();
        const auto* const rows = dynamic_cast<const m::db::CDB_ANSREADMSG*>(answer.message.get());
        if (!rows) return answer;
        if (global::TUNIVAL value = rows->Rows.Get_Value(); value.kind() == global::TUNIVALKIND::REC) {
            answer.blocks.push_back(std::move(value));
        }
        if (rows->counter == m::db::CDB_ANSREADMSG::last_block) return answer;
        if (rows->counter != block) throw std::runtime_error("block " + std::to_string(block) + " is missing");
    }
}

void close(Kernel& kernel, std::int32_t number) {
    m::CTRANSSTATUS end;
    end.status.TID = number;
    kernel.send(end);
}

} // namespace stand_in
