// Test fixture in which the kernel sends requests and definitions, as it does to the whole program. The workers do not execute
// a request, but describe in the answer what they would do.
#pragma once

#include <concepts>
#include <optional>
#include <string>
#include <string_view>

#include "messages/m-d/database.h"
#include "messages/m-o/browser.h"
#include "messages/m-o/notices.h"
#include "messages/m-o/values.h"
#include "quillon/intake/handlers.h"
#include "quillon/state/process_state.h"
#include "tests/quillon/databases/databases_run.h"

// The kind of handle that this message opens, if any. The handle gets the id of the request.
template <class Message>
std::optional<utility::THANDLEKIND> opens() {
    using enum utility::THANDLEKIND;
    if (std::same_as<Message, m::db::CSQL_CONNECTMSG>) return SQL_DATABASE;
    if (std::same_as<Message, m::db::CDB_CONNECTMSG>) return TABLE;
    if (std::same_as<Message, m::db::CPG_CONNECTMSG>) return PAGE;
    if (std::same_as<Message, m::o::CGETDBP>) return BROWSER;
    return std::nullopt;
}

// "con 1: SQL_FETCH handle 7 table 600": The handle and the table are named only if the request has them.
template <class Message>
void tell(utility::Worker& worker, const Message&, utility::TMSGQUEUEEL& request) {
    if (const auto kind = opens<Message>()) {
        worker.open_handle({.id = request.fields().TransactId,
                            .kind = *kind,
                            .dbTransId = worker.con.connect_id,
                            .table = *kind == utility::THANDLEKIND::SQL_DATABASE ? nullptr : request.table,
                            .browser_mark = *kind == utility::THANDLEKIND::BROWSER ? 7 : 0});
    }
    std::string text = std::string(worker.con.name) + " " + std::string(enumeration::image(request.kind));
    if (request.handle) text += " handle " + std::to_string(request.handle->id);
    if (request.table) text += " table " + std::to_string(request.table->id);
    const utility::Refusal success{.result = mess32::TRESULTCODE::OK, .text = text};
    worker.answer(
        utility::Status_Answer<m::CTRANSSTATUS>(request.fields().TransactId, success, mess32::TTRANSSTATUS::TR_SUCCESS));
}

template <class... Messages>
void let_tell() {
    (utility::Set_Executor<Messages, tell<Messages>>(), ...);
}

class IntakeRun : public DatabasesRun {
protected:
    IntakeRun() {
        using namespace m::db;
        let_tell<CSQL_CONNECTMSG, CSQL_SELECTMSG, CSQL_PREPARE, CSQL_BINDIN, CSQL_FETCH, CSQL_EXECDIRECT, CSQL_EXECPROC,
                 CDBTRANSACTIONCONTROL, CDB_CONNECTMSG, CDB_CTRLMSG, CPG_CONNECTMSG, CPG_CTRLMSG, CDB_BLOB_CTRLMSG,
                 m::o::CGETDBP, m::o::CDBPCTRL, m::o::DBSNV>();
        on_message_thread([] { handlers::Register_Process_Handlers(); });
        define_database(plant, "NTC=1"); // all requests use one connection
        define_table(table, plant, utility::TTABLEDEFINITION::read_and_write);
    }
    ~IntakeRun() override {
        utility::Redundancy_State = mess32::TRDSTATE::RS_HS;
        client::Process_Hook = nullptr;
        utility::databases().Iterate([&](const utility::CDB_CONNECTOBJ& element) { ending.push_back(element.Det); });
        for (const auto& database : ending) end_workers(*database);
        utility::databases().Clear();
        utility::tables().Clear();
    }

    void define_database(std::uint32_t id, std::string_view parameters) {
        m::d::CDB_CONNECTDEFMSG message;
        message.object.item.object_id = id;
        message.object.item.object_name = krvu::sbutf8::BOUNDED_64("PLANT" + std::to_string(id));
        message.connection.data_source = "scripted";
        message.connection.parameters = krvu::sbutf8::BOUNDED_80(parameters);
        kernel.send(message);
    }
    void define_table(std::uint32_t id, std::uint32_t database, std::uint8_t access_right) {
        m::d::CDB_TABLEMSG message;
        message.object.item.object_id = id;
        message.object.item.object_name = krvu::sbutf8::BOUNDED_64("TABLE" + std::to_string(id));
        message.object.item.database_id = database;
        message.table.access_right = access_right;
        kernel.send(message);
    }

    // Sends a request with the id 7, and returns the worker's description of it or, after a refusal, a text such as
    // "M.CTRANSSTATUS TR_ERROR OBJECT_NOT_FOUND".
    std::string answer_to(const m::CMESSAGE& request) {
        kernel.send(request);
        const auto answer = kernel.wait_for<m::CTRANSSTATUS>();
        EXPECT_EQ(answer->status.TID, 7);
        if (!answer->status.text.empty()) return answer->status.text;
        return std::string(messages::External_Name(*answer)) + " " + enumeration::image_or_number(answer->status.status) + " " +
               enumeration::image_or_number(answer->status.result);
    }

    static constexpr std::uint32_t plant = 500, table = 600, nobody = 999;

private:
    std::vector<std::shared_ptr<utility::TDBDETAIL>> ending;
};

// Makes a request with the id 7.
template <class Message>
Message request(auto&&... change) {
    Message message;
    if constexpr (requires { message.ctrlData; }) {
        message.ctrlData.TransactId = 7;
    } else if constexpr (requires { message.TransactId; }) {
        message.TransactId = 7;
    }
    (change(message), ...);
    return message;
}
