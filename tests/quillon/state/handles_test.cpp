// The registries of handles and of the connections of a database.
#include <gtest/gtest.h>

#include <vector>

#include "quillon/state/queued_request.h"
#include "tests/quillon/state/records.h"
#include "tests/support/temporary_directory.h"
#include "values/nrcalendar/calendar.h"

using namespace utility;

namespace {

std::vector<std::int32_t> ids(const std::vector<std::shared_ptr<TTRANSDETAIL>>& handles) {
    std::vector<std::int32_t> result;
    for (const auto& handle : handles) result.push_back(handle->id);
    return result;
}

std::vector<std::int32_t> connect_ids(TDBDETAIL& database) {
    std::vector<std::int32_t> result;
    database.connects.Iterate([&](const CLOGCONNECT& element) { result.push_back(element.connect_id); });
    return result;
}

std::unique_ptr<TMSGQUEUEEL> fetch() { return std::make_unique<TMSGQUEUEEL>(std::make_unique<m::db::CSQL_FETCH>()); }

} // namespace

TEST(Handles, HaveTheirIdUntilTheirClientEndsThem) {
    Plant plant;
    const auto con = plant.con(-1), other = plant.con(-2, 2);
    TOPENHANDLE* opened = Trans_Insert_New(handle_on(con, 7));
    ASSERT_NE(opened, nullptr);
    opened->script = std::make_unique<nrstruct_sql::TSCRIPTSTMT>();
    EXPECT_EQ(Trans_Insert_New(handle_on(other, 7)), nullptr);
    EXPECT_EQ(other->handles.count(), 0);

    // The same connection can open a handle with this id again.
    const auto first = handle_on(con, 7), second = handle_on(other, 7);
    opened = Trans_Insert_New(first);
    ASSERT_NE(opened, nullptr);
    EXPECT_EQ(opened->script, nullptr);
    EXPECT_EQ(con->handles.count(), 1);

    // Every connection can open one after the client has ended the handle, although that is still open in its worker's table.
    EXPECT_TRUE(Trans_Doom(*first));
    EXPECT_FALSE(Trans_Doom(*first));
    EXPECT_NE(Trans_Insert_New(second), nullptr);
    Trans_Free(*first);
    EXPECT_EQ(Trans_Find2(7), second);

    // A handle that has ended before it is open needs no free id.
    const auto request = fetch();
    EXPECT_EQ(Trans_Insert_New(handle_on(con, 7), request.get()), nullptr);
    request->has_ended = true;
    opened = Trans_Insert_New(handle_on(con, 7), request.get());
    ASSERT_NE(opened, nullptr);
    EXPECT_TRUE(opened->Det->Doomed);
    EXPECT_EQ(Trans_Find2(7), second);

    // No request waits for a worker that has ended, and the ids of its handles can be used again.
    Connect_Ending(*other);
    EXPECT_EQ(Trans_Find2(7), nullptr);
    EXPECT_NE(Trans_Insert_New(handle_on(con, 7)), nullptr);
    End_Worker(*other);
    EXPECT_NE(Trans_Find2(7), nullptr);
    End_Worker(*con);
    EXPECT_EQ(Trans_Find2(7), nullptr);
}

// Times that an edit has written stand for other times when the zone of the database has changed.
TEST(Handles, LoseResultsWithEditedTimesWhenTheZoneChanges) {
    using global::TUNIVALKIND;
    Plant plant;
    const auto con = plant.con(-1);
    TOPENHANDLE& handle = *Trans_Insert_New(handle_on(con, 7));
    const auto define = [&](bool times_in_utc, std::int32_t utc_offset) {
        TDBDEFINITION definition = *plant.database->definition.get();
        definition.connection.times_in_utc = times_in_utc;
        definition.connection.utc_offset = utc_offset;
        plant.database->definition.set(std::move(definition));
    };
    const auto is_lost = [&](TUNIVALKIND edited) {
        handle.browser = std::make_unique<TBROWSERSTATE>();
        handle.browser->select = std::make_unique<nrstruct_sql::TSELECTSTMT>();
        handle.browser->notes.change(1, true).values[2] = global::TUNIVALELEM(edited);
        Begin_Request(*con);
        return handle.browser->select->is_closed;
    };
    const std::int32_t offset = nrcalendar::Local_Offset(), shift = nrcalendar::Summer_Time_Shift();
    is_lost(TUNIVALKIND::TMA);
    EXPECT_FALSE(is_lost(TUNIVALKIND::TMA));
    nrcalendar::Set_Local_Offsets(offset + 3600, shift); // by another kernel
    EXPECT_TRUE(is_lost(TUNIVALKIND::TMA));
    nrcalendar::Set_Local_Offsets(offset + 3600, shift + 3600);
    EXPECT_TRUE(is_lost(TUNIVALKIND::TMA));
    define(true, 5);
    EXPECT_TRUE(is_lost(TUNIVALKIND::TMA));
    nrcalendar::Set_Local_Offsets(offset, shift);
    EXPECT_FALSE(is_lost(TUNIVALKIND::TMA));
    define(true, 6);
    EXPECT_FALSE(is_lost(TUNIVALKIND::TXT));
}

TEST(Handles, EndWithTheirDatabaseTransaction) {
    Plant plant;
    const auto con = plant.con(40), pool = plant.con(-1, 2);
    const auto transaction =
        std::make_shared<TTRANSDETAIL>(THANDLEFACTS{.id = 40, .kind = THANDLEKIND::TRANSACTION, .dbTransId = 40}, con);
    Trans_Insert_New(transaction);
    for (const std::int32_t id : {43, 41}) Trans_Insert_New(handle_on(con, id));
    Trans_Insert_New(handle_on(pool, 42));
    EXPECT_TRUE(Trans_Find2(41)->is_in_transaction());
    EXPECT_FALSE(Trans_Find2(42)->is_in_transaction());
    EXPECT_EQ(Trans_Insert_New(handle_on(con, 40)), nullptr) << "the transaction must keep its handle";

    EXPECT_TRUE(Trans_Doom(*transaction));
    Trans_Insert_New(handle_on(con, 44)); // its request was already in the queue
    EXPECT_EQ(ids(Trans_Apply([](const TTRANSDETAIL& handle) { return handle.Doomed.load(); })), (std::vector{40, 41, 43, 44}));
    End_Worker(*con);
    End_Worker(*pool);
    EXPECT_TRUE(Trans_Apply([](const TTRANSDETAIL&) { return true; }).empty());
}

TEST(Handles, LeaveTheirHistoryInTheActionMonitor) {
    const TemporaryDirectory directory;
    Plant plant;
    const auto con = plant.con(-1);
    Monitor_Trans_Start(60);
    const auto handle = handle_on(con, 7);
    Trans_Insert_New(handle);
    Trans_Find2(7);
    const std::string open = directory / "open";
    EXPECT_TRUE(Monitor_Trans_Dump(7, open));
    Trans_Free(*handle);
    EXPECT_TRUE(Monitor_Trans_Dump(7, directory / "closed"));
    EXPECT_EQ(Trans_Find2(8), nullptr); // ends the entry of an unknown handle at once
    EXPECT_TRUE(Monitor_Trans_Dump(0, directory / "all"));
    Monitor_Trans_Stop();
    Monitor_Trans_Reset();
    const std::string history = content_of(open);
    std::size_t place = 0;
    for (const std::string_view text : {"Find1 (FALSE)", "New (", "Insert", "Find2 (TRUE)"}) {
        place = history.find(text, place);
        EXPECT_NE(place, history.npos) << text << " in " << history;
    }
    EXPECT_EQ(content_of(directory / "closed").find("Find2"), std::string::npos); // the handle's entry has ended
    EXPECT_NE(content_of(directory / "all").find(" : 0 transaction(s)"), std::string::npos) << content_of(directory / "all");
}

TEST(Connections, GetFreeIds) {
    Plant plant;
    const auto con = plant.con(5, 3);
    plant.con(-3);
    plant.con(-1'000'000);
    plant.con(-1);
    EXPECT_EQ(Unique_Pool_Key(*plant.database, 0), -2);
    EXPECT_EQ(Unique_Pool_Key(*plant.database, 3), -4);
    EXPECT_EQ(Unique_Pool_Key(*plant.database, -3), -4);
    EXPECT_EQ(Unique_Pool_Key(*plant.database, 1'000'000), -2);

    EXPECT_FALSE(Change_Connect_Id(*con, -3));
    EXPECT_EQ(con->connect_id, 5);
    EXPECT_TRUE(Change_Connect_Id(*con, -4));
    EXPECT_EQ(connect_ids(*plant.database), (std::vector{-1'000'000, -4, -3, -1}));

    Connect_Ending(*con);
    Connect_Ending(*con);
    EXPECT_EQ(con->state, TCONNECTSTATE::ZOMBIE);
    EXPECT_EQ(connect_ids(*plant.database), (std::vector{-1'000'000, -3, -1}));
}

TEST(Connections, HaveTheSettingsOfTheirDatabaseOrTheirOwn) {
    Plant plant("MR=50;debug");
    const auto con = plant.con(40, 3);
    EXPECT_EQ(std::string_view(con->name), "con 3:");
    EXPECT_FALSE(con->auto_commit);
    EXPECT_EQ(con->parameters().MR, 50);

    TDBDEFINITION changed = *plant.database->definition.get();
    changed.connection.utc_offset = 2;
    changed.parameters.DEBUG = false;
    plant.database->definition.set(std::move(changed));
    con->Task_NTC = true;
    Begin_Request(*con);
    EXPECT_TRUE(con->busy);
    EXPECT_TRUE(con->auto_commit);
    EXPECT_FALSE(con->debug);
    EXPECT_EQ(con->utc_offset, 2);
    Reset_Request_State(*con);
    EXPECT_FALSE(con->busy);

    const TCONDETAIL independent(
        {.database = Independent_Db(), .number = 4, .connect_id = 7, .connect_string = "DSN=plant;PWD=secret;MR=9;LO=1"});
    EXPECT_EQ(std::string_view(independent.name), "DSN=plant:");
    EXPECT_EQ(std::string_view(independent.label), "Indep# 4");
    EXPECT_TRUE(independent.auto_commit);
    EXPECT_EQ(independent.parameters().MR, 9);
    EXPECT_EQ(std::string_view(independent.login().password), "secret");
}
