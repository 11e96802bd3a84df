// Browsers and page connections on databases that are not available for tests. The scripted ODBC driver takes their place.
#include <filesystem>
#include <future>
#include <initializer_list>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

#include "messages/m-log/log.h"
#include "tests/odbc/data_sources.h"
#include "tests/program/browser_run.h"
#include "tests/support/eventually.h"

namespace {

using Lines = std::vector<std::string>;

// The answer to a SELECT: the rows 1|n1, 2|n2, ...
std::string rows(int count) {
    std::string text = "SQLExecute SUCCESS\ncount " + std::to_string(count) + "\n";
    for (int id = 1; id <= count; ++id) text += "row " + std::to_string(id) + "|n" + std::to_string(id) + "\n";
    return text;
}

class ScriptedBrowsers : public BrowserRun {
protected:
    ScriptedBrowsers() : BrowserRun(Engine::sqlite) {}

    void begin(const std::string& script) {
        const std::string columns = "always SQLColumnsW SUCCESS\n"
                                    "row c|s|items|id|4|X|10|4|NULL|10|1|r|d|1|1|1|1|YES\n"
                                    "row c|s|items|name|12|X|10|20|NULL|10|1|r|d|1|1|1|2|YES\n";
        script_ = quillon.directory().file("script", columns + script);
        run("database SCRIPTED " + scripted_source_ + " NTC=1");
        run("structure ITEM id:INT name:TEXT");
        run("table ITEMS SCRIPTED ITEM items");
    }

    // The calls of the driver since the last `calls()` that begin with one of these texts.
    Lines calls(std::initializer_list<std::string_view> beginnings) {
        const std::string all = content_of(script_ + ".calls");
        std::istringstream lines(all.substr(std::exchange(seen_, all.size())));
        Lines found;
        for (std::string line; std::getline(lines, line);) {
            for (const std::string_view beginning : beginnings) {
                if (line.starts_with(beginning)) found.push_back(line);
            }
        }
        return found;
    }

    // Waits until the driver stops in a call of this function, and returns the worker's position as the operator command shows
    // it. Then lets the call go on.
    std::string position_in(std::string_view function) {
        EXPECT_TRUE(eventually([&] { return !calls({function}).empty(); })) << function;
        const std::size_t before = quillon.output().size();
        run("hark SHOW_CONNECT SCRIPTED");
        const std::string listing = quillon.output().substr(before);
        const std::string go = quillon.directory().file("script.go", "");
        EXPECT_TRUE(eventually([&] { return !std::filesystem::exists(go); }));
        const std::size_t at = listing.find("busy (");
        return at == std::string::npos ? listing : listing.substr(at + 6, listing.find('/', at) - at - 6);
    }

    const std::string scripted_source_ = add_data_source("scripted", "Script=" + quillon.directory() / "script" + "\n");

private:
    std::string script_;
    std::size_t seen_ = 0;
};

} // namespace

TEST_F(ScriptedBrowsers, AForwardOnlyCursorStartsAgainForAnEarlierPage) {
    begin("name MySQL\nalways " + rows(35));
    const struct {
        std::string request, answer;
        std::size_t executions;
    } steps[] = {
        {"browse b ITEMS 10 (7) where id > #PAR#", "read-only, 35 = 0 + 10 + 25: 1..10", 1},
        {"last b", "35 = 30 + 5 + 0: 31..35", 0},
        {"next b", "35 = 30 + 5 + 0: 31..35", 0},
        {"previous b", "35 = 20 + 10 + 5: 21..30", 1},
        {"first b", "35 = 0 + 10 + 25: 1..10", 1},
        {"next b", "35 = 10 + 10 + 15: 11..20", 0},
        {"refresh_table ITEMS", "OK", 1},
        {"refreshed b", "35 = 10 + 10 + 15: 11..20", 0},
        {"page b 4", "35 = 30 + 5 + 0: 31..35", 0},
        {"last b", "35 = 30 + 5 + 0: 31..35", 1},
        {"page b 2000000000", "0 = 0 + 0 + 0", 0},
        {"page b 2", "35 = 10 + 10 + 15: 11..20", 1},
        {"refresh b 3 5 where id > #PAR#", "35 = 10 + 5 + 20: 11..15", 1},
    };
    for (const auto& step : steps) {
        EXPECT_EQ(brief(step.request), step.answer) << step.request;
        EXPECT_EQ(calls({"SQLExecute", "SQLFetchScroll 5"}), Lines(step.executions, "SQLExecute 7")) << step.request;
    }
    expect_brief({
        {"pages p ITEMS 10 edit", "OK, 35 rows"},
        {"page_read p 3", "OK: 21..30"},
        {"page_read p 1", "OK"},
        {"page_delete p 1 1", no_row},
        {"page_read p 4", "OK: 31..35"},
    });
}

TEST_F(ScriptedBrowsers, EditsWaitForTheirCommitWhereItWouldCloseTheCursor) {
    begin("name Microsoft SQL Server\ncursor 1\nalways " + rows(5) +
          "answer SQLSetPos SUCCESS\nanswer SQLSetPos INFO 01001 0 cursor operation conflict\nanswer SQLSetPos ERROR 23000 5 "
          "no\n");
    expect_brief({{"browse b ITEMS 3 edit", "editable, 5 = 0 + 3 + 2: 1..3"}, {"auto_refresh b off", ""}});
    const auto changes = [&] { return calls({"SQLSetPos", "SQLEndTran", "SQLFreeHandle", "SQLExecute"}); };
    changes();
    expect({{"set_cell b 2 2 ('two')", "OK"}, {"next b", "5 = 3 + 2 + 0\n4|n4\n5|n5"}});
    EXPECT_EQ(changes(), Lines{"SQLSetPos 2 UPDATE IGNORE|two"});

    // A failed edit must not roll back earlier edits that have been answered with "OK".
    expect({{"remove_row b 1", failed + ": (01001)cursor operation conflict ErrorCode= 0"},
            {"add_row b (9, NULL)", failed + " 5: (23000)no ErrorCode= 5"},
            {"set_row b 2 (50, 'fifty')", "OK"}});
    EXPECT_EQ(calls({"SQLSetPos", "SQLEndTran"}),
              (Lines{"SQLSetPos 1 DELETE -> INFO", "SQLSetPos 1 ADD 9|NULL -> ERROR", "SQLSetPos 2 UPDATE 50|fifty"}));

    expect_brief({{"refresh b 1 3", "5 = 0 + 3 + 2: 1..3"}});
    Lines refreshing = changes();
    refreshing.resize(2);
    EXPECT_EQ(refreshing, (Lines{"SQLEndTran COMMIT", "SQLFreeHandle STMT"}));
}

TEST_F(ScriptedBrowsers, AnIndexOrganizedTableIsReadOnlyForward) {
    const std::string question = "answer SQLExecDirectW SUCCESS\n";
    begin("name Oracle\n" + question + question + "row 0\nalways SQLExecDirectW SUCCESS\nrow 1\nalways " + rows(5));
    expect_brief({{"browse b ITEMS 2", "read-only, 5 = 0 + 2 + 3: 1..2"}, {"last b", "5 = 3 + 2 + 0: 4..5"}});
    run("table ITEMS SCRIPTED ITEM items"); // from now on, the driver gives another answer to the question about the table
    expect_brief({
        {"refresh b 2 2", "5 = 0 + 2 + 3: 1..2"},
        {"next b", "5 = 2 + 2 + 1: 3..4"},
        {"previous b", "COMMAND_NOT_ACCEPT, 0 = 0 + 0 + 0, not read"},
        {"end_browser b", ""},
        {"browse c ITEMS 2", "FATAL_ERROR"},
    });
    EXPECT_EQ(calls({"SQLExecDirectW SELECT COUNT(*) FROM \"USER_TABLES\""}).size(), 2u);
    expect_brief({{"pages p ITEMS 2 edit", "OK, 5 rows"}, {"page_read p 1", "OK: 1..2"}, {"page_delete p 2 2", "OK"}});
    EXPECT_EQ(calls({"SQLSetStmtAttr 6=", "SQLSetStmtAttr 7=", "SQLExtendedFetch", "SQLSetPos"}),
              (Lines{"SQLSetStmtAttr 6=0", "SQLSetStmtAttr 7=2", "SQLExtendedFetch 1 0", "SQLExtendedFetch 1 0",
                     "SQLSetPos 2 DELETE"}));
}

TEST_F(ScriptedBrowsers, RowsThatTheDriverMarksAndTotalsThatAreWrong) {
    begin("name Informix\nalways SQLExecute SUCCESS\ncount 9\nrow 1|a\ndeleted\nlost\nrow 4|d\nrow 5|e\n"
          "answer SQLExecute SUCCESS\ncount 1\nrow 1|a\nrow 2|b\nrow 3|c\n");
    expect({
        {"browse few ITEMS 2", "read-only, 2 = 0 + 2 + 0\n1|a\n2|b"},
        {"browse b ITEMS 2 edit", "editable, 9 = 0 + 2 + 7\n1|a\nNULL|NULL"},
        {"remove_row b 2", no_row},
        {"next b", "PAGE_ERROR, 9 = 2 + 2 + 5, not read"},
        {"next b", "5 = 4 + 1 + 0\n5|e"},
    });
}

TEST_F(ScriptedBrowsers, AFetchThatFailsGetsOneMoreTry) {
    const std::string good = "answer SQLExtendedFetch SUCCESS\n", bad = "answer SQLExtendedFetch ERROR HY000 3 no\n";
    begin("name Oracle\nalways SQLExecDirectW SUCCESS\nrow 0\nalways " + rows(9) + bad + good + bad + good + bad + bad + bad);
    expect_brief({
        {"browse b ITEMS 2 edit", "PAGE_ERROR"},
        {"browse b ITEMS 2 edit", "editable, 9 = 0 + 2 + 7: 1..2"},
        {"next b", "9 = 2 + 2 + 5: 3..4"},
        {"next b", "0 = 0 + 0 + 0, not read"},
        {"remove_row b 1", broken},
        {"pages p ITEMS 2", "OK, 9 rows"},
    });
    expect({{"page_read p 1", failed + " 3: (HY000)no ErrorCode= 3"}});
    expect_brief({{"page_read p 1", broken}, {"next b", "9 = 0 + 2 + 7: 1..2"}});
}

// For these results, ODBC has no error message.
TEST_F(ScriptedBrowsers, AFetchWithAnOddResultIsReportedOnce) {
    begin("name Informix\nanswer SQLFetchScroll NEED_DATA\nanswer SQLFetchScroll INVALID_HANDLE\nalways " + rows(9));
    expect_brief({{"pages p ITEMS 2", "OK, 9 rows"}, {"pages q ITEMS 2", "OK, 9 rows"}});
    for (const auto& [request, what] :
         {std::pair("page_read p 1", " : Unknown Error"), {"page_read q 1", " : Invalid Handle"}}) {
        EXPECT_EQ(run(request).outcome, failed + " -70000: " + scripted_source_ + what);
        EXPECT_EQ(std::string_view(kernel.wait_for<m::log::CLOGWRITEMSG>()->text), scripted_source_ + what);
        EXPECT_EQ(kernel.next<m::log::CLOGWRITEMSG>(), nullptr);
    }
    expect_brief({{"page_read p 1", broken}, {"pages p ITEMS 2", "OK, 9 rows"}, {"page_read p 1", "OK: 1..2"}});
}

TEST_F(ScriptedBrowsers, APageConnectionLosesItsResultWithItsTransaction) {
    begin("name Microsoft SQL Server\ncursor 1\nalways " + rows(5) + "answer SQLExecDirectW ERROR 40001 1205 deadlock\n");
    expect_brief({{"begin t SCRIPTED", "OK"},
                  {"connect c SCRIPTED@t", "OK"},
                  {"pages p ITEMS@t 2 edit", "OK, 5 rows"},
                  {"page_read p 1", "OK: 1..2"},
                  {"execute c DELETE FROM items", failed},
                  {"page_read p 2", broken},
                  {"commit t", failed},
                  {"page_delete p 1 1", broken},
                  {"pages p ITEMS@t 2 edit", "OK, 5 rows"},
                  {"page_read p 2", "OK: 3..4"}});
}

TEST_F(ScriptedBrowsers, ACursorThatOnlyReadsIsNotAskedToEdit) {
    begin("name Informix\nconcurrency 1\nanswer " + rows(2) +
          "answer SQLExecute SUCCESS\nrow 1\nanswer SQLExecute SUCCESS\ncount 0\n" // deleted by another after the count
          "answer SQLExecute SUCCESS\nrow 1\nanswer SQLExecute SUCCESS\ncount 2\n" // or there is a second one by then
          "answer SQLExecute SUCCESS\nrow 1\nanswer SQLExecute SUCCESS\ncount 1\n");
    expect_brief({{"browse b ITEMS 2 edit", "editable, 2 = 0 + 2 + 0: 1..2"},
                  {"set_cell b 2 2 ('two')", failed},
                  {"remove_row b 2", failed}});
    EXPECT_EQ(calls({"SQLSetPos", "SQLEndTran ROLLBACK"}), Lines(2, "SQLEndTran ROLLBACK"));
    expect({{"set_cell b 2 2 ('two')", "OK"}, {"next b", "2 = 0 + 2 + 0\n1|n1\n2|two"}});
    EXPECT_EQ(calls({"SQLPrepareW UPDATE", "SQLExecute"}),
              (Lines{"SQLExecute 2", "SQLPrepareW UPDATE \"items\" SET \"name\" = ?  WHERE \"id\" = ?", "SQLExecute two|2"}));
}

TEST_F(ScriptedBrowsers, OperatorsSeeWhetherAWorkerWaitsForTheSelectOrForItsPage) {
    begin("name MySQL\nalways " + rows(9) + "held\nalways SQLFetchScroll SUCCESS\nheld\n");
    const struct {
        std::string request, executing, reading;
    } steps[] = {
        {"browse b ITEMS 2", "U_GETDATABASEDATA8", "U_GETDATABASEDATA13"},
        {"next b", "", "U_DATABASEDATACTRL13"},
        {"first b", "U_DATABASEDATACTRL27", "U_DATABASEDATACTRL21"},
        {"refresh b 1 2", "U_DATABASEDATACTRL27", "U_DATABASEDATACTRL33"},
        {"refresh b 1 3", "U_DATABASEDATACTRL27", "U_DATABASEDATACTRL38"},
        {"refresh_table ITEMS", "U_REFRESHTAB5", "U_REFRESHTAB7"},
        {"pages p ITEMS 2", "U_DATABASEPGCONNECT6", ""},
        {"page_read p 1", "", "U_DATABASEPGCONTROL1"},
    };
    for (const auto& step : steps) {
        auto answer = std::async(std::launch::async, [&] { run(step.request); });
        EXPECT_EQ(step.executing.empty() ? "" : position_in("SQLExecute"), step.executing) << step.request;
        EXPECT_EQ(step.reading.empty() ? "" : position_in("SQLFetchScroll"), step.reading) << step.request;
        answer.get();
    }
    run("refreshed b");
}
