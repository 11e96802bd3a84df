// The descriptions of requests, each on one line.
#include "quillon/reports/descriptions.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <cstdlib>
#include <new>

#include "messages/m-o/browser.h"
#include "messages/m-o/values.h"
#include "messages/m/roots.h"
#include "tests/quillon/state/records.h"
#include "tests/support/written_lines.h"

using namespace utility;
using namespace m::db;

namespace {
thread_local bool lacks_large_blocks = false;
}

// Not inlined, because the compiler would then warn about memory from `new` that is released with `free`.
[[gnu::noinline]] void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    return lacks_large_blocks && size > 1'000'000 ? nullptr : std::malloc(size);
}
[[gnu::noinline]] void* operator new(std::size_t size) {
    if (void* const memory = operator new(size, std::nothrow)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

namespace {

template <class Message>
std::string described(void (*fill)(Message&), const TREQUESTINFO& info = {}) {
    Message message;
    fill(message);
    return Describe_Request(message, info);
}

TREQUESTINFO on_handle(THANDLEKIND kind) {
    static Plant plant;
    static const auto con = plant.con(-1);
    static const auto table = std::make_shared<TTABLEDETAIL>(900U, TTABLEDEFINITION{});
    return {.handle =
                std::make_shared<TTRANSDETAIL>(THANDLEFACTS{.id = 40, .kind = kind, .table = table, .comment = "report"}, con),
            .condition = "A > 1",
            .order_by = "A"};
}

} // namespace

TEST(Descriptions, NameTheFieldsOfEachClass) {
    const TREQUESTINFO handle = on_handle(THANDLEKIND::SQL_DATABASE);
    EXPECT_EQ(described<CDBTRANSACTIONCONTROL>([](auto& request) {
                  request.control = TDBTRANSCONTROL::DBTRANS_ROLLBACK;
                  request.TransactId = 12;
                  request.dbTransId = 3;
              }),
              "DB_TRANS_ROLLBACK TransactId 12, dbTransId 3, Comment {}");
    EXPECT_EQ(described<CSTARTDBTRANSACTION>([](auto& request) { request.TransactId = -1; }),
              "DB_TRANS_OPEN TransactId-1, Comment {}");
    EXPECT_EQ(described<CSQL_CLOSE>([](auto& request) { request.Handle = 5; }), "SQL_FREE Handle 5, Comment {}");
    EXPECT_EQ(described<CSQL_FETCH>([](auto& request) { request.MaxRows = 10; }, handle),
              "SQL_FETCH TransactId 0, dbTransId 40, Handle 0, MaxRows 10, Comment {}");
    EXPECT_EQ(described<CSQL_PREPARE>(
                  [](auto& request) {
                      request.Statement = "SELECT 1";
                      request.bBindIn = true;
                      request.colKinds = {global::TUNIVALKIND::INT};
                  },
                  handle),
              "SQL_PREPARE TransactId 0, dbTransId 40, Handle 0, Statement {SELECT 1}, bBindIn TRUE, FetchSize 1, colNr 1, "
              "Comment {}");
    EXPECT_EQ(
        described<CSQL_SELECTMSG>([](auto& request) {
            request.DbTableId = 77;
            request.connectString = "dsn=plant;pwd=secret";
        }),
        "SQL_SELECT TransactId 0, dbTransId 0, DbTableId 77 {?\?\?}, Statement {}, connectString {dsn=plant;pwd=***}, MaxRows "
        "0, Comment {}");
    EXPECT_EQ(
        described<CDB_CTRLMSG>([](auto& request) {
            request.ctrlData.bDbsOperation = true;
            request.ctrlData.operation = TDBOPERATION::DB_INSUPD;
        }),
        "DBS_INSUPD TransactId 0, dbTransId 0, Handle 0, DbTableId 0 {} , Condition {}, MaxRows 0, OraHint {}, Comment {}");
    EXPECT_EQ(described<CDB_BLOB_CTRLMSG>([](auto& request) { request.ctrlData.operation = TDBOPERATION::DB_UPDATE; }, handle),
              "DB_UPDATE_BLOB, dbTransId 40 blobColName , bBlobIsNULL FALSE, fileName {}, kContext 0");
    EXPECT_EQ(described<CPG_CTRLMSG>([](auto&) {}, handle),
              "PG_READ TransactId 0, dbTransId 40, Handle 0, DbTableId 0 {}, pageNr 0, rowInPage 0, OraHint {}, Comment {}");
    EXPECT_EQ(described<m::o::CDBPCTRL>([](auto& request) { request.Control = mess32::TLISTCOMMAND::REFRESHLST; }, handle),
              "Browser control, User 0, TableId 0 {}, ConnectId 0, Control REFRESHLST, PageNr 1, PageSize 0, Condition {}, "
              "OrderBy {}, OrigCondition {A > 1}, OrigOrderBy {A}");
    EXPECT_EQ(described<m::o::DBSNV>([](auto& request) { request.Row = 3; }),
              "Browser edit, ConnectId 0, Action UPDATE, Row 3, Col 0, TransactId 0, Value (invalid)");
    EXPECT_THROW(described<CPG_CTRLMSG>([](auto& request) { request.operation = static_cast<TDBOPERATION>(9); }),
                 errors::RANGE_ERROR);
}

TEST(Descriptions, NameTheHandleThatEnds) {
    const auto end = [](m::CTRANSSTATUS& status) { status.status.TID = 40; };
    const std::pair<THANDLEKIND, std::string> cases[] = {
        {THANDLEKIND::TRANSACTION, "DB_TRANS_CLOSE TransactId 40, dbTransId 40, Comment {report}"},
        {THANDLEKIND::TABLE, "DB_DISCONNECT TransactId 40, dbTransId 40, Comment {report}"},
        {THANDLEKIND::SQL_TABLE, "SQL_DISCONNECT TransactId 40, dbTransId 40, Comment {report}"},
        {THANDLEKIND::PAGE,
         "PG_DISCONNECT TransactId 40, dbTransId 40, TableId 900 {?\?\?}, where {A > 1}, orderBy {A}, Comment "
         "{report}"}};
    for (const auto& [kind, text] : cases) EXPECT_EQ(described<m::CTRANSSTATUS>(end, on_handle(kind)), text);
}

TEST(Descriptions, ALackOfMemoryCostsOnlyTheTextsOfTheHandle) {
    const WrittenLines lines;
    Plant plant;
    const auto con = plant.con(-1);
    TOPENHANDLE& browser = con->handles.open(handle_on(con, 40), 1);
    browser.browser = std::make_unique<TBROWSERSTATE>(TBROWSERSTATE{{.condition = std::string(2'000'000, 'x')}});
    auto message = std::make_unique<m::o::CDBPCTRL>();
    message->ConnectId = 40;
    const TMSGQUEUEEL request(std::move(message));
    EXPECT_EQ(SaveRequestInfo(request, *con).condition.size(), 2'000'000u);

    lacks_large_blocks = true;
    const TREQUESTINFO info = SaveRequestInfo(request, *con);
    lacks_large_blocks = false;
    EXPECT_EQ(info.handle, browser.Det);
    EXPECT_EQ(info.condition, "");
    const auto written = lines.take();
    ASSERT_EQ(written.size(), 1u);
    EXPECT_NE(written[0].find("Error in SaveRequestInfo, operation BROWSER_CONTROL exception "), std::string::npos)
        << written[0];
    con->handles.close_all();
}
