// Test fixture for the requests of a script: a worker executes them one by one, and the test compares the answers.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "foundation/text/numbers/image.h"
#include "quillon/script/executors.h"
#include "tests/odbc/script.h"
#include "tests/quillon/worker/worker_run.h"

class ScriptRun : public WorkerRun {
protected:
    static constexpr std::int32_t handle = 7;
    using Kinds = std::vector<global::TUNIVALKIND>;

    ScriptRun() { utility::Set_Script_Executors(); }

    // --- requests

    static std::unique_ptr<m::db::CSQL_CONNECTMSG> connect_request(std::int32_t id = handle) {
        auto message = std::make_unique<m::db::CSQL_CONNECTMSG>();
        message->TransactId = id;
        message->DbTableId = 1;
        message->Comment = "Report 3";
        return message;
    }
    static std::unique_ptr<m::db::CSQL_EXECDIRECT> exec(std::string text) {
        auto message = on_handle<m::db::CSQL_EXECDIRECT>();
        message->Statement = std::move(text);
        return message;
    }
    static std::unique_ptr<m::db::CSQL_EXECPROC> call(std::string text, const Row& parameters) {
        auto message = on_handle<m::db::CSQL_EXECPROC>();
        message->Statement = std::move(text);
        message->procParams = record_of({parameters});
        return message;
    }
    static std::unique_ptr<m::db::CSQL_PREPARE> prepare(std::string text, const Kinds& columns, bool has_parameters) {
        auto message = on_handle<m::db::CSQL_PREPARE>();
        message->Statement = std::move(text);
        message->colKinds = columns;
        message->bBindIn = has_parameters;
        return message;
    }
    static std::unique_ptr<m::db::CSQL_BINDIN> bind(const Row& values) {
        auto message = on_handle<m::db::CSQL_BINDIN>();
        message->bindValues = record_of({values});
        return message;
    }
    static std::unique_ptr<m::db::CSQL_FETCH> fetch(std::int32_t rows) {
        auto message = on_handle<m::db::CSQL_FETCH>();
        message->MaxRows = rows;
        return message;
    }
    static std::unique_ptr<m::db::CSQL_SELECTMSG> select(std::string text, const Kinds& columns, std::int32_t rows) {
        auto message = std::make_unique<m::db::CSQL_SELECTMSG>();
        message->TransactId = next_id();
        message->DbTableId = 1;
        message->Statement = std::move(text);
        message->colKinds = columns;
        message->MaxRows = rows;
        return message;
    }
    static std::unique_ptr<m::db::CSTARTDBTRANSACTION> start(std::int32_t id) {
        auto message = std::make_unique<m::db::CSTARTDBTRANSACTION>();
        message->TransactId = id;
        message->Comment = "Batch";
        return message;
    }
    static std::unique_ptr<m::db::CDBTRANSACTIONCONTROL> control(std::int32_t transaction, m::db::TDBTRANSCONTROL what) {
        auto message = std::make_unique<m::db::CDBTRANSACTIONCONTROL>();
        message->dbTransId = transaction;
        message->TransactId = next_id();
        message->control = what;
        return message;
    }
    static constexpr auto commit = m::db::TDBTRANSCONTROL::DBTRANS_COMMIT;
    static constexpr auto rollback = m::db::TDBTRANSCONTROL::DBTRANS_ROLLBACK;

    // --- answers

    std::unique_ptr<m::CTRANSSTATUS> answer_to(utility::Worker& worker, std::unique_ptr<m::CMESSAGE> request,
                                               const std::shared_ptr<utility::TTABLEDETAIL>& table = nullptr) {
        auto element = std::make_unique<utility::TMSGQUEUEEL>(std::move(request));
        element->table = table;
        const std::int32_t id = element->fields().TransactId;
        serve(worker, std::move(element));
        return kernel.wait_for<m::CTRANSSTATUS>([&](const m::CTRANSSTATUS& answer) { return answer.status.TID == id; });
    }
    // The answer as a text: "OK 3" when it has a number of rows, "OK [INT 1, TXT 'x'] [INT 2, TXT null]" when it has rows.
    std::string answered(utility::Worker& worker, std::unique_ptr<m::CMESSAGE> request,
                         const std::shared_ptr<utility::TTABLEDETAIL>& table = nullptr) {
        const auto answer = answer_to(worker, std::move(request), table);
        std::string text(enumeration::image(answer->status.result));
        if (const auto* executed = dynamic_cast<const m::db::CSQL_ANSEXECDIRECT*>(answer.get()))
            text += number::image(executed->RowCount);
        if (const auto* read = dynamic_cast<const m::db::CDB_ANSREADMSG*>(answer.get())) {
            EXPECT_EQ(read->counter, m::db::CDB_ANSREADMSG::last_block);
            for (const std::string& row : shown(read->Rows.Get_Value())) text += " [" + row + "]";
        }
        return text;
    }

private:
    static std::int32_t next_id() {
        static std::int32_t last = 1000;
        return ++last;
    }
    template <class Message>
    static std::unique_ptr<Message> on_handle() {
        auto message = std::make_unique<Message>();
        message->Handle = handle;
        message->TransactId = next_id();
        return message;
    }
};
