// The program with a redundancy group of kernels that the settings list, and as the standby or passive process of a pair.
#include <filesystem>

#include "messages/m-d/structures.h"
#include "tests/kernel/console.h"
#include "tests/kernel/rows_text.h"
#include "tests/program/change_over.h"
#include "tests/program/database_run.h"
#include "tests/program/silent_server.h"
#include "tests/program/statement_gate.h"
#include "tests/support/eventually.h"

using namespace stand_in;
using enum mess32::TRDSTATE;

namespace {

bool has_udp_socket(std::int32_t process) {
    const std::string directory = "/proc/" + std::to_string(process), all = content_of(directory + "/net/udp");
    std::error_code gone;
    for (const auto& entry : std::filesystem::directory_iterator(directory + "/fd")) {
        const std::string target = std::filesystem::read_symlink(entry, gone); // "socket:[4711]"
        if (target.starts_with("socket:") && all.find(" " + target.substr(8, target.size() - 9) + " 2 ") != std::string::npos) {
            return true;
        }
    }
    return false;
}

} // namespace

TEST(ListedGroup, FindsTheHotKernelAndFollowsItsHandOver) {
    const TestSettings settings;
    const WrittenLines written;
    Kernel second(answering_as(RS_SBS, "127.0.0.4"), "127.0.0.2");
    Kernel third(answering_as(RS_HS), "127.0.0.3", second.port());
    Answers with_property = answering_as(RS_HS, "127.0.0.4");
    with_property.connect->info.properties = "cmdlinearg.1=/RFOTHER";
    Kernel fourth(with_property, "127.0.0.4", second.port());
    QuillonProcess quillon("/RFPLANT /P:" + std::to_string(second.port()),
                           member(1, "one", "127.0.0.5") + member(2, "two", "127.0.0.2", std::string(40, '1')) +
                               member(3, "three", "127.0.0.3") + member(4, "four", "127.0.0.4"));
    second.wait_for<m::CDISCONNECT>();
    fourth.wait_for<m::d::CGETSTRUCTSDEFDATA>();
    quillon.wait_for("Kernel_2\\IPAddr2 is longer than 32 bytes and is ignored.");
    EXPECT_FALSE(has_udp_socket(quillon.id()));

    // The program must not leave its kernel when the order comes from another process, or when the kernel stays hot.
    auto change = change_to(RS_SBS, "TWO");
    fourth.send_from(9, change);
    fourth.send(change_to(RS_HS, "TWO"));
    list_objects(fourth);
    EXPECT_EQ(fourth.next<m::CDISCONNECT>(), nullptr);

    second.set_answers(answering_as(RS_HS, "127.0.0.2"));
    fourth.send(change_to(RS_SBS, "TWO"));
    fourth.wait_for<m::CDISCONNECT>();
    second.wait_for<m::d::CGETSTRUCTSDEFDATA>();
    EXPECT_EQ(third.next<m::CCONNECTMESS>(), nullptr);
    EXPECT_FALSE(watchdog_has_helped(quillon.log())) << quillon.log();

    second.send(change_to(RS_SBS, "FIVE"));
    quillon.wait_for("RD: Current HS change status to RS_SBS => Disconnect. New HS name is FIVE");
    quillon.wait_for("RD: New HS name is not in server list");
    third.wait_for<m::d::CGETSTRUCTSDEFDATA>();
    EXPECT_TRUE(watchdog_has_helped(quillon.log()));
}

namespace {

struct HandOver : testing::Test {
    // The settings for the group: the kernel ONE, which is hot, and then TWO. `first` may put another kernel before them.
    static std::string group(const std::string& first = {}) {
        return first + member(first.empty() ? 1 : 2, "one", "127.0.0.2") + member(first.empty() ? 2 : 3, "two", "127.0.0.3");
    }
    std::string options() const { return "/RFPLANT /P:" + std::to_string(one.port()); }

    std::string open_transactions() const {
        return database.client("SELECT count(*) FROM pg_stat_activity WHERE datname = current_database() AND "
                               "pid <> pg_backend_pid() AND xact_start IS NOT NULL;");
    }

    const TestSettings settings;
    const WrittenLines written;
    const TestDatabase database{Engine::postgresql};
    Kernel one{answering_as(RS_HS), "127.0.0.2"};
    Kernel two{answering_as(RS_HS), "127.0.0.3", one.port()};
    DatabaseWords words{one};
};

} // namespace

// The computer of a frozen kernel still accepts connections, but nobody answers.
TEST_F(HandOver, RollsBackAtOnceAndPassesOverAFrozenKernel) {
    commsocket::TSOCKET frozen, call;
    ASSERT_TRUE(OpenSocketCon(frozen) && BindSocketCon(frozen, "127.0.0.4", one.port(), true) && Listen(frozen));
    QuillonProcess quillon(options() + " /F3", group(member(1, "frozen", "127.0.0.4")));
    ASSERT_TRUE(WaitForClient(frozen, call));
    one.wait_for<m::d::CGETSTRUCTSDEFDATA>();
    quillon.wait_for("failed. Reason: No answer for 6 seconds.");

    database.client("CREATE TABLE items (id INTEGER PRIMARY KEY);");
    for (const std::string& line : {"database PLANT " + database.data_source(), std::string("defined"),
                                    std::string("begin t PLANT"), std::string("connect in PLANT@t")})
        words.run(line);
    EXPECT_EQ(words.run("execute in INSERT INTO items VALUES (1)").text(), "OK, 1 rows");
    // The answer to this request comes when the process is already connecting to the next kernel.
    m::db::CSQL_EXECDIRECT slow;
    slow.Handle = words.number("in");
    slow.Statement = "SELECT pg_sleep(1.5)";
    slow.TransactId = next_request();
    one.send(slow);
    one.send(change_to(RS_SBS, "FROZEN"));
    commsocket::TSOCKET second_call;
    ASSERT_TRUE(WaitForClient(frozen, second_call));
    EXPECT_TRUE(eventually([&] { return open_transactions() == "0\n"; }));
    EXPECT_EQ(two.next<m::CCONNECTMESS>(), nullptr) << "while the frozen one is still waited for";

    one.set_answers(answering_as(RS_SBS));
    two.wait_for<m::d::CGETSTRUCTSDEFDATA>();
    EXPECT_FALSE(watchdog_has_helped(quillon.log())) << quillon.log();
}

TEST_F(HandOver, LeavesNothingOfWhatTheOldKernelsClientsWereOpening) {
    QuillonProcess quillon(options(), group());
    one.wait_for<m::d::CGETSTRUCTSDEFDATA>();
    database.client("CREATE TABLE items (id INTEGER PRIMARY KEY);");
    const std::string definition = "database PLANT " + database.data_source() + " PRE=1;MAX=2"; // one is for transactions
    words.run(definition);
    words.run("structure ITEM id:INT");
    words.run("table ITEMS PLANT ITEM public.items");

    m::db::CSTARTDBTRANSACTION start;
    start.DatabaseId = static_cast<std::uint32_t>(words.number("PLANT"));
    m::db::CDB_CTRLMSG insert;
    const std::int32_t logging_in = next_request(), still_queued = next_request();
    {
        // While the first login waits for the silent server, the later messages wait in the queue. So the order to change the
        // kernel overtakes the second request, which has a low priority.
        const SilentServer silent;
        words.run("defined");
        start.TransactId = logging_in;
        one.send(start);
        start.TransactId = still_queued;
        start.header.priority = 1;
        one.send(start);
        insert.ctrlData.DbTableId = static_cast<std::uint32_t>(words.number("ITEMS"));
        insert.ctrlData.bDbsOperation = true;
        insert.ctrlData.dbTransId = logging_in;
        insert.ctrlData.operation = m::db::TDBOPERATION::DB_INSERT;
        std::string row = "(1)";
        insert.ctrlData.dataValue = next_rows(row);
        insert.ctrlData.dataValue.record().word = static_cast<std::uint32_t>(words.number("ITEM"));
        insert.ctrlData.TransactId = next_request();
        one.send(insert);
        one.send(change_to(RS_SBS, "TWO"));
        two.wait_for<m::d::CGETSTRUCTSDEFDATA>();
    }
    // Clients of the next kernel may use the same request numbers.
    start.header.priority = mess32::THEADER::default_priority;
    for (const std::int32_t number : {logging_in, still_queued}) {
        start.TransactId = number;
        two.send(start);
        EXPECT_EQ(outcome_of(*wait_for_answer(two, number).message), "OK");
        m::db::CDBTRANSACTIONCONTROL commit;
        commit.dbTransId = number;
        EXPECT_EQ(outcome_of(*ask(two, commit).message), "OK");
        close(two, number);
    }
    EXPECT_EQ(database.client("SELECT count(*) FROM items;"), "0\n");
}

// Clients of the next kernel may use the same request numbers, so they would mistake a late answer for their own.
TEST_F(HandOver, BringsNoLateAnswerToTheNextKernel) {
    QuillonProcess quillon(options(), group());
    one.wait_for<m::d::CGETSTRUCTSDEFDATA>();
    const StatementGate gate(database);
    words.run("database PLANT " + database.data_source() + " MAX=1"); // so the second request waits for the first
    words.run("defined");
    m::db::CSQL_SELECTMSG select;
    select.DbTableId = static_cast<std::uint32_t>(words.number("PLANT"));
    select.colKinds.push_back(global::TUNIVALKIND::INT);
    select.MaxRows = 1;
    select.TransactId = next_request();
    select.Statement = "SELECT 1 / (wait_for_gate() - 1)"; // it fails, and its client wants the text of the error
    select.bSendDebug = true;
    one.send(select);
    one.send(change_to(RS_SBS, "TWO"));
    two.wait_for<m::d::CGETSTRUCTSDEFDATA>();

    select.Statement = "SELECT 2";
    two.send(select);
    gate.open();
    const Answer answer = wait_for_answer(two, select.TransactId);
    ASSERT_EQ(outcome_of(*answer.message), "OK");
    EXPECT_EQ(cells_of(answer.blocks.at(0)).at(0).at(0), "2");
    EXPECT_EQ(two.next<m::db::CDB_DBG_STR>(), nullptr);
}

// While the process goes through the group, no worker may wait for a kernel: it could not roll back the work of old clients.
TEST_F(HandOver, RollsBackWhileAKernelOnTheWayIsSilent) {
    commsocket::TSOCKET frozen, call;
    ASSERT_TRUE(OpenSocketCon(frozen) && BindSocketCon(frozen, "127.0.0.4", one.port(), true) && Listen(frozen));
    QuillonProcess quillon(options() + " /F60", group() + member(3, "frozen", "127.0.0.4"));
    one.wait_for<m::d::CGETSTRUCTSDEFDATA>();
    const StatementGate gate(database);
    for (const std::string& line : {"database PLANT " + database.data_source(), std::string("defined"),
                                    std::string("begin t PLANT"), std::string("connect in PLANT@t")})
        words.run(line);
    m::db::CSQL_EXECDIRECT slow;
    slow.Handle = words.number("in");
    slow.Statement = "SELECT wait_for_gate()";
    slow.TransactId = next_request();
    one.send(slow);

    two.set_answers(answering_as(RS_SBS, "127.0.0.4"));
    one.send(change_to(RS_SBS, "TWO"));
    two.wait_for<m::CDISCONNECT>();
    gate.open(); // the answer comes while the process takes leave of the second kernel
    ASSERT_TRUE(WaitForClient(frozen, call));
    EXPECT_TRUE(eventually([&] { return open_transactions() == "0\n"; }));
}

namespace {

struct Standby : DatabaseRun {
    Standby() : DatabaseRun(Engine::postgresql, "/DBSH") {}

    int sessions() const {
        return std::stoi(database.client("SELECT count(*) FROM pg_stat_activity WHERE datname = current_database() AND "
                                         "backend_type = 'client backend' AND pid <> pg_backend_pid();"));
    }
};

m::CCLIENTMODE mode(m::TCLIENTMODE value) {
    m::CCLIENTMODE message;
    message.mode = value;
    return message;
}

} // namespace

TEST_F(Standby, GivesUpItsSessionsUntilItIsActiveAgain) {
    run("database PLANT " + database.data_source() + " PRE=1;CLOSE=600");
    database.client("CREATE TABLE items (id INTEGER PRIMARY KEY);");
    auto standby = change_to(RS_SBS), hot = change_to(RS_HS);
    auto passive = mode(m::TCLIENTMODE::CM_PASSIVE), active = mode(m::TCLIENTMODE::CM_ACTIVE);
    const std::pair<m::CMESSAGE&, m::CMESSAGE&> changes[] = {{standby, hot}, {passive, active}};
    for (const auto& [away, back] : changes) {
        SCOPED_TRACE(messages::External_Name(away));
        expect({{"connect c PLANT", "OK"},
                {"execute c INSERT INTO items VALUES (1)", "OK, 1 rows"},
                {"begin t PLANT", "OK"},
                {"connect in PLANT@t", "OK"}});
        kernel.send_from(9, away);
        kernel.send(back); // the state that the program already has
        expect({{"execute in INSERT INTO items VALUES (2)", "OK, 1 rows"}});
        quillon.wait_for(std::string(messages::External_Name(away)) + " from another process ignored. UserId = 9");
        EXPECT_GE(sessions(), 2);

        kernel.send(away);
        EXPECT_TRUE(eventually([&] { return sessions() == 0; }));
        for (const char* line : {"select PLANT INT SELECT 1", "execute c DELETE FROM items", "commit t", "begin u PLANT"}) {
            EXPECT_TRUE(run(line).outcome.starts_with("TR_ERROR")) << line;
        }
        EXPECT_EQ(sessions(), 0);

        kernel.send(back);
        EXPECT_TRUE(eventually([&] { return sessions() > 0; })) << "without a request";
        expect({{"select PLANT INT SELECT id FROM items", "OK\n1"},
                {"begin v PLANT", "OK"},
                {"connect in PLANT@v", "OK"},
                {"execute in DELETE FROM items", "OK, 1 rows"},
                {"commit v", "OK"},
                {"close v", ""}});
    }
    const std::string log = quillon.log(), line = "going to Active on HOT";
    EXPECT_EQ(log.find(line, log.find(line) + 1), log.rfind(line)) << "twice, and not for a repeated state";
}

TEST_F(Standby, RefusesWhatWaitsEvenWhenItIsActiveAgainAtOnce) {
    run("database PLANT " + database.data_source() + " MAX=2"); // one connection for transactions
    expect({{"begin t PLANT", "OK"}});
    m::db::CSTARTDBTRANSACTION waiting;
    waiting.DatabaseId = static_cast<std::uint32_t>(words.number("PLANT"));
    waiting.TransactId = next_request();
    kernel.send(waiting);
    kernel.send(change_to(RS_SBS));
    kernel.send(change_to(RS_HS));
    EXPECT_EQ(outcome_of(*wait_for_answer(kernel, waiting.TransactId).message), "TR_ERROR QLN_MAX_CONNECTIONS");
    expect({{"begin u PLANT", "OK"}});
}
