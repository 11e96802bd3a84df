// Test fixture with databases that use the scripted driver, and a stand-in kernel that gets the answers.
#pragma once

#include <functional>
#include <future>
#include <string>
#include <string_view>
#include <utility>

#include "client/dispatch/message_queue.h"
#include "messages/m-db/answers.h"
#include "messages/m/roots.h"
#include "quillon/worker/executors.h"
#include "quillon/worker/worker.h"
#include "tests/client/connection/connection_run.h"
#include "tests/odbc/data_sources.h"
#include "tests/quillon/databases/end_workers.h"

// An executor that only answers that the request has reached a connection.
template <class Message, class Answer>
void greet(utility::Worker& worker, const Message& request, utility::TMSGQUEUEEL&) {
    if (worker.make_ready() != utility::Readiness::ready)
        return worker.refuse_with_sql_error(mess32::TRESULTCODE::DATABASE_OPEN_ERROR);
    const utility::Refusal success{.result = mess32::TRESULTCODE::OK, .text = std::string(worker.con.name)};
    worker.answer(utility::Status_Answer<Answer>(request.TransactId, success, mess32::TTRANSSTATUS::TR_SUCCESS));
}

class DatabasesRun : public ConnectionRun {
protected:
    using TRESULTCODE = mess32::TRESULTCODE;

    DatabasesRun() {
        data_sources();
        utility::Set_Worker_Executors();
        utility::Set_Executor<m::db::CSQL_CONNECTMSG, greet<m::db::CSQL_CONNECTMSG, m::db::CSQL_ANSCONNECTMSG>>();
        EXPECT_EQ(connect(kernel), ipc::TCONNECTRESULT::CROK);
        kernel.wait_for<m::CCONNECTMESS>();
        settle(kernel);
    }

    // Runs the step on the thread that handles all messages, and waits until it has finished.
    static void on_message_thread(std::function<void()> step) {
        struct Step : runnableaction::CRUNNABLEACTION {
            explicit Step(std::function<void()> body) : task(std::move(body)) {}
            void Run() override { task(); }
            std::packaged_task<void()> task;
        };
        const auto action = std::make_shared<Step>(std::move(step));
        client::Post_Runnable_Action(action);
        action->task.get_future().get();
    }

    TRESULTCODE result_of(std::int32_t id) {
        return kernel.wait_for<m::CTRANSSTATUS>([&](const m::CTRANSSTATUS& answer) { return answer.status.TID == id; })
            ->status.result;
    }
    void expect_no_more_answers() {
        settle(kernel);
        EXPECT_EQ(kernel.next<m::CTRANSSTATUS>(), nullptr);
    }

    stand_in::Kernel kernel;
};
