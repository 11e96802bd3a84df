// The kernel's messages from the answer to the connect request to the end of the definitions, and a change of the process's
// role in its redundancy group.
#include "quillon/databases/start_up.h"

#include "messages/m-d/structures.h"
#include "messages/m-o/values.h"
#include "process/arguments/arguments.h"
#include "quillon/databases/database_definitions.h"
#include "quillon/databases/new_connection.h"
#include "quillon/databases/queue_length.h"
#include "quillon/databases/redundancy_change.h"
#include "quillon/reports/connection_count.h"
#include "quillon/state/process_state.h"
#include "quillon/tables/object_notices.h"
#include "tests/quillon/databases/databases_run.h"
#include "tests/quillon/databases/process_log.h"
#include "tests/quillon/state/records.h"

using namespace utility;
using Lines = std::vector<std::string>;

namespace {

class StartUp : public DatabasesRun {
protected:
    StartUp() { arguments::Application_Name = "app"; }
    ~StartUp() override {
        Definitions_Complete = false;
        Performance_Log_On = false;
        Redundancy_State = mess32::TRDSTATE::RS_HS;
        arguments::Queue_Log_Threshold = 0;
        arguments::Shared_Database = false;
        arguments::Workstation_Name = "SELF";
        databases().Clear();
    }

    static std::shared_ptr<TDBDETAIL> define(std::uint32_t id, std::string_view parameters) {
        m::d::CDB_CONNECTDEFMSG message;
        message.object.item.object_id = id;
        message.object.item.object_name = krvu::sbutf8::BOUNDED_64("PLANT" + std::to_string(id));
        message.connection.data_source = "scripted";
        message.connection.parameters = krvu::sbutf8::BOUNDED_80(parameters);
        On_Db_Connect_Def(message);
        return Lookup_Locked(id);
    }

    ProcessLog log;
};

std::vector<TCONNECTSTATE> states(const TDBDETAIL& database) {
    std::vector<TCONNECTSTATE> result;
    database.connects.Iterate([&](const CLOGCONNECT& element) { result.push_back(element.Det->state); });
    return result;
}

} // namespace

TEST_F(StartUp, TheConnectAnswerAsksForTheDefinitions) {
    m::CANSCONNECT answer;
    answer.info.redundancy_state = mess32::TRDSTATE::RS_TS;
    answer.header.priority = 7;
    arguments::Database_Watchdog_Timeout = 20;
    for (const std::string name : {"SELF", "PC7"}) {
        arguments::Workstation_Name = name;
        Handle_Ans_Connect(answer);
        EXPECT_EQ(kernel.wait_for<m::d::CGETSTRUCTSDEFDATA>()->header.priority, 7U);
        kernel.wait_for<m::o::CSENDCHILDRENMSG>();
        const std::string text = content_of(log.path(name == "SELF" ? "Quillon" : "Quillon_PC7"));
        EXPECT_NE(text.find(" Quillon ODBC starting (Norda QLN V12.00.060 REL.A190308060-05)\r\n"), text.npos) << text;
    }
    EXPECT_EQ(Redundancy_State, mess32::TRDSTATE::RS_TS);
    EXPECT_EQ(Watchdog_Period.exchange(60), 20);
    arguments::Database_Watchdog_Timeout = 0;
}

TEST_F(StartUp, ConnectionsAreOpenedAheadOnceAllIsDefined) {
    std::atomic<int> published = 0;
    const auto receive_counts = [&] {
        settle(kernel);
        while (kernel.next<m::o::NV>()) ++published;
    };
    const auto first = define(501, "PRE=2;NTC=1;LS=1"), off = define(502, "PRE=1;off");
    EXPECT_TRUE(first->connects.Is_Empty());
    receive_counts();
    EXPECT_EQ(published.exchange(0), 0);
    EXPECT_EQ(log.lines("PLANT501"), Lines{"Starting logging"});

    arguments::Queue_Log_Threshold = 5;
    on_message_thread([] { On_It_Is_All({}); });
    EXPECT_EQ(states(*first), (std::vector{TCONNECTSTATE::AVAIL, TCONNECTSTATE::AVAIL})); // waits for them
    EXPECT_TRUE(off->connects.Is_Empty());
    EXPECT_EQ(log.lines(), Lines{"Performance logging is ON"});
    receive_counts();
    EXPECT_EQ(published.exchange(0), 2);
    on_message_thread([] { On_It_Is_All({}); });
    receive_counts();
    EXPECT_EQ(published.exchange(0), 0);

    // From now on, each definition of a database that is new or was switched off opens the connections at once.
    EXPECT_EQ(define(502, "PRE=1"), off);
    EXPECT_EQ(off->connects.Count(), 1U);
    EXPECT_EQ(define(503, "PRE=1")->connects.Count(), 1U);
    EXPECT_EQ(define(501, "PRE=3"), first);
    EXPECT_EQ(first->connects.Count(), 2U);
    EXPECT_FALSE(first->log.Enabled());
    receive_counts();
    EXPECT_EQ(published, 3);

    // A database that was deleted gets its connections at once, too.
    define(504, "");
    m::o::COBJECTDELETE deletion;
    deletion.object_id = 504;
    Handle_Object_Delete(deletion);
    EXPECT_EQ(define(504, "PRE=1")->connects.Count(), 1U);
    for (const std::uint32_t id : {501U, 502U, 503U, 504U}) {
        const auto database = Lookup_Locked(id);
        database->connects.Iterate([](const CLOGCONNECT& element) {
            while (element.Det->last_alive == 0) std::this_thread::yield();
        });
        end_workers(*database);
    }
}

TEST_F(StartUp, LeavingTheHotPlaceAbortsWhatIsOpen) {
    static std::atomic<int> closed;
    closed = 0;
    Set_Executor<m::CCHANGERDSTATUS, [](Worker&, const m::CCHANGERDSTATUS&, TMSGQUEUEEL&) { ++closed; }>();
    const auto database = define(501, "CLOSE=9");
    auto con = CreateNewTDB_Task({.database = database, .connect_id = 40}, FirstConnect::by_first_request).con;
    auto start = std::make_unique<m::db::CSTARTDBTRANSACTION>();
    start->TransactId = 40;
    auto request = std::make_unique<TMSGQUEUEEL>(std::move(start));
    ASSERT_TRUE(Queue_Request(*con, request));
    ASSERT_EQ(result_of(40), TRESULTCODE::OK);

    ChangeRDStatus();
    EXPECT_NE(Trans_Find2(40), nullptr);
    Redundancy_State = mess32::TRDSTATE::RS_SBS;
    arguments::Shared_Database = true;
    ChangeRDStatus();
    while (closed == 0) std::this_thread::yield();
    EXPECT_EQ(Trans_Find2(40), nullptr);
    EXPECT_TRUE(wrote("I ChangeRDStatus RS_HS"));
    EXPECT_TRUE(wrote("I ChangeRDStatus - going to Active on HOT"));
    EXPECT_TRUE(wrote("I ChangeRDStatus RS_SBS"));
    EXPECT_TRUE(wrote("I Closing all connections due to /DBSH parameter"));
    end_worker(std::move(con));
}
