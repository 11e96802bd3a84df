// Requests that wait for a connection of their database.
#include "quillon/databases/waiting_line.h"

#include "process/arguments/arguments.h"
#include "process/threads/periodic_actions.h"
#include "quillon/state/process_state.h"
#include "tests/quillon/databases/databases_run.h"
#include "tests/quillon/state/records.h"

using namespace utility;

namespace {

class WaitingLine : public DatabasesRun {
protected:
    WaitingLine() {
        periodic_actions::pause = std::chrono::milliseconds(1);
        arguments::Free_Connection_Attempts = 1'000'000;
    }
    ~WaitingLine() override {
        end_workers(*plant.database);
        periodic_actions::pause = std::chrono::seconds(1);
        arguments::Free_Connection_Attempts = 0;
    }

    void queue(std::unique_ptr<m::CMESSAGE> message, std::int32_t dbTransId, bool begins_transaction) {
        auto request = std::make_unique<TMSGQUEUEEL>(std::move(message));
        on_message_thread([&] {
            Queue_To_Database({.database = plant.database, .dbTransId = dbTransId, .begins_transaction = begins_transaction},
                              request);
        });
        EXPECT_EQ(request, nullptr);
    }
    void start(std::int32_t id) {
        auto message = std::make_unique<m::db::CSTARTDBTRANSACTION>();
        message->TransactId = id;
        queue(std::move(message), id, true);
    }
    void work(std::int32_t id, std::int32_t dbTransId) {
        auto message = std::make_unique<m::db::CSQL_CONNECTMSG>();
        message->TransactId = id;
        queue(std::move(message), dbTransId, false);
    }
    static void end(std::int32_t id) {
        const auto handle = Trans_Find2(id);
        ASSERT_NE(handle, nullptr);
        auto message = std::make_unique<m::CTRANSSTATUS>();
        message->status.TID = id;
        auto request = std::make_unique<TMSGQUEUEEL>(std::move(message));
        EXPECT_TRUE(Queue_Request(*handle->con, request));
    }

    Plant plant{"MAX=3;CLOSE=-1", 500, "scripted"};
};

} // namespace

TEST_F(WaitingLine, MovesOnWhenAConnectionIsFree) {
    for (const std::int32_t id : {40, 41}) {
        start(id);
        EXPECT_EQ(result_of(id), TRESULTCODE::OK);
    }
    start(42);
    start(43);
    work(50, 42); // in a transaction that has not begun yet, so it waits
    work(51, 40); // in a transaction that has begun
    EXPECT_EQ(result_of(51), TRESULTCODE::OK);
    work(52, 0); // outside transactions, for which the third connection is reserved
    EXPECT_EQ(result_of(52), TRESULTCODE::OK);
    expect_no_more_answers();

    end(40);
    EXPECT_EQ(result_of(42), TRESULTCODE::OK);
    EXPECT_EQ(result_of(50), TRESULTCODE::OK);
    expect_no_more_answers();
    end(41);
    EXPECT_EQ(result_of(43), TRESULTCODE::OK);
}

TEST_F(WaitingLine, RefusesWhatTimeDoesNotCure) {
    work(50, 99);
    EXPECT_EQ(result_of(50), TRESULTCODE::QLN_SEQUENCE_ERROR);
    start(0);
    EXPECT_EQ(result_of(0), TRESULTCODE::QLN_SEQUENCE_ERROR);

    for (const std::int32_t id : {40, 41}) start(id);
    for (const std::int32_t id : {40, 41}) EXPECT_EQ(result_of(id), TRESULTCODE::OK);
    start(42);
    start(43);
    work(51, 43);
    arguments::Free_Connection_Attempts = 3;
    EXPECT_EQ(result_of(42), TRESULTCODE::QLN_MAX_CONNECTIONS);
    EXPECT_EQ(result_of(43), TRESULTCODE::QLN_MAX_CONNECTIONS);
    EXPECT_EQ(result_of(51), TRESULTCODE::QLN_SEQUENCE_ERROR);

    arguments::Free_Connection_Attempts = 1'000'000;
    start(44);
    Redundancy_State = mess32::TRDSTATE::RS_SBS;
    EXPECT_EQ(result_of(44), TRESULTCODE::QLN_MAX_CONNECTIONS);
    Redundancy_State = mess32::TRDSTATE::RS_HS;
    expect_no_more_answers();
}
