#include "quillon/tables/table_test.h"

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "console/hub/hub.h"
#include "foundation/text/numbers/image.h"
#include "messages/m-db/answers.h"
#include "quillon/reports/report_texts.h"
#include "quillon/state/db_log.h"
#include "quillon/tables/column_check.h"
#include "quillon/tables/independent_test.h"
#include "quillon/tables/rows/record_read.h"

namespace utility {

namespace {

using m::db::CDB_ANSTESTMSG;
using mess32::TRESULTCODE;

constexpr TINDEPENDENTKIND test{"testtask", "Independent Test exception: "};

// --- one table

bool can_be_read(const TTABLECOLUMNS& columns, OwnConnection& own) {
    const nrstruct_sql::TWHERE all_rows;
    const auto read =
        EventRead({.table = columns, .where = all_rows, .rows = 1, .row_limit = 1, .driver_limit = 1}, own.con, own.caller());
    return read.success && read.rows.kind() == global::TUNIVALKIND::REC;
}

void log_table(const OwnConnection& own, const TTABLEDEFINITION& definition, const std::string& missing) {
    const std::string table = "Table " + std::string(definition.table.table_name) + " (" + std::string(definition.name()) + ")";
    Db_Log(own.con, table + Number_List_Text("keys", definition.key_columns) +
                        Number_List_Text("optional", definition.optional_columns) +
                        Number_List_Text("not null", definition.not_null_columns));
    if (!missing.empty()) Db_Log(own.con, table + " missing mandatory columns:" + missing);
}

TRESULTCODE Test_Table(TTABLEDETAIL& table, OwnConnection& own, std::string& report) {
    const auto columns = Test_Table_Columns(table, own.database, own.con, own.caller(), AskDatabase::always);
    if (!columns) return own.was_broken() ? TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR : TRESULTCODE::OTHER_ERROR;
    if (!columns->structure) return TRESULTCODE::OBJECT_NOT_FOUND;

    const TCOLUMNDIFFERENCES found =
        Compare_Table_Columns(*columns->table, columns->structure->columns, columns->descriptions, own.con.driver);
    const bool is_readable = can_be_read(*columns, own);
    log_table(own, *columns->table, found.missing);
    report = ";" + found.text + ";" + found.number + ";" + found.missing;
    return is_readable ? TRESULTCODE::OK : TRESULTCODE::PAGE_ERROR;
}

struct TableResult {
    TRESULTCODE result = TRESULTCODE::OK;
    std::string report; // empty unless its columns were compared

    bool has_passed() const { return result == TRESULTCODE::OK && report.find_first_not_of("; ") == std::string::npos; }
};

TableResult Run_Test(TTABLEDETAIL& table) {
    TableResult tested;
    tested.result = Independent_Test(test, table.definition.get()->database_id(),
                                     [&](OwnConnection& own) { return Test_Table(table, own, tested.report); });
    return tested;
}

// --- a database

std::vector<std::shared_ptr<TTABLEDETAIL>> tables_of(std::uint32_t database_id) {
    std::vector<std::shared_ptr<TTABLEDETAIL>> found;
    tables().Iterate([&](const CDBTABLEOBJ& element) {
        if (element.Det->definition.get()->database_id() == database_id) found.push_back(element.Det);
    });
    return found;
}

std::unique_ptr<CDB_ANSTESTMSG> test_all_tables(const m::db::CDB_TESTMSG& request) {
    messages::List<CDB_ANSTESTMSG::FailedTable> failed;
    for (const auto& table : tables_of(request.testObjectId)) {
        const TableResult tested = Run_Test(*table);
        if (tested.has_passed()) continue;
        failed.push_back({tested.report, table->definition.get()->object.item.object_name, tested.result});
        cono::Put_Line("Table test failed!!! HOBJ:" + number::image(table->id), cono::Line_Kind::E);
    }
    auto answer =
        Independent_Answer<CDB_ANSTESTMSG>(request.TransactId, failed.empty() ? TRESULTCODE::OK : TRESULTCODE::OTHER_ERROR);
    answer->TablesFailed = true;
    answer->tables = std::move(failed);
    return answer;
}

std::unique_ptr<CDB_ANSTESTMSG> test_object(const m::db::CDB_TESTMSG& request) {
    if (const auto table = Find_Table(request.testObjectId)) {
        const TableResult tested = Run_Test(*table);
        auto answer = Independent_Answer<CDB_ANSTESTMSG>(request.TransactId, tested.result);
        answer->TestReport = tested.report;
        return answer;
    }
    const TRESULTCODE opened = Independent_Test(test, request.testObjectId, [](OwnConnection&) { return TRESULTCODE::OK; });
    if (opened == TRESULTCODE::OK && request.bAllTables) return test_all_tables(request);
    return Independent_Answer<CDB_ANSTESTMSG>(request.TransactId, opened);
}

} // namespace

void Handle_Test_Request(const m::db::CDB_TESTMSG& request) {
    Answer_Independently(
        test, request.header.priority, [request] { return test_object(request); },
        [id = request.TransactId] { return Independent_Answer<CDB_ANSTESTMSG>(id, TRESULTCODE::OTHER_ERROR); });
}

} // namespace utility
