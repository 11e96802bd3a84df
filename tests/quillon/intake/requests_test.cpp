// To which connection each request goes, or why it is refused.
#include <semaphore>
#include <set>
#include <typeindex>

#include "process/arguments/arguments.h"
#include "quillon/blobs/executors.h"
#include "quillon/intake/dispatcher.h"
#include "quillon/pages/executors.h"
#include "quillon/reports/descriptions.h"
#include "quillon/reports/refresh.h"
#include "quillon/script/executors.h"
#include "quillon/tables/executors.h"
#include "tests/quillon/databases/process_log.h"
#include "tests/quillon/intake/intake_run.h"

using namespace utility;
using namespace m::db;

namespace {

using Requests = IntakeRun;

// Makes a request for this object and the handle 7.
template <class Message>
std::unique_ptr<m::CMESSAGE> on(std::uint32_t object_id) {
    auto made = std::make_unique<Message>(request<Message>());
    if constexpr (requires { made->ctrlData; }) {
        made->ctrlData.DbTableId = object_id;
        made->ctrlData.Handle = 7;
    }
    if constexpr (requires { made->DbTableId; }) made->DbTableId = object_id;
    if constexpr (requires { made->DatabaseId; }) made->DatabaseId = object_id;
    if constexpr (requires { made->Handle; }) made->Handle = 7;
    if constexpr (requires { made->ConnectId; }) made->ConnectId = 7;
    return made;
}

} // namespace

// What is missing here would otherwise only show when a client sends the request, or when a request takes long.
TEST_F(Requests, HaveAWayAnExecutorAndADescription) {
    Set_Script_Executors();
    Set_Table_Executors();
    Set_Page_Executors();
    Set_Blob_Executors();
    const std::set<std::type_index> with_handler{typeid(CREFRESHTAB), typeid(CDB_BLOB_CTRLMSG), typeid(m::CTRANSSTATUS),
                                                 typeid(m::CCHANGERDSTATUS)};
    Client_Mode = m::TCLIENTMODE::CM_PASSIVE; // all requests are refused
    for (const messages::ClassEntry* message_class : messages::all_classes()) {
        const TREQUESTCLASS* const known = Find_Request(*message_class->type);
        if (!known) continue;
        EXPECT_TRUE(known->execute) << message_class->name << " has no executor";
        if (known->is_counted) {
            EXPECT_NO_THROW(Describe_Request(*message_class->create(), {}));
        }
        if (with_handler.contains(*message_class->type)) continue;
        unicom::Channel_Message sent{.channel = {}, .message = message_class->create()};
        on_message_thread([&] { Dispatch_Db_Request(sent); });
        EXPECT_FALSE(sent.message) << "the dispatcher does not know " << message_class->name;
    }
    Client_Mode = m::TCLIENTMODE::CM_ACTIVE;
}

TEST_F(Requests, OnWhatNobodyHasAreRefused) {
    struct Case {
        std::unique_ptr<m::CMESSAGE> request;
        std::string unknown;
        std::string not_active; // empty: the same answer as `unknown`
    };
    const std::string plain = "M.CTRANSSTATUS TR_ERROR ";
    std::vector<Case> cases;
    const auto add = [&](std::unique_ptr<m::CMESSAGE> request, std::string unknown, std::string not_active = {}) {
        cases.push_back({std::move(request), std::move(unknown), std::move(not_active)});
    };
    add(on<CSQL_PREPARE>(nobody), plain + "OBJECT_NOT_FOUND");
    add(on<CSQL_BINDIN>(nobody), plain + "OBJECT_NOT_FOUND");
    add(on<CSQL_FETCH>(nobody), "M.DB.CDB_ANSREADMSG TR_ERROR OK");
    add(on<CSQL_EXECDIRECT>(nobody), plain + "OK");
    add(on<CSQL_EXECPROC>(nobody), plain + "OK");
    add(on<CDBTRANSACTIONCONTROL>(nobody), plain + "OBJECT_NOT_FOUND");
    add(on<CPG_CTRLMSG>(nobody), plain + "QLN_SEQUENCE_ERROR", plain + "OK");
    add(on<m::o::DBSNV>(nobody), "M.CTRANSSTATUS TR_IGNORED OK");
    add(on<CDB_CTRLMSG>(nobody), plain + "QLN_SEQUENCE_ERROR");
    add(on<CDB_CTRLMSG>(table), plain + "OK", plain + "QLN_SEQUENCE_ERROR"); // the handle does not exist
    add(on<CDB_BLOB_CTRLMSG>(nobody), plain + "QLN_SEQUENCE_ERROR");
    add(on<CDB_CONNECTMSG>(nobody), "M.DB.CDB_ANSCONNECTMSG TR_ERROR DATABASE_OPEN_ERROR");
    add(on<CPG_CONNECTMSG>(nobody), "M.DB.CPG_ANSCONNECTMSG TR_ERROR OBJECT_NOT_FOUND");
    add(on<CSQL_CONNECTMSG>(nobody), "M.DB.CSQL_ANSCONNECTMSG TR_ERROR OBJECT_NOT_FOUND");
    add(on<CSQL_SELECTMSG>(nobody), plain + "OBJECT_NOT_FOUND");
    add(on<CSTARTDBTRANSACTION>(nobody), "M.DB.CSTARTDBTRANSACTIONANS TR_ERROR OK");
    for (const Case& each : cases) EXPECT_EQ(answer_to(*each.request), each.unknown) << each.request->Image();
    Client_Mode = m::TCLIENTMODE::CM_PASSIVE;
    for (const Case& each : cases) {
        EXPECT_EQ(answer_to(*each.request), each.not_active.empty() ? each.unknown : each.not_active) << each.request->Image();
    }
    Client_Mode = m::TCLIENTMODE::CM_ACTIVE;
    kernel.send(*on<CSQL_CLOSE>(nobody));
    expect_no_more_answers();
}

TEST_F(Requests, OfBrowsersAreAnsweredToTheirUser) {
    const auto error = [&](const m::CMESSAGE& request) {
        kernel.send(request);
        const auto answer = kernel.wait_for<m::o::CERRCODERESP>();
        return enumeration::image_or_number(answer->Error) + " " + std::to_string(answer->ObjID) + " " +
               std::string(answer->object_name);
    };
    const auto open = [](std::uint32_t id) { return request<m::o::CGETDBP>([=](auto& browser) { browser.TableId = id; }); };
    EXPECT_EQ(error(open(nobody)), "OBJECT_NOT_FOUND 999 ");
    define_table(601, nobody, 2);
    EXPECT_EQ(error(open(601)), "FATAL_ERROR 601 TABLE601");
    define_table(602, plant, TTABLEDEFINITION::no_access);
    EXPECT_EQ(error(open(602)), "INVALID_ACCESS 602 TABLE602");

    auto control = request<m::o::CDBPCTRL>([](auto& next) { next.TableId = table, next.ConnectId = 7; });
    control.Control = mess32::TLISTCOMMAND::NEXTLST;
    EXPECT_EQ(error(control), "COMMAND_NOT_ACCEPT 0 ");
    EXPECT_EQ(kernel.wait_for<m::o::DBNV>()->id, table);
    control.Control = mess32::TLISTCOMMAND::CLOSELST;
    kernel.send(control);
    settle(kernel);
    EXPECT_EQ(kernel.next<m::o::CERRCODERESP>(), nullptr);
}

TEST_F(Requests, AreRefusedWhereAccessOrTheDatabaseIsOff) {
    ProcessLog log;
    define_table(602, plant, TTABLEDEFINITION::no_access);
    EXPECT_EQ(answer_to(*on<CDB_CONNECTMSG>(602)), "M.DB.CDB_ANSCONNECTMSG TR_ERROR INVALID_ACCESS");
    EXPECT_EQ(answer_to(*on<CPG_CONNECTMSG>(602)), "M.DB.CPG_ANSCONNECTMSG TR_ERROR INVALID_ACCESS");
    EXPECT_EQ(answer_to(*on<CSQL_CONNECTMSG>(602)), "M.DB.CSQL_ANSCONNECTMSG TR_ERROR INVALID_ACCESS");
    EXPECT_EQ(answer_to(*on<CSQL_SELECTMSG>(602)), "M.CTRANSSTATUS TR_ERROR INVALID_ACCESS");
    settle(kernel);
    const std::string report = content_of(log.path("process_ERR"));
    for (const std::string operation : {"DB_CONNECT", "PG_CONNECT", "SQL_CONNECT", "SQL_SELECT"}) {
        const std::string line =
            "Db PLANT500 " + operation + " - insufficient permission (need at least READ) to access object TABLE602";
        EXPECT_NE(report.find(line), report.npos) << line << " in " << report;
    }

    define_database(plant, "off");
    for (const auto& each : {on<CDB_CONNECTMSG>(table), on<CPG_CONNECTMSG>(table), on<CSQL_CONNECTMSG>(table),
                             on<CSQL_SELECTMSG>(plant), on<CSTARTDBTRANSACTION>(plant)}) {
        EXPECT_TRUE(answer_to(*each).ends_with(" TR_ERROR QLN_OFF")) << each->Image();
    }
    const auto direct = request<CDB_CTRLMSG>([](auto& control) {
        control.ctrlData.DbTableId = table;
        control.ctrlData.bDbsOperation = true;
    });
    EXPECT_EQ(answer_to(direct), "M.CTRANSSTATUS TR_ERROR QLN_OFF");
}

TEST_F(Requests, OnAHandleGoToItsConnection) {
    EXPECT_EQ(answer_to(*on<CSQL_CONNECTMSG>(plant)), "con 1: SQL_CONNECT");
    EXPECT_EQ(answer_to(*on<CSQL_PREPARE>(0)), "con 1: SQL_PREPARE handle 7");
    EXPECT_EQ(answer_to(*on<CSQL_FETCH>(0)), "con 1: SQL_FETCH handle 7");
    EXPECT_EQ(answer_to(*on<CSQL_EXECDIRECT>(0)), "con 1: SQL_EXEC_DIRECT handle 7");
    EXPECT_EQ(answer_to(*on<CSQL_EXECPROC>(0)), "con 1: SQL_EXEC_PROC handle 7");
    EXPECT_EQ(answer_to(*on<CSQL_BINDIN>(0)), "M.CTRANSSTATUS TR_ERROR OBJECT_NOT_FOUND"); // there are no parameters to bind
    Trans_Find2(7)->bBindIn = true;
    EXPECT_EQ(answer_to(*on<CSQL_BINDIN>(0)), "con 1: SQL_BINDIN handle 7");
    const auto control = request<CDBTRANSACTIONCONTROL>([](auto& commit) { commit.dbTransId = 7; });
    EXPECT_EQ(answer_to(control), "con 1: DB_TRANS_CONTROL handle 7");

    // The kernel closes the handle once. There is no answer.
    m::CTRANSSTATUS end;
    end.status.TID = 7;
    kernel.send(end);
    while (Trans_Find2(7)) std::this_thread::yield();

    EXPECT_EQ(answer_to(*on<CDB_CONNECTMSG>(table)), "con 1: DB_CONNECT table 600");
    EXPECT_EQ(answer_to(*on<CDB_CTRLMSG>(table)), "con 1: DB_CONTROL handle 7 table 600");
    EXPECT_EQ(answer_to(*on<CDB_BLOB_CTRLMSG>(table)), "con 1: DB_CONTROL_BLOB handle 7 table 600");
    EXPECT_EQ(answer_to(*on<CPG_CTRLMSG>(table)), "con 1: PG_CONTROL handle 7 table 600");
    EXPECT_EQ(answer_to(*on<m::o::DBSNV>(0)), "con 1: BROWSER_EDIT handle 7 table 600");
}

TEST_F(Requests, ThatCloseABrowserAreServedOnAStandbyProcess) {
    EXPECT_EQ(answer_to(request<m::o::CGETDBP>([](auto& open) { open.TableId = table; })), "con 1: BROWSER_OPEN table 600");
    Redundancy_State = mess32::TRDSTATE::RS_SBS;
    const auto browser = Trans_Find2(7);
    browser->table->browser = 7;
    auto close = request<m::o::CDBPCTRL>([](auto& last) { last.ConnectId = 7; });
    close.Control = mess32::TLISTCOMMAND::CLOSELST;
    kernel.send(close);
    EXPECT_EQ(kernel.wait_for<m::CTRANSSTATUS>()->status.text, "con 1: BROWSER_CONTROL handle 7 table 600");
    EXPECT_TRUE(browser->Doomed);
    EXPECT_EQ(browser->table->browser, 0) << "another one may edit, although the worker has not closed this one";
}

TEST_F(Requests, ThatCannotBeReadCostOnlyThemselves) {
    auto select = request<CSQL_SELECTMSG>([](auto& independent) { independent.connectString = std::string(300, 'x'); });
    EXPECT_EQ(answer_to(select), "M.CTRANSSTATUS TR_ERROR OTHER_ERROR");
    select.connectString = "DSN=scripted;CLOSE=0";
    EXPECT_TRUE(answer_to(select).starts_with("DSN=scripted: SQL_SELECT"));
    end_workers(*Independent_Db());
}

TEST_F(Requests, ToRefreshATableAreAnsweredWhenItsBrowsersAreDone) {
    const auto refresh = [&](std::int32_t id) {
        CREFRESHTAB message;
        message.DbTableId = table;
        message.TransactId = id;
        message.header.priority = 12;
        kernel.send(message);
    };
    refresh(0);
    refresh(8); // no browser shows the table
    const auto answer = kernel.wait_for<m::CTRANSSTATUS>();
    EXPECT_EQ(answer->status.TID, 8);
    EXPECT_EQ(answer->status.status, mess32::TTRANSSTATUS::TR_SUCCESS);
    EXPECT_EQ(answer->header.priority, 12U);

    answer_to(request<m::o::CGETDBP>([](auto& open) { open.TableId = table; }));
    static std::atomic<int> refreshed;
    refreshed = 0;
    Set_Executor<CREFRESHTAB, [](Worker&, const CREFRESHTAB&, TMSGQUEUEEL&) { ++refreshed; }>();
    refresh(9);
    EXPECT_EQ(result_of(9), TRESULTCODE::OK);
    EXPECT_EQ(refreshed, 1);

    Redundancy_State = mess32::TRDSTATE::RS_SBS;
    refresh(0);
    EXPECT_EQ(result_of(0), TRESULTCODE::OK);
    EXPECT_EQ(refreshed, 1);
}

// The message-processing thread can be busy when a request comes, for example with the definitions of another kernel.
TEST_F(Requests, HaveArrivedWhenTheyWereReceived) {
    static std::int64_t arrival = 0;
    Set_Executor<CSQL_SELECTMSG, [](Worker&, const CSQL_SELECTMSG&, TMSGQUEUEEL& request) { arrival = request.arrival; }>();
    std::int64_t received = 0;
    settle(kernel); // until the queue is empty
    on_message_thread([&] {
        kernel.send(*on<CSQL_SELECTMSG>(plant));
        while (client::Queue_Count() == 0) std::this_thread::yield();
        received = rt_util::Now();
    });
    EXPECT_EQ(result_of(7), TRESULTCODE::OTHER_ERROR); // the executor has sent no answer
    EXPECT_LE(arrival, received);
}

TEST_F(Requests, ToEndAnUnknownTransactionAreLogged) {
    ProcessLog log;
    m::CTRANSSTATUS end;
    end.status.TID = 77;
    kernel.send(end);
    settle(kernel);
    EXPECT_EQ(log.lines().back(), "Panic1: transaction 77 not found, cannot close!");
}

// A client may end while its transaction is still being opened. Otherwise, nobody would close that transaction.
TEST_F(Requests, ThatStillOpenATransactionEndWithTheirClient) {
    m::CTRANSSTATUS end;
    end.status.TID = 7;
    arguments::Free_Connection_Attempts = 1'000'000;
    define_database(501, "MAX=1"); // its only connection is reserved for work outside transactions
    kernel.send(*on<CSTARTDBTRANSACTION>(501));
    kernel.send(end);
    EXPECT_EQ(result_of(7), TRESULTCODE::QLN_MAX_CONNECTIONS);
    arguments::Free_Connection_Attempts = 0;

    static std::binary_semaphore has_ended(0);
    Set_Executor<CSTARTDBTRANSACTION, [](Worker& worker, const CSTARTDBTRANSACTION&, TMSGQUEUEEL&) {
        has_ended.acquire();
        EXPECT_TRUE(worker.is_ready_for_transaction());
        EXPECT_TRUE(worker.open_handle({.id = 7, .kind = THANDLEKIND::TRANSACTION, .dbTransId = 7}));
    }>();
    kernel.send(*on<CSTARTDBTRANSACTION>(plant));
    kernel.send(end);
    settle(kernel);
    has_ended.release();
    EXPECT_EQ(result_of(7), TRESULTCODE::OTHER_ERROR); // the executor has sent no answer
    while (Trans_Find2(7)) std::this_thread::yield();
    expect_no_more_answers();
}
