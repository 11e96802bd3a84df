// The operator commands: their answers, and the lists that they write.
#include <regex>
#include <sstream>
#include <string>
#include <vector>

#include "messages/m/commands.h"
#include "messages/m/control.h"
#include "tests/kernel/console.h"
#include "tests/program/database_run.h"

namespace {

using Lines = std::vector<std::string>;

const std::string separator(67, '=');

struct OperatorCommands : DatabaseRun {
    explicit OperatorCommands(Engine engine = Engine::sqlite) : DatabaseRun(engine) {}

    // What the command has written to the console. The time for which a connection has been idle is replaced by "T".
    Lines listing(const std::string& command) {
        const std::size_t before = quillon.output().size();
        run("hark " + command);
        std::istringstream text(quillon.output().substr(before));
        Lines lines;
        const std::regex listed("%NRQLN-D-(.*)\r"), idle("idle [0-9:.]+$");
        for (std::string line; std::getline(text, line);) {
            if (std::smatch found; std::regex_search(line, found, listed)) {
                lines.push_back(std::regex_replace(found.str(1), idle, "idle T"));
            }
        }
        return lines;
    }
    // Repeats the command until the listing is as expected, because a worker is still busy for a moment after its answer.
    Lines listing_at_rest(const std::string& command, const Lines& expected) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        Lines lines = listing(command);
        while (lines != expected && std::chrono::steady_clock::now() < end) lines = listing(command);
        return lines;
    }

    template <class Request>
    std::int32_t open(Request request, const std::string& comment) {
        request.Comment = comment;
        EXPECT_EQ(stand_in::outcome_of(*ask(kernel, request).message), "OK");
        return request.TransactId;
    }
    std::string id(const std::string& name) const { return std::to_string(words.number(name)); }
};

struct BrokenTransaction : OperatorCommands {
    BrokenTransaction() : OperatorCommands(Engine::postgresql) {}
};

Lines framed(Lines lines, const std::string& heading = {}) {
    lines.insert(lines.begin(), separator);
    lines.push_back(separator);
    if (!heading.empty()) lines.insert(lines.begin(), heading);
    return lines;
}

} // namespace

TEST_F(OperatorCommands, ArgumentsAreChecked) {
    const std::string done = "TR_SUCCESS", failed = "TR_ERROR", too_many = "TR_ERROR: Invalid number of arguments";
    const std::string no_id = "TR_ERROR: Expected 'DETAIL' or connect ID as second argument, found ";
    const std::string no_seconds = "TR_ERROR: Expected a non-negative integer as 'seconds', found ";
    const std::string no_action = "TR_ERROR: Expected 'SHOW | ON | OFF | RESET' as first argument";
    const Exchange exchanges[] = {
        {"", "TR_IGNORED: Empty command - ignored!"},
        {"  ", "TR_IGNORED: Exception  - LINE_PARSER.INVALID_INDEX"},
        {"SHOW", "TR_IGNORED: Unknown command!"},
        {"SHOW_EVERYTHING_THERE_IS", "TR_IGNORED: Exception  - LENGTH_ERROR"},

        {"show_handle", failed},
        {"SHOW_HANDLE " + id("PLANT"), done},
        {"SHOW_HANDLE 987654", failed},
        {"SHOW_HANDLE * info", failed},
        {"SHOW_HANDLE * Žluť", "TR_ERROR: Expected 'INFO' as second argument, found Žluť"},
        {"SHOW_HANDLE * INFO x", too_many},

        {"SHOW_CONNECT", done},
        {"SHOW_CONNECT detail", done},
        {"SHOW_CONNECT pl?nt", done},
        {"SHOW_CONNECT other", failed},
        {"SHOW_CONNECT 987654", failed},
        {"SHOW_CONNECT * Detail", done},
        {"SHOW_CONNECT * -3", done},
        {"SHOW_CONNECT * 3 detail", done},
        {"SHOW_CONNECT * x", no_id + "x"},
        {"SHOW_CONNECT * detail 3", no_id + "detail"},
        {"SHOW_CONNECT * 3 x", "TR_ERROR: Expected 'DETAIL' as third argument, found x"},
        {"SHOW_CONNECT * 3 DETAIL x", too_many},

        {"TIME_STATISTICS", done},
        {"TIME_STATISTICS detail", done},
        {"TIME_STATISTICS other DETAIL", failed},
        {"TIME_STATISTICS * x", "TR_ERROR: Expected 'DETAIL' as second argument, found x"},
        {"TIME_STATISTICS * DETAIL x", too_many},

        {"SET_WATCHDOG db* 10 nontrans", done},
        {"SET_WATCHDOG", "TR_ERROR: Expecting 2 arguments, found 0"},
        {"SET_WATCHDOG a 1 NONTRANS d", "TR_ERROR: Expecting 2 arguments, found 4"},
        {"SET_WATCHDOG db* x y", "TR_ERROR: Expected 'NONTRANS', found y"},
        {"SET_WATCHDOG db* -1", no_seconds + "-1"},
        {"SET_WATCHDOG_QUEUE * 2147483648", no_seconds + "2147483648"},
        {"SET_WATCHDOG_QUEUE * 5", done},

        {"MONITOR_TRANS", no_action + "!"},
        {"MONITOR_TRANS go", no_action + ", found go!"},
        {"MONITOR_TRANS on", "TR_ERROR: Invalid number of arguments for on!"},
        {"MONITOR_TRANS on -5", "TR_ERROR: Invalid argument '-5' for on!"},
        {"MONITOR_TRANS Off now", "TR_ERROR: Invalid number of arguments for Off!"},
        {"MONITOR_TRANS reset", done},
        {"MONITOR_TRANS show", "TR_ERROR: Invalid number of arguments for show!"},
        {"MONITOR_TRANS show -1", "TR_ERROR: Invalid argument '-1' for show!"},
        {"MONITOR_TRANS show 4294967295", done},
        {"MONITOR_TRANS show all \"/no/such place\"", "TR_ERROR: Cannot write report to file '/no/such place'!"},
        {"MONITOR_CONNECTS ON 60", done},
        {"MONITOR_CONNECTS SHOW ALL", "TR_ERROR: Cannot write report to file ''!"},
    };
    for (const auto& [line, answer] : exchanges) EXPECT_EQ(run("hark " + line).text(), answer) << line;
    EXPECT_EQ(quillon.output().find("Starting performance watchdog"), std::string::npos) << "no database has such a limit";
}

TEST_F(OperatorCommands, WithoutAnIdOnlyWhatIsNoCommandIsAnswered) {
    for (const std::string line : {"MONITOR_TRANS ON 60", "SET_WATCHDOG", "SHOW", "", " "}) {
        m::CCOMMANDMESS request;
        request.command = line;
        kernel.begin_transaction(request);
        kernel.send(request);
    }
    for (const std::string text : {"Empty command - ignored!", "Exception  - LINE_PARSER.INVALID_INDEX"}) {
        const auto answer = kernel.wait_for<m::CTRANSANSWER>();
        EXPECT_EQ(answer->answer, text);
        EXPECT_EQ(answer->header.transKind, kernel.one_shot);
    }

    run("connect c PLANT");
    const std::string file = quillon.directory() / "the report";
    expect({{"hark MONITOR_TRANS SHOW " + id("c") + " \"" + file + "\"", "TR_SUCCESS"}});
    EXPECT_NE(content_of(file).find("Insert"), std::string::npos) << content_of(file);
}

TEST_F(OperatorCommands, AConsoleLearnsThem) {
    m::vct::CGETSUPPORTEDCOMANDS request;
    request.replyTo = stand_in::console_id;
    kernel.send(request);
    EXPECT_EQ(kernel.wait_for<m::CPACKEDMESS>()->destination_id, stand_in::console_id);
    EXPECT_EQ(kernel.ask<m::vct::CSUPPORTEDCOMMANDS>(request)->answeringClientId, stand_in::accepting().info.client_id);

    const auto commands = run("commands").rows;
    Lines names;
    for (const auto& command : commands) names.push_back(command.front());
    EXPECT_EQ(names, (Lines{"SHOW_HANDLE", "SHOW_CONNECT", "SET_WATCHDOG", "SET_WATCHDOG_QUEUE", "MONITOR_TRANS",
                            "MONITOR_CONNECTS", "TIME_STATISTICS"}));
    EXPECT_EQ(commands.back(),
              (Lines{"TIME_STATISTICS", "database_mask [DETAIL]", "Show time statistics about databases / tables"}));
}

TEST_F(OperatorCommands, HandlesAndConnectionsAreListed) {
    database.client("CREATE TABLE items (id INTEGER)");
    run("structure ITEM id:INT");
    run("table ITEMS PLANT ITEM items");
    const auto object = [&](const std::string& name) { return static_cast<std::uint32_t>(words.number(name)); };

    m::db::CSTARTDBTRANSACTION start;
    start.DatabaseId = object("PLANT");
    const std::int32_t transaction = open(start, "Night shift");
    m::db::CDB_CONNECTMSG rows;
    rows.DbTableId = object("ITEMS");
    rows.dbTransId = transaction;
    open(rows, "Report 1");
    m::db::CSQL_CONNECTMSG script;
    script.DbTableId = object("ITEMS");
    script.dbTransId = transaction;
    open(script, "Report 2");
    script.DbTableId = object("PLANT");
    script.dbTransId = 0;
    open(script, "Údržba");
    script.DbTableId = 0;
    script.connectString = decltype(script.connectString)(std::string_view("DSN=" + database.data_source() + ";PWD=Secret7"));
    open(script, "Import");

    const std::string of_transaction = "->Db PLANT con 1:trans   PLANT: Night shift",
                      of_rows = "->Db PLANT con 1:table   ITEMS: Report 1",
                      of_script = "->Db PLANT con 1:table   ITEMS: Report 2",
                      of_pool = "->Db PLANT con 2:dbase   PLANT: Údržba", source = "DSN=" + database.data_source(),
                      heading = "Showing handles in database PLANT (" + database.data_source() + ")";
    const std::string pool = "->Db PLANT con 2:normal, 1 handles, non-transact, idle T",
                      reserved = "->Db PLANT con 1:normal, 3 handles, transact " + std::to_string(transaction) + ", idle T";
    const std::pair<std::string, Lines> cases[] = {
        {"SHOW_HANDLE",
         framed({of_transaction, of_rows, of_script, of_pool, "-> " + source + ":connect " + source + ";PWD=***: Import"})},
        {"SHOW_HANDLE it*", framed({of_rows, of_script})},
        {"SHOW_HANDLE údr* INFO", framed({of_pool})},
        {"SHOW_HANDLE *Secret7*", framed({"No matching handles found."})},
        {"SHOW_HANDLE " + id("PLANT"), framed({of_transaction, of_rows, of_script, of_pool}, heading)},
        {"SHOW_HANDLE " + id("ITEM"), framed({of_rows}, "Showing handles for tables with structure ITEM")},
        {"SHOW_HANDLE " + id("ITEMS"), framed({of_rows}, "Showing handles for table ITEMS (items)")},
        {"SHOW_HANDLE 987654", {"Database, table or structure definition with HOBJ 987654 not found!"}},

        {"SHOW_CONNECT", framed({"->Db PLANT 2 cons", pool, reserved})},
        {"SHOW_CONNECT DETAIL", framed({"->Db PLANT 2 cons", pool, of_pool, reserved, of_transaction, of_rows, of_script})},
        {"SHOW_CONNECT " + id("PLANT") + " " + std::to_string(transaction), framed({"->Db PLANT 2 cons", reserved}, heading)},
        {"SHOW_CONNECT p* -2 DETAIL", framed({"->Db PLANT 2 cons", pool, of_pool})},
        {"SHOW_CONNECT p* 77", framed({"->Db PLANT 2 cons"})},
        {"SHOW_CONNECT 987654", framed({"No matching connects found."}, "Database with HOBJ 987654 not found!")},

        {"SET_WATCHDOG_QUEUE p* 5", framed({"->Db PLANT 2 cons"})},
        {"SET_WATCHDOG q* 5", framed({"No matching databases found."})},
    };
    for (const auto& [command, expected] : cases) EXPECT_EQ(listing_at_rest(command, expected), expected) << command;
}

// Clients and kernels choose these names. If one of them is not valid UTF-8, it is read as Windows-1250.
TEST_F(OperatorCommands, AnInvalidNameIsListedLikeAnyOther) {
    run("database OD\xE9 " + database.data_source());
    m::db::CSTARTDBTRANSACTION start;
    start.DatabaseId = static_cast<std::uint32_t>(words.number("PLANT"));
    const std::int32_t transaction = open(start, "good");
    m::db::CSQL_CONNECTMSG script;
    script.DbTableId = start.DatabaseId;
    script.dbTransId = transaction;
    open(script, "od\xE9");

    const std::string good = "->Db PLANT con 1:trans   PLANT: good", odd = "->Db PLANT con 1:dbase   PLANT: od\xE9",
                      con = "->Db PLANT con 1:normal, 2 handles, transact " + std::to_string(transaction) + ", idle T";
    const std::pair<std::string, Lines> cases[] = {
        {"SHOW_HANDLE good INFO", framed({good})},
        {"SHOW_HANDLE odé INFO", framed({odd})},
        {"SHOW_HANDLE od\xE9 INFO", framed({odd})},
        {"SHOW_CONNECT PLANT", framed({"->Db PLANT 1 cons", con})},
        {"SHOW_CONNECT od\xE9", framed({"->Db OD\xE9 0 cons"})},
        {"SET_WATCHDOG_QUEUE odé 5", framed({"->Db OD\xE9 0 cons"})},
        {"TIME_STATISTICS odé", framed({})},
    };
    for (const auto& [command, expected] : cases) EXPECT_EQ(listing_at_rest(command, expected), expected) << command;
}

TEST_F(OperatorCommands, AFailedCommandForAnObjectIsAnswered) {
    for (const auto& [object, command] :
         {std::pair{"RTI:CRTIP_ResourceWatch", "list CS 2147483600"}, {"TaskPool::Task:StackSmallDynamic", "info\xFF"}}) {
        const auto known = stand_in::find_object(kernel, object);
        m::vct::CDM_RTICMDRQ request;
        request.index = known.index;
        request.serial = known.serial;
        request.command = command;
        const auto answer = kernel.ask<m::vct::CDM_RTICMDRESP>(request);
        EXPECT_FALSE(answer->success);
        EXPECT_EQ(answer->answer, "");
        quillon.wait_for(std::string("Exception in RTI Command : ") + command);
    }
}

TEST_F(BrokenTransaction, ListsItsHandles) {
    expect({{"begin t PLANT", "OK"}, {"connect in PLANT@t", "OK"}, {"connect other PLANT", "OK"}});
    EXPECT_TRUE(run("execute in SELECT pg_terminate_backend(pg_backend_pid())").outcome.starts_with("TR_ERROR"));
    quillon.wait_for("con 1:[A] reconnected");
    const std::regex report("->Db PLANT con 1: closing broken transaction operations \\(CloseTrans\\):\r\n"
                            "[^>]*->Db PLANT con 1:trans   PLANT: \r\n"
                            "[^>]*->Db PLANT con 1:dbase   PLANT: \r\n[^>]*$");
    EXPECT_TRUE(std::regex_search(text_log(), report)) << text_log();
}
