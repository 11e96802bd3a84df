// Which browsers and triggers are told that a table has changed.
#include "quillon/reports/refresh.h"

#include <map>

#include "messages/m-db/requests.h"
#include "quillon/state/queued_request.h"
#include "tests/client/connection/connection_run.h"
#include "tests/quillon/reports/table_triggers.h"
#include "tests/quillon/state/records.h"

using namespace utility;
using m::registertabtrigger::TTABOPERATION;

namespace {

class Refreshes : public ConnectionRun {
protected:
    using Notices = TableTriggers::Notices;
    static Notices noticed() { return TableTriggers::noticed(); }

    std::shared_ptr<TTRANSDETAIL> handle(std::int32_t id, THANDLEKIND kind, const std::shared_ptr<TTABLEDETAIL>& table,
                                         std::uint32_t user = 0) {
        const auto made = std::make_shared<TTRANSDETAIL>(
            THANDLEFACTS{.id = id, .kind = kind, .dbTransId = con->connect_id, .table = table, .user = user}, con);
        Trans_Insert_New(made);
        return made;
    }
    std::vector<std::int32_t> refreshed() {
        std::vector<std::int32_t> ids;
        while (const auto request = con->queue.next(0)) ids.push_back(request->handle->id);
        return ids;
    }

    Plant plant;
    const std::shared_ptr<TCONDETAIL> con = plant.con(40);
    const std::shared_ptr<TTABLEDETAIL> pumps = std::make_shared<TTABLEDETAIL>(900U, TTABLEDEFINITION{});
    const std::shared_ptr<TTABLEDETAIL> valves = std::make_shared<TTABLEDETAIL>(901U, TTABLEDEFINITION{});
};

} // namespace

TEST_F(Refreshes, ReachTheBrowsersThatWantThem) {
    using enum THANDLEKIND;
    const TableTriggers triggers{900, 902};
    handle(1, BROWSER, pumps, 5);
    handle(2, BROWSER, pumps, 6);
    handle(3, BROWSER, valves, 5);
    handle(4, TABLE, pumps);
    handle(5, BROWSER, pumps, 5)->Doomed = true;
    handle(6, BROWSER, pumps, 5)->auto_refresh = false;

    EXPECT_EQ(Refresh_Table({.table_id = 900, .Comment = "import"}), 2);
    const auto first = con->queue.next(0);
    ASSERT_NE(first, nullptr);
    EXPECT_EQ(first->fields().Comment, "import");
    EXPECT_EQ(refreshed(), std::vector{2});
    EXPECT_EQ(Refresh_Table({.table_id = 900, .user = 5, .refreshed = true}), 1);
    EXPECT_EQ(Refresh_Table({.table_id = 902}), 0);
    EXPECT_EQ(noticed(), (Notices{{900, TTABOPERATION::TAB_CHANGED},
                                  {900, TTABOPERATION::TAB_DB_REFRESH_TABLE},
                                  {902, TTABOPERATION::TAB_CHANGED}}));
}

TEST_F(Refreshes, ForgetBrowsersThatAreClosedOrTakenOver) {
    using enum THANDLEKIND;
    Trans_Free(*handle(1, BROWSER, pumps));
    const auto moved = handle(2, BROWSER, pumps);
    handle(2, BROWSER, valves);
    Trans_Free(*moved); // the handle that has replaced it stays
    handle(3, BROWSER, pumps);
    handle(3, TABLE, pumps);
    handle(-4, BROWSER, pumps);
    Refresh_Table({.table_id = 900});
    EXPECT_EQ(refreshed(), std::vector{-4});
    Refresh_Table({.table_id = 901});
    EXPECT_EQ(refreshed(), std::vector{2});
}

TEST_F(Refreshes, AreAnsweredWhenTheLastBrowserIsDone) {
    stand_in::Kernel kernel;
    EXPECT_EQ(connect(kernel), ipc::TCONNECTRESULT::CROK);
    kernel.wait_for<m::CCONNECTMESS>();
    const auto answers = [&] {
        settle(kernel);
        return kernel.next<m::CTRANSSTATUS>() != nullptr;
    };
    handle(1, THANDLEKIND::BROWSER, pumps);
    handle(2, THANDLEKIND::BROWSER, pumps);
    Refresh_Table({.table_id = 900, .TransactId = 7});
    con->queue.next(0);
    EXPECT_FALSE(answers());
    con->queue.next(0);
    EXPECT_TRUE(answers());
    Refresh_Table({.table_id = 902, .TransactId = 8}); // no browser shows this table
    EXPECT_TRUE(answers());
}

TEST_F(Refreshes, FollowACommitOnceForEachTable) {
    handle(1, THANDLEKIND::BROWSER, pumps);
    con->changed_tables = {900, 901};
    const TCOMMITREFRESH done = Refresh_After_Commit(*con, "Triggered by commit of import");
    EXPECT_EQ(done.tables, 2);
    EXPECT_EQ(done.refreshes, 1);
    EXPECT_EQ(refreshed(), std::vector{1});
    EXPECT_EQ(Refresh_After_Commit(*con, "Triggered by commit of nothing").tables, 0);
}
