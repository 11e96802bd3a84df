// The log lines, reports and alarms of the database core.
#include <algorithm>

#include "messages/m-db/requests.h"
#include "messages/m-log/log.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/reports/access.h"
#include "quillon/reports/log.h"
#include "quillon/reports/report_texts.h"
#include "quillon/reports/system_alarms.h"
#include "tests/client/connection/connection_run.h"
#include "tests/quillon/databases/process_log.h"
#include "tests/quillon/state/records.h"

using namespace utility;

namespace {

class Reports : public ConnectionRun {
protected:
    ~Reports() override { textlog::Close(plant.database->log); }

    using Lines = std::vector<std::string>;

    ProcessLog log;
    Plant plant;
};

} // namespace

TEST_F(Reports, GoToTheConsoleAndTheLogOfTheirDatabase) {
    const auto con = plant.con(-1, 3);
    lines.take();
    Db_Write_Log(*plant.database, "first");
    Log_Request_Error(*con, "broken");
    Listing_Line("====");
    ASSERT_TRUE(textlog::Open(plant.database->log, 1, "app", "PLANT"));
    con->debug = true;
    Log_Request_Error(*con, "again");
    EXPECT_EQ(lines.take(), (Lines{"D Db PLANT first", "D Db PLANT con 3:broken", "D ====", "D Db PLANT con 3:again"}));
    EXPECT_EQ(log.lines("process_ERR"), (Lines{"Db PLANT first", "Db PLANT con 3:broken", "===="}));
    EXPECT_EQ(log.lines(), Lines{"===="}); // the traces of the database are off
    EXPECT_EQ(log.lines("PLANT"), Lines{"con 3:again"});
}

TEST_F(Reports, OfRefusedAccessSayWhatWasMissing) {
    const TREFUSEDACCESS access{.prefix = "con 3:PG_UPDATE", .object_name = "PUMPS", .comment = "editor"};
    Report_Access_Denied(*plant.database, {.prefix = "Browser open", .object_name = "PUMPS"}, Need::read, CommentForm::in);
    Report_Access_Denied(*plant.database, access, Need::write, CommentForm::opened_in);
    Report_Read_Only(*plant.database, access);
    EXPECT_EQ(
        log.lines("process_ERR"),
        (Lines{"Db PLANT Browser open - insufficient permission (need at least READ) to access object PUMPS",
               "Db PLANT con 3:PG_UPDATE - insufficient permission (need WRITE) to access object PUMPS (opened in editor)",
               "Db PLANT con 3:PG_UPDATE - object PUMPS was opened for READ access, cannot modify (opened in editor)"}));
    EXPECT_EQ(Access_Text("editor", CommentForm::in), " in editor");
}

TEST_F(Reports, ReachTheKernelAndTheRequester) {
    stand_in::Kernel kernel;
    EXPECT_EQ(connect(kernel), ipc::TCONNECTRESULT::CROK);
    kernel.wait_for<m::CCONNECTMESS>();
    settle(kernel);
    lines.take();

    const std::string text = std::string(199, 'x') + "\u017Dilina";
    systemalarms::Send_Alarm(text, false);
    EXPECT_EQ(std::string_view(kernel.wait_for<m::log::CSYSTEMWARNING>()->alarm_text), text.substr(0, 199));
    EXPECT_EQ(std::ranges::count(lines.take(), "E " + text), 1); // the client's watchdog may just have written its first lines

    systemalarms::Initialize();
    nrstruct_sql::Report_Without_Operation(*plant.con(-1), "the database is full");
    EXPECT_EQ(std::string_view(kernel.wait_for<m::log::CLOGWRITEMSG>()->text), "con 1:the database is full");
    nrstruct_sql::kernel_connection = {};

    Report_Read_Only(*plant.database, {.prefix = "DB_DELETE", .object_name = "PUMPS", .bSendDebug = true, .TransactId = 7});
    const auto report = kernel.wait_for<m::db::CDB_DBG_STR>();
    EXPECT_EQ(report->TransactId, 7);
    EXPECT_EQ(report->text, "Db PLANT DB_DELETE - object PUMPS was opened for READ access, cannot modify");

    try {
        throw errors::RANGE_ERROR("no such table");
    } catch (const std::exception&) {
        Log_And_Alarm({}, "Main thread exception: ");
    }
    EXPECT_TRUE(std::string_view(kernel.wait_for<m::log::CSYSTEMERROR>()->alarm_text).starts_with("Main thread exception: "));
}

TEST_F(Reports, NoticeConnectionsThatAreMarkedForOtherWork) {
    const auto con = plant.con(40, 3);
    con->IsBrowseConn = true;
    Check_Free_Connection_Flags("(X2)", false, *con);
    Check_Free_Connection_Flags("(X2)", false, *con);
    Check_Free_Connection_Flags("(Z0)", true, *con);
    EXPECT_EQ(log.lines("process_ERR"),
              (Lines{"Db PLANT con 3: (X2) Task_NTC=False!", "Db PLANT con 3: (X2) IsBrowseConn=True!",
                     "Db PLANT con 3: (Z0) IsBrowseConn=False!"}));
    EXPECT_TRUE(con->Task_NTC);
}

TEST(ReportTexts, ListNumbersAndRows) {
    EXPECT_EQ(Number_List_Text("missing", std::vector{3, 5}), " missing: 3, 5");
    EXPECT_EQ(Number_List_Text("missing", {}), " missing: (none)");

    NotNullRowList list;
    for (std::int32_t row = 1; row <= 12; ++row) EXPECT_EQ(list.add(row, "VALUE"), row <= 10);
    EXPECT_TRUE(list.add(2, "UNIT"));
    EXPECT_EQ(list.text(), "\"VALUE\" [row # 1 2 3 4 5 6 7 8 9 10 ...], \"UNIT\" [row # 2");
}
