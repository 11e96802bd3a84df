// Test fixture for workers. The test's own thread executes requests one by one, with the scripted driver, and a stand-in kernel
// gets the answers.
#pragma once

#include <algorithm>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "messages/m-db/answers.h"
#include "messages/m/roots.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/worker/close.h"
#include "quillon/worker/executors.h"
#include "quillon/worker/worker.h"
#include "tests/client/connection/connection_run.h"
#include "tests/odbc/data_sources.h"
#include "tests/quillon/state/records.h"

// An executor like those of script requests. A test can put one of two words into the request's comment: with "forget" there is
// no answer, and with "raise" the executor throws an exception.
inline void execute_statement(utility::Worker& worker, const m::db::CSQL_EXECDIRECT& request, utility::TMSGQUEUEEL&) {
    using namespace utility;
    using mess32::TRESULTCODE;
    if (request.Comment == "forget") return;
    TOPENHANDLE* const handle = worker.handle();
    if (!handle) return worker.refuse({.result = TRESULTCODE::OBJECT_NOT_FOUND});
    if (!worker.is_ready_for(*handle, TCONTEXTKIND::SQL_EXEC_DIRECT))
        return worker.refuse_with_sql_error(TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
    const auto executed = ExecDirect(request.Statement, worker.con, worker.caller());
    if (request.Comment == "raise") throw errors::RANGE_ERROR("no such control");
    if (!executed.success) return worker.refuse(worker.failure(AfterRepair::ordinary_error));
    worker.answer(Status_Answer<m::db::CSQL_ANSEXECDIRECT>(request.TransactId, {.result = TRESULTCODE::OK},
                                                           mess32::TTRANSSTATUS::TR_SUCCESS));
}

class WorkerRun : public ConnectionRun {
protected:
    using TRESULTCODE = mess32::TRESULTCODE;
    using Lines = std::vector<std::string>;

    WorkerRun() {
        data_sources();
        utility::Set_Worker_Executors();
        utility::Set_Executor<m::db::CSQL_EXECDIRECT, execute_statement>();
        utility::pause_after_failure = std::chrono::milliseconds(0);
        utility::pause_while_off = std::chrono::milliseconds(1);
        EXPECT_EQ(connect(kernel), ipc::TCONNECTRESULT::CROK);
        kernel.wait_for<m::CCONNECTMESS>();
        settle(kernel);
        define("");
    }

    void define(std::string_view parameters, std::string_view data_source = "scripted") {
        utility::TDBDEFINITION definition = *plant.database->definition.get();
        definition.connection.data_source = krvu::sbutf8::BOUNDED_32(data_source);
        definition.parameters = utility::Parse_Db_Params(parameters);
        plant.database->definition.set(std::move(definition));
    }

    // Opens a handle as the executors of connect requests do.
    static void open_handle(utility::Worker& worker, std::int32_t id) {
        utility::Trans_Insert_New(handle_on(worker.shared_con, id));
    }

    static std::unique_ptr<utility::TMSGQUEUEEL> statement(std::int32_t id, std::int32_t handle, std::string comment = {},
                                                           std::string text = "UPDATE t") {
        auto message = std::make_unique<m::db::CSQL_EXECDIRECT>();
        message->Handle = handle;
        message->TransactId = id;
        message->Statement = std::move(text);
        message->Comment = std::move(comment);
        return std::make_unique<utility::TMSGQUEUEEL>(std::move(message));
    }
    static std::unique_ptr<utility::TMSGQUEUEEL> end_of(std::int32_t handle) {
        auto message = std::make_unique<m::CTRANSSTATUS>();
        message->status.TID = handle;
        return std::make_unique<utility::TMSGQUEUEEL>(std::move(message));
    }

    // Executes a request as the worker's thread does.
    static void serve(utility::Worker& worker, std::unique_ptr<utility::TMSGQUEUEEL> request) {
        worker.execute(*request);
        worker.After_Request();
    }
    TRESULTCODE result_of(std::int32_t id) {
        return kernel.wait_for<m::CTRANSSTATUS>([&](const m::CTRANSSTATUS& answer) { return answer.status.TID == id; })
            ->status.result;
    }
    TRESULTCODE served(utility::Worker& worker, std::int32_t id, std::int32_t handle) {
        serve(worker, statement(id, handle));
        return result_of(id);
    }
    // Checks that no further answers have been sent.
    void expect_no_more_answers() {
        settle(kernel);
        EXPECT_EQ(kernel.next<m::CTRANSSTATUS>(), nullptr);
    }

    // The log lines about the worker's connection, without the text before the first ":".
    static Lines log_lines() {
        Lines result;
        for (const std::string& line : WrittenLines::take()) {
            const std::size_t at = line.find(":");
            if (line.starts_with("D Db PLANT con")) result.push_back(line.substr(at + 1));
        }
        return result;
    }

    stand_in::Kernel kernel;
    Plant plant;
};
