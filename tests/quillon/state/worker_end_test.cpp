// A worker ends while clients use its connection. Every request that waits must get an answer, and no handle or statement may
// be left.
#include <gtest/gtest.h>

#include <map>
#include <thread>

#include "messages/m-db/answers.h"
#include "quillon/nrstruct_sql/login.h"
#include "quillon/nrstruct_sql/statement.h"
#include "quillon/state/queued_request.h"
#include "tests/client/connection/connection_run.h"
#include "tests/odbc/data_sources.h"
#include "tests/quillon/state/records.h"

using namespace utility;
using mess32::TRESULTCODE;

namespace {

template <class Request>
std::unique_ptr<TMSGQUEUEEL> request(std::int32_t id) {
    auto message = std::make_unique<Request>();
    message->TransactId = id;
    return std::make_unique<TMSGQUEUEEL>(std::move(message));
}

class WorkerEnd : public ConnectionRun {
protected:
    WorkerEnd() {
        data_sources();
        EXPECT_EQ(connect(kernel), ipc::TCONNECTRESULT::CROK);
        kernel.wait_for<m::CCONNECTMESS>();
        settle(kernel);
    }

    // Opens a handle with a statement. The statement must be freed before the connection closes.
    static void open_handle(const std::shared_ptr<TCONDETAIL>& con, std::int32_t id) {
        TOPENHANDLE* const handle = Trans_Insert_New(handle_on(con, id));
        handle->script = std::make_unique<nrstruct_sql::TSCRIPTSTMT>();
        EXPECT_EQ(nrstruct_sql::MyAllocStmt(*con, handle->script->statement), SQL_SUCCESS);
    }

    // Queues a request as the intake does. The worker may end at any moment.
    static void ask(std::int32_t handle_id, std::unique_ptr<TMSGQUEUEEL> element) {
        element->handle = Trans_Find2(handle_id);
        if (element->handle && Queue_Request(*element->handle->con, element)) return;
        Refuse(*element->message, {.result = TRESULTCODE::OBJECT_NOT_FOUND});
    }

    std::map<std::int32_t, TRESULTCODE> answers(std::size_t count) {
        std::map<std::int32_t, TRESULTCODE> results;
        while (results.size() < count) {
            const auto answer = kernel.wait_for<m::CTRANSSTATUS>();
            EXPECT_TRUE(results.emplace(answer->status.TID, answer->status.result).second) << answer->status.TID;
        }
        return results;
    }

    stand_in::Kernel kernel;
};

} // namespace

TEST_F(WorkerEnd, AnswersEverybodyOnce) {
    Plant plant;
    int in_time = 0;
    for (int round = 0; round < 40; ++round) {
        std::weak_ptr<TCONDETAIL> weak_con;
        {
            const auto con = plant.con(-1);
            weak_con = con;
            std::thread opening([&] {
                EXPECT_TRUE(OpenDatabase("scripted", *con, "", "", "opening", false));
                open_handle(con, 101);
                open_handle(con, 102);
            });
            opening.join();
            ask(101, request<m::db::CSQL_FETCH>(1));
            ask(102, request<m::db::CSQL_EXECDIRECT>(2));
            auto refresh = request<m::db::CREFRESHTAB>(0);
            refresh->refresh = std::make_shared<TREFRESHBATCH>(3, "a refresh", 12);
            ask(101, std::move(refresh));

            const auto late = [&] { ask(102, request<m::db::CSQL_PREPARE>(4)); };
            const auto ending = [&] {
                End_Worker(*con);
                EXPECT_TRUE(con->statements.empty());
                CloseDatabase(*con, false);
            };
            // The two threads start in alternating order.
            std::jthread first, second;
            if (round % 2 == 0) first = std::jthread(late);
            second = std::jthread(ending);
            if (round % 2 == 1) first = std::jthread(late);
        }
        const auto results = answers(4);
        EXPECT_EQ(results.at(1), TRESULTCODE::QLN_OFF);
        EXPECT_EQ(results.at(2), TRESULTCODE::QLN_OFF);
        EXPECT_EQ(results.at(3), TRESULTCODE::OK);
        if (results.at(4) != TRESULTCODE::OBJECT_NOT_FOUND) {
            EXPECT_EQ(results.at(4), TRESULTCODE::QLN_OFF);
            ++in_time;
        }
        EXPECT_TRUE(weak_con.expired());
        EXPECT_EQ(Trans_Find2(101), nullptr);
        EXPECT_TRUE(plant.database->connects.Is_Empty());
    }
    RecordProperty("last_requests_in_time", in_time);
    settle(kernel);
    EXPECT_EQ(kernel.next<m::CTRANSSTATUS>(), nullptr);
}
