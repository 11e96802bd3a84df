#include "quillon/state/request_table.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "base/errors.h"
#include "messages/core/class_registry.h"
#include "messages/m-db/answers.h"
#include "messages/m-o/browser.h"
#include "messages/m-o/notices.h"
#include "messages/m-o/values.h"
#include "messages/m/connection.h"
#include "process/threads/last_sql_error.h"
#include "quillon/state/worker_position.h"
#include "tests/client/dispatch/processing_run.h"

using namespace utility;
using namespace m::db;
using enum mess32::TRESULTCODE;
using mess32::TRESULTCODE;

namespace {

// An answer as a text: "M.CTRANSSTATUS 7 TR_ERROR OBJECT_NOT_FOUND 12" is the class, the content and the priority.
std::string shown(const Answer& answer) {
    std::string text(messages::External_Name(*answer.message));
    if (const auto* status = dynamic_cast<const m::CTRANSSTATUS*>(answer.message.get())) {
        text += " " + std::to_string(status->status.TID) + " " + std::string(enumeration::image(status->status.status)) + " " +
                std::string(enumeration::image(status->status.result));
        if (status->status.ExtErrorCode != 0)
            text += " " + std::to_string(status->status.ExtErrorCode) + " " + status->status.text;
    }
    if (const auto* error = dynamic_cast<const m::o::CERRCODERESP*>(answer.message.get()))
        text += " " + std::to_string(error->ObjID) + " '" + std::string(std::string_view(error->object_name)) + "' " +
                std::string(enumeration::image(error->Error));
    if (const auto* page = dynamic_cast<const m::o::DBNV*>(answer.message.get())) text += " " + std::to_string(page->id);
    text += " " + std::to_string(answer.priority);
    if (answer.receiver != 0) text += " to " + std::to_string(answer.receiver);
    return text;
}

Texts refused(const m::CMESSAGE& request, const Refusal& refusal) {
    Texts texts;
    for (const Answer& answer : Find_Request(request)->refuse(request, refusal)) texts.push_back(shown(answer));
    return texts;
}

// A request with the priority 12 and this id.
template <class Request>
Request made(std::int32_t id = 7) {
    Request request;
    request.header.priority = 12;
    if constexpr (requires { request.TransactId; }) request.TransactId = id;
    if constexpr (requires { request.ctrlData; }) request.ctrlData.TransactId = id;
    if constexpr (requires { request.User; }) request.User = 5;
    if constexpr (requires { request.TableId; }) request.TableId = 300;
    return request;
}

template <class Request>
void expect(TRESULTCODE result, const Texts& answers, const Texts& answers_to_0) {
    EXPECT_EQ(refused(made<Request>(), {.result = result}), answers) << typeid(Request).name();
    EXPECT_EQ(refused(made<Request>(0), {.result = result}), answers_to_0) << typeid(Request).name();
}

class RequestTable : public ProcessingRun {};

} // namespace

TEST_F(RequestTable, RefusesEachClassInItsOwnWay) {
    const Texts nothing;
    expect<CSQL_PREPARE>(OBJECT_NOT_FOUND, {"M.CTRANSSTATUS 7 TR_ERROR OBJECT_NOT_FOUND 12"},
                         {"M.CTRANSSTATUS 0 TR_ERROR OBJECT_NOT_FOUND 12"});
    expect<CSQL_EXECPROC>(OK, {"M.CTRANSSTATUS 7 TR_ERROR OK 12"}, {"M.CTRANSSTATUS 0 TR_ERROR OK 12"});
    expect<CSQL_EXECDIRECT>(OK, {"M.CTRANSSTATUS 7 TR_ERROR OK 12"}, {"M.CTRANSSTATUS 0 TR_ERROR OK 12"});
    expect<CSQL_BINDIN>(OBJECT_NOT_FOUND, {"M.CTRANSSTATUS 7 TR_ERROR OBJECT_NOT_FOUND 12"},
                        {"M.CTRANSSTATUS 0 TR_ERROR OBJECT_NOT_FOUND 12"});
    expect<CSQL_FETCH>(OK, {"M.DB.CDB_ANSREADMSG 7 TR_ERROR OK 12"}, {"M.DB.CDB_ANSREADMSG 0 TR_ERROR OK 12"});
    expect<CSQL_CLOSE>(OK, nothing, nothing);
    expect<CDBTRANSACTIONCONTROL>(OBJECT_NOT_FOUND, {"M.CTRANSSTATUS 7 TR_ERROR OBJECT_NOT_FOUND 12"},
                                  {"M.CTRANSSTATUS 0 TR_ERROR OBJECT_NOT_FOUND 12"});
    expect<CSTARTDBTRANSACTION>(QLN_MAX_CONNECTIONS, {"M.DB.CSTARTDBTRANSACTIONANS 7 TR_ERROR QLN_MAX_CONNECTIONS 12"},
                                {"M.DB.CSTARTDBTRANSACTIONANS 0 TR_ERROR QLN_MAX_CONNECTIONS 12"});
    expect<CPG_CONNECTMSG>(INVALID_ACCESS, {"M.DB.CPG_ANSCONNECTMSG 7 TR_ERROR INVALID_ACCESS 12"}, nothing);
    expect<CDB_CONNECTMSG>(DATABASE_OPEN_ERROR, {"M.DB.CDB_ANSCONNECTMSG 7 TR_ERROR DATABASE_OPEN_ERROR 12"},
                           {"M.DB.CDB_ANSCONNECTMSG 0 TR_ERROR DATABASE_OPEN_ERROR 12"});
    expect<CSQL_CONNECTMSG>(QLN_OFF, {"M.DB.CSQL_ANSCONNECTMSG 7 TR_ERROR QLN_OFF 12"}, nothing);
    expect<CSQL_SELECTMSG>(OBJECT_NOT_FOUND, {"M.CTRANSSTATUS 7 TR_ERROR OBJECT_NOT_FOUND 12"}, nothing);
    expect<CDB_CTRLMSG>(QLN_SEQUENCE_ERROR, {"M.CTRANSSTATUS 7 TR_ERROR QLN_SEQUENCE_ERROR 12"},
                        {"M.CTRANSSTATUS 0 TR_ERROR QLN_SEQUENCE_ERROR 12"});
    expect<CPG_CTRLMSG>(OK, {"M.CTRANSSTATUS 7 TR_ERROR OK 12"}, {"M.CTRANSSTATUS 0 TR_ERROR OK 12"});
    expect<CDB_BLOB_CTRLMSG>(QLN_OFF, {"M.CTRANSSTATUS 7 TR_ERROR QLN_OFF 10"}, {"M.CTRANSSTATUS 0 TR_ERROR QLN_OFF 10"});
    expect<m::o::DBSNV>(OK, {"M.CTRANSSTATUS 7 TR_IGNORED OK 12"}, nothing);
    expect<m::o::CCHANGEBROWSERAUTOREFRESH>(OK, nothing, nothing);
    expect<m::CTRANSSTATUS>(OK, nothing, nothing);
    expect<m::CCHANGERDSTATUS>(OK, nothing, nothing);
    expect<CREFRESHTAB>(OK, nothing, nothing);

    EXPECT_EQ(Find_Request(typeid(CDB_DBG_STR)), nullptr);
}

TEST_F(RequestTable, RefusesBrowsersByTheirObjects) {
    const auto open = made<m::o::CGETDBP>();
    EXPECT_EQ(refused(open, {.result = FATAL_ERROR, .object_id = 300, .object_name = "PUMPS"}),
              Texts{"M.O.CERRCODERESP 300 'PUMPS' FATAL_ERROR 12 to 5"});

    auto control = made<m::o::CDBPCTRL>();
    control.Control = mess32::TLISTCOMMAND::NEXTLST;
    EXPECT_EQ(refused(control, {.result = COMMAND_NOT_ACCEPT}),
              (Texts{"M.O.CERRCODERESP 0 '' COMMAND_NOT_ACCEPT 12 to 5", "M.O.DBNV 300 10 to 5"}));
    control.Control = mess32::TLISTCOMMAND::CLOSELST;
    EXPECT_EQ(refused(control, {.result = COMMAND_NOT_ACCEPT}), Texts{});

    auto edit = made<m::o::DBSNV>();
    edit.header.transNr = 31;
    EXPECT_EQ(Find_Request(edit)->refuse(edit, {})[0].message->header, edit.header);
}

TEST_F(RequestTable, GivesTheThreadsSqlErrorAndAnEmptyBlock) {
    threadvalue::SQLERROR_ATTRIBUTE = 17;
    threadvalue_errormsg::SQLERROR_ATTRIBUTE = "no route";
    EXPECT_EQ(refused(made<CDB_CTRLMSG>(), After_SQL_Error(ODBC_ERROR)),
              Texts{"M.CTRANSSTATUS 7 TR_ERROR ODBC_ERROR 17 no route 12"});
    threadvalue::SQLERROR_ATTRIBUTE = 0;

    const auto fetch = made<CSQL_FETCH>();
    const auto answers = Find_Request(fetch)->refuse(fetch, {});
    const auto& rows = dynamic_cast<const CDB_ANSREADMSG&>(*answers[0].message);
    EXPECT_EQ(rows.counter, 2147483647);
    EXPECT_EQ(rows.Rows, global::qln::CBLOB_DBVAL::Set_Value({}));
}

TEST_F(RequestTable, KnowsWhatARequestIsAbout) {
    CDB_CTRLMSG control;
    control.ctrlData.idOwner = {1, 2};
    control.ctrlData.DbTableId = 300;
    control.ctrlData.Handle = 9;
    control.ctrlData.TransactId = 7;
    control.ctrlData.Comment = "shift";
    control.ctrlData.bSendDebug = true;
    const TREQUESTFIELDS fields = Find_Request(control)->fields(control);
    EXPECT_EQ(fields.TransactId, 7);
    EXPECT_EQ(fields.Handle, 9);
    EXPECT_EQ(fields.DbTableId, 300U);
    EXPECT_EQ(fields.Comment, "shift");
    EXPECT_TRUE(fields.bSendDebug);
    EXPECT_EQ(fields.idOwner, (TOWNER{1, 2}));
    control.ctrlData.bDbsOperation = true;
    EXPECT_EQ(Find_Request(control)->fields(control).Handle, 0);

    CDBTRANSACTIONCONTROL commit;
    commit.dbTransId = 40;
    EXPECT_EQ(Find_Request(commit)->fields(commit).Handle, 40);
    m::CTRANSSTATUS end;
    end.status.TID = 41;
    EXPECT_EQ(Find_Request(end)->fields(end).Handle, 41);

    CSQL_PREPARE prepare;
    prepare.bBindIn = true;
    EXPECT_EQ(Begin_Trace(*Find_Request(prepare), prepare), "SQL_PREPARE BEG BINDOUT");
    const auto start = made<CSTARTDBTRANSACTION>(3);
    EXPECT_EQ(Begin_Trace(*Find_Request(start), start), "DB_TRANS_OPEN BEG 3");
    EXPECT_EQ(End_Trace(*Find_Request(start)), "DB_TRANS_OPEN END");
}

TEST_F(RequestTable, GivesEachRequestAPositionThatTheWatchdogCanName) {
    int requests = 0;
    for (const messages::ClassEntry* message_class : messages::all_classes()) {
        const TREQUESTCLASS* const known = Find_Request(*message_class->type);
        if (!known) continue;
        ++requests;
        EXPECT_NO_THROW(
            EXPECT_EQ(Worker_Position_Image(known->positions.first), "U_" + std::string(known->positions.operation) + "0"))
            << message_class->name << ": the list in worker_position.cpp lacks its codes";
    }
    EXPECT_GT(requests, 20);
}

TEST(WorkerPositions, CodesAndImagesBelongTogether) {
    const std::pair<int, std::string_view> cases[] = {
        {0, "U_NONE"},        {1, "U_GETDATABASEDATA0"}, {21, "U_GETDATABASEDATA20"}, {22, "U_ENDOFTRANSACTION0"},
        {157, "U_EXECPROC0"}, {192, "U_SQL_SELECT18"},   {225, "U_BLOBCONTROL4"}};
    for (const auto& [code, image] : cases) EXPECT_EQ(Worker_Position_Image(static_cast<std::uint8_t>(code)), image);
    EXPECT_THROW(Worker_Position_Image(255), errors::RANGE_ERROR);
    EXPECT_THROW(U_SQL_CLOSE(2), errors::RANGE_ERROR);
}
