#include "messages/m-db/answers.h"
#include "messages/m-db/classes.h"
#include "messages/m-db/requests.h"
#include "tests/messages/filled.h"
#include "tests/messages/frame.h"

using messages_test::Frame;
using messages_test::integer;
using messages_test::read;
using namespace m::db;

namespace {

struct MDb : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.DB.CDB_CTRLMSG")) register_classes();
    }
};

} // namespace

TEST_F(MDb, Forms) {
    messages_test::expect_travels<CDB_CONNECTMSG, CPG_CONNECTMSG, CDB_CTRLMSG, CPG_CTRLMSG, CSQL_CONNECTMSG, CSQL_PREPARE,
                                  CSQL_EXECDIRECT, CSQL_EXECPROC, CSQL_BINDIN, CSQL_FETCH, CSQL_CLOSE, CSQL_SELECTMSG,
                                  CSTARTDBTRANSACTION, CDBTRANSACTIONCONTROL, CREFRESHTAB, CDBCTX_SETPARAMS, CDB_TESTMSG,
                                  CDB_GETTABLEDEFMSG, CDB_BLOB_CTRLMSG, CDB_BLOB_DATAMSG, CDB_DBG_STR>();
    messages_test::expect_travels<CDB_ANSCONNECTMSG, CPG_ANSCONNECTMSG, CSQL_ANSCONNECTMSG, CSQL_ANSEXECDIRECT,
                                  CSTARTDBTRANSACTIONANS, CDB_ANSREADMSG, CDB_ANSREADBLOBMSG, CDB_ANSTESTMSG,
                                  CDB_ANSGETTABLEDEFMSG>();
}

TEST_F(MDb, DefaultForms) { messages_test::expect_default_forms("M.DB", {30, 2200, 349}); }

TEST_F(MDb, TableControlByName) {
    Frame frame;
    frame.header().u32(1).i32(-2).u32(3).u8(1).i32(4).u8(2).text("ID=5");
    frame.value(6);
    frame.value(7);
    frame.i32(8).i32(9).text("why").i32(10).u8(1).text("hint");

    const TDBCTRLREC request = read<CDB_CTRLMSG>(frame).ctrlData;
    EXPECT_EQ(request.idOwner, (TOWNER{1, -2}));
    EXPECT_EQ(request.DbTableId, 3u);
    EXPECT_TRUE(request.bDbsOperation);
    EXPECT_EQ(request.Handle, 4);
    EXPECT_EQ(request.operation, TDBOPERATION::DB_UPDATE);
    EXPECT_EQ(request.Condition, "ID=5");
    EXPECT_EQ(request.conditionValue, integer(6));
    EXPECT_EQ(request.dataValue, integer(7));
    EXPECT_EQ(request.TransactId, 8);
    EXPECT_EQ(request.dbTransId, 9);
    EXPECT_EQ(request.Comment, "why");
    EXPECT_EQ(request.MaxRows, 10);
    EXPECT_TRUE(request.bSendDebug);
    EXPECT_EQ(request.OraHint, "hint");
}

TEST_F(MDb, ConnectsByName) {
    Frame page;
    page.header().u32(1).i32(-2).u32(3).u8(2).i32(4).i32(5).text("why").u8(1);
    page.i32(6).text("A=1").text("B DESC").i32(7).text("hint");
    const auto browser = read<CPG_CONNECTMSG>(page);
    EXPECT_EQ(browser.idOwner, (TOWNER{1, -2}));
    EXPECT_EQ(browser.DbTableId, 3u);
    EXPECT_EQ(browser.accessMode, 2);
    EXPECT_EQ(browser.TransactId, 4);
    EXPECT_EQ(browser.dbTransId, 5);
    EXPECT_EQ(browser.Comment, "why");
    EXPECT_TRUE(browser.bSendDebug);
    EXPECT_EQ(browser.pgSize, 6);
    EXPECT_EQ(browser.where, "A=1");
    EXPECT_EQ(browser.orderBy, "B DESC");
    EXPECT_EQ(browser.Mode, 7);
    EXPECT_EQ(browser.OraHint, "hint");

    Frame sql;
    sql.header().u32(1).i32(-2).u32(3).bounded(200, "DSN=x").u32(4).i32(5).i32(6).i32(7).text("why").u8(0);
    const auto script = read<CSQL_CONNECTMSG>(sql);
    EXPECT_EQ(script.idOwner, (TOWNER{1, -2}));
    EXPECT_EQ(script.DbTableId, 3u);
    EXPECT_EQ(script.connectString, "DSN=x");
    EXPECT_EQ(script.SpareId, 4u);
    EXPECT_EQ(script.Handle, 5);
    EXPECT_EQ(script.TransactId, 6);
    EXPECT_EQ(script.dbTransId, 7);
    EXPECT_EQ(script.Comment, "why");

    Frame answer;
    answer.header().i32(1).u8(0).u8(0).i32(2).text("");
    answer.i32(3).i32(4).u32(5);
    const auto connected = read<CDB_ANSCONNECTMSG>(answer);
    EXPECT_EQ(connected.status.TID, 1);
    EXPECT_EQ(connected.Spare, 3);
    EXPECT_EQ(connected.TransactId, 4);
    EXPECT_EQ(connected.ConnectId, 5u);
}

TEST_F(MDb, StatementsByName) {
    Frame select_frame;
    select_frame.i32(3).header().u32(1).i32(-2).i32(3).u32(4).text("DSN=x").u32(5).i32(6).i32(7).text("SELECT 1");
    select_frame.u8(1).u8(2).u8(9).text("why").u8(1);
    const auto select = read<CSQL_SELECTMSG>(select_frame);
    EXPECT_EQ(select.idOwner, (TOWNER{1, -2}));
    EXPECT_EQ(select.TransactId, 3);
    EXPECT_EQ(select.DbTableId, 4u);
    EXPECT_EQ(select.connectString, "DSN=x");
    EXPECT_EQ(select.SpareId, 5u);
    EXPECT_EQ(select.dbTransId, 6);
    EXPECT_EQ(select.MaxRows, 7);
    EXPECT_EQ(select.Statement, "SELECT 1");
    using enum global::TUNIVALKIND;
    EXPECT_EQ(select.colKinds, (messages::List<global::TUNIVALKIND>{BO, INT, TXT}));
    EXPECT_EQ(select.Comment, "why");
    EXPECT_TRUE(select.bSendDebug);

    Frame direct_frame;
    direct_frame.header().i32(1).i32(2).text("why").text("DELETE").u8(0);
    const auto direct = read<CSQL_EXECDIRECT>(direct_frame);
    EXPECT_EQ(direct.Handle, 1);
    EXPECT_EQ(direct.TransactId, 2);
    EXPECT_EQ(direct.Comment, "why");
    EXPECT_EQ(direct.Statement, "DELETE");

    Frame procedure_frame;
    procedure_frame.header().i32(1).i32(2).text("why").text("CALL P");
    procedure_frame.value(3);
    procedure_frame.u8(0);
    const auto procedure = read<CSQL_EXECPROC>(procedure_frame);
    EXPECT_EQ(procedure.Handle, 1);
    EXPECT_EQ(procedure.TransactId, 2);
    EXPECT_EQ(procedure.Comment, "why");
    EXPECT_EQ(procedure.Statement, "CALL P");
    EXPECT_EQ(procedure.procParams, integer(3));

    // This is the only request that begins with the transaction.
    Frame control_frame;
    control_frame.header().i32(1).i32(2).text("why").u8(1).u8(0);
    const auto control = read<CDBTRANSACTIONCONTROL>(control_frame);
    EXPECT_EQ(control.dbTransId, 1);
    EXPECT_EQ(control.TransactId, 2);
    EXPECT_EQ(control.Comment, "why");
    EXPECT_EQ(control.control, TDBTRANSCONTROL::DBTRANS_ROLLBACK);
}

TEST_F(MDb, PreparedStatementsByName) {
    Frame prepare_frame;
    prepare_frame.i32(1).header().i32(2).i32(3).text("SELECT 1").u8(1).u8(9).text("why").u8(0).i32(4);
    const auto prepare = read<CSQL_PREPARE>(prepare_frame);
    EXPECT_EQ(prepare.Handle, 2);
    EXPECT_EQ(prepare.TransactId, 3);
    EXPECT_EQ(prepare.Statement, "SELECT 1");
    EXPECT_TRUE(prepare.bBindIn);
    EXPECT_EQ(prepare.colKinds, messages::List<global::TUNIVALKIND>{global::TUNIVALKIND::TXT});
    EXPECT_EQ(prepare.Comment, "why");
    EXPECT_FALSE(prepare.bSendDebug);
    EXPECT_EQ(prepare.FetchSize, 4);

    Frame bind_frame;
    bind_frame.header().i32(1).i32(2).text("why").value(3).u8(1);
    const auto bind = read<CSQL_BINDIN>(bind_frame);
    EXPECT_EQ(bind.Handle, 1);
    EXPECT_EQ(bind.TransactId, 2);
    EXPECT_EQ(bind.Comment, "why");
    EXPECT_EQ(bind.bindValues, integer(3));
    EXPECT_TRUE(bind.bSendDebug);

    Frame fetch_frame;
    fetch_frame.header().i32(1).i32(2).text("why").i32(3).u8(1);
    const auto fetch = read<CSQL_FETCH>(fetch_frame);
    EXPECT_EQ(fetch.Handle, 1);
    EXPECT_EQ(fetch.TransactId, 2);
    EXPECT_EQ(fetch.Comment, "why");
    EXPECT_EQ(fetch.MaxRows, 3);
    EXPECT_TRUE(fetch.bSendDebug);
}

TEST_F(MDb, PagesAndBlobsByName) {
    Frame page_frame;
    page_frame.header().u32(1).i32(2).u8(3).i32(4).i32(5).value(6).i32(7).text("why").u8(1).text("hint");
    const auto page = read<CPG_CTRLMSG>(page_frame);
    EXPECT_EQ(page.DbTableId, 1u);
    EXPECT_EQ(page.Handle, 2);
    EXPECT_EQ(page.operation, TDBOPERATION::DB_DELETE);
    EXPECT_EQ(page.pageNr, 4);
    EXPECT_EQ(page.rowInPage, 5);
    EXPECT_EQ(page.rowValue, integer(6));
    EXPECT_EQ(page.TransactId, 7);
    EXPECT_EQ(page.Comment, "why");
    EXPECT_TRUE(page.bSendDebug);
    EXPECT_EQ(page.OraHint, "hint");

    Frame refresh_frame;
    refresh_frame.header().u32(1).i32(2).text("why").u32(3);
    const auto refresh = read<CREFRESHTAB>(refresh_frame);
    EXPECT_EQ(refresh.DbTableId, 1u);
    EXPECT_EQ(refresh.TransactId, 2);
    EXPECT_EQ(refresh.Comment, "why");
    EXPECT_EQ(refresh.idUser, 3u);

    Frame blob_frame;
    blob_frame.i32(2).header().u32(1).i32(-2).u32(3).u8(1).i32(4).u8(2).text("ID=5").value(6).value(7);
    blob_frame.i32(8).i32(9).text("why").i32(10).u8(0).text("hint");
    blob_frame.bounded(64, "PHOTO").u8(11).u8(12).u8(1).i32(13).text("file").i32(14);
    const auto blob = read<CDB_BLOB_CTRLMSG>(blob_frame);
    EXPECT_EQ(blob.ctrlData.OraHint, "hint");
    EXPECT_EQ(blob.blobColName, "PHOTO");
    EXPECT_EQ(blob.blobData, (messages::SizedBytes{11, 12}));
    EXPECT_TRUE(blob.bBlobIsNULL);
    EXPECT_EQ(blob.blockSize, 13);
    EXPECT_EQ(blob.fileName, "file");
    EXPECT_EQ(blob.kContext, 14);
}

TEST_F(MDb, ReadAnswerTraceText) {
    CDB_ANSREADMSG answer;
    answer.counter = CDB_ANSREADMSG::last_block;
    EXPECT_EQ(answer.Image(), "M.DB.CDB_ANSREADMSG 0 [TID= 0] status=TR_SUCCESS Error=OK ExtErrorCode= 0 counter= 2147483647");
    answer.counter = -1;
    EXPECT_TRUE(answer.Image().ends_with(" counter=-1"));
}
