#include "quillon/tables/rows/logical_connect.h"

#include <utility>

#include "messages/m-db/answers.h"
#include "quillon/tables/column_check.h"
#include "quillon/tables/executors.h"

namespace utility {

using mess32::TRESULTCODE;

TOPENEDTABLE Open_Table_Connect(Worker& worker, const std::shared_ptr<TTABLEDETAIL>& table, const TTABLECONNECT& connect) {
    constexpr TRESULTCODE failed = TRESULTCODE::DATABASE_OPEN_ERROR;
    worker.con.comment = connect.description;
    worker.at(U_DATABASECONNECT(1));
    if (worker.make_ready() != Readiness::ready) return {.result = failed};
    worker.at(U_DATABASECONNECT(4));
    auto columns = Test_Table_Columns(*table, *worker.con.database, worker.con, worker.caller());
    if (!columns) return {.result = Has_Moved(*table, *worker.con.database) ? TRESULTCODE::STRUCT_CHANGE : failed};

    worker.at(U_DATABASECONNECT(5));
    const TTABLEDEFINITION& definition = *columns->table;
    TOPENHANDLE* const handle = worker.open_handle(
        {.id = connect.id,
         .kind = THANDLEKIND::TABLE,
         .dbTransId = worker.con.connect_id,
         .table = table,
         .name = std::string(definition.name()),
         .comment = connect.description,
         .owner = connect.owner,
         .may_write = definition.access_right() == TTABLEDEFINITION::read_and_write && connect.accessMode > 1});
    worker.at(U_DATABASECONNECT(6));
    if (!handle) return {.result = TRESULTCODE::OBJECT_ALLREADY_EXIST};
    handle->columns = std::move(columns);
    worker.set_context(connect.kind, *handle->Det);
    return {.handle = handle};
}

void Exec_Db_Connect(Worker& worker, const m::db::CDB_CONNECTMSG& request, TMSGQUEUEEL& element) {
    const TOPENEDTABLE opened = Open_Table_Connect(
        worker, element.table,
        {.id = request.TransactId, .owner = request.idOwner, .accessMode = request.accessMode, .description = request.Comment});
    if (!opened.handle) return worker.refuse_with_sql_error(opened.result);
    auto answer = Status_Answer<m::db::CDB_ANSCONNECTMSG>(request.TransactId, {.result = TRESULTCODE::OK},
                                                          mess32::TTRANSSTATUS::TR_SUCCESS);
    answer->TransactId = request.TransactId;
    answer->ConnectId = opened.handle->columns->table->table.structure_id;
    worker.answer(std::move(answer));
}

} // namespace utility
