#include "messages/m-info/info.h"

#include <gtest/gtest.h>

#include "messages/core/class_registry.h"
#include "messages/m-ar/archives.h"
#include "messages/m-auth/auth.h"
#include "messages/m-bcast/broadcasts.h"
#include "messages/m-d/database.h"
#include "messages/m-l/lists.h"
#include "messages/m-o/dictionary.h"
#include "messages/m-o/information.h"
#include "messages/m-o/lists.h"
#include "messages/m-opi/operator_client.h"
#include "messages/m-p/pictures.h"
#include "messages/m-ps/palettes.h"
#include "messages/m-x/clients.h"
#include "messages/m-x/debug.h"
#include "messages/m-x/events.h"
#include "messages/m/connection.h"
#include "messages/m/logon.h"
#include "messages/m/notices.h"
#include "messages/m_j/java_scripts.h"
#include "messages/packages.h"

namespace {

using namespace m;
using namespace m::info;
using enum TMSGDIRECTION;

struct CWDNR : CMESSAGE {};

struct Info : testing::Test {
    static void SetUpTestSuite() {
        if (messages::find_class("M.CMESSAGE")) return;
        messages::register_packages();
        messages::register_class(messages::entry_for_name_only<CWDNR>("NRINPROCSRV.CWDNR"));
    }
    // The settings that apply after the first failure of a handler.
    void SetUp() override { Names_Only = Compact_Values = Compact_Watchdogs = false; }
    void TearDown() override {
        Names_Only = Compact_Values = Compact_Watchdogs = Mark_Local = Short_Directions = x::debug::Trace_All_Actions = true;
        Logon_Seen_Kernel = Logon_Seen_Dispatch = false;
        First_Dict_Kernel = First_Dict_Dispatch = true;
    }
};

// The description of a message whose fields are set by `fill`.
template <class T, class Fill>
std::string text(Fill fill, TMSGDIRECTION direction = OUTMESSKNL) {
    T message;
    fill(message);
    return MsgInfo(message, direction);
}
template <class T>
std::string text(TMSGDIRECTION direction = OUTMESSKNL) {
    return MsgInfo(T(), direction);
}

global::TUNIVAL valid(std::int32_t number) {
    global::TUNIVAL value(global::TUNIVALKIND::INT, number);
    value.status = global::TSTATUSBIT::VALID;
    return value;
}

} // namespace

TEST_F(Info, Lines) {
    o::NV value;
    value.id = 7;
    EXPECT_EQ(Trace_Line(value, OUTMESSKNL, ">"), "OutMsg\tprio: 10 M.O.NV $7 ()>");
    EXPECT_EQ(Trace_Line(value, INMESSKNL, ""), "InMsg \tprio: 10 M.O.NV $7 ()");
    EXPECT_EQ(Trace_Line(value, INMESSLOC, ""), "InMsgL \tprio: 10 M.O.NV $7 ()");
    EXPECT_EQ(Trace_Line(value, OUTMESSLOC, ""), "OutMsgL\tprio: 10 M.O.NV $7 ()");
    EXPECT_EQ(Trace_Line(value, INMESSDISP, ""), "InMsg+\tprio: 10 M.O.NV $7 ()");
    EXPECT_EQ(Trace_Line(x::CDOACTION(), INMESSDISP, "").substr(0, 31), "InMsgL+\tprio: 10 M.X.CDOACTION ");
    EXPECT_EQ(Trace_Line(x::CDOACTION(), OUTMESSKNL, "").substr(0, 7), "OutMsg\t");
    EXPECT_EQ(Trace_Text("NRINPROCSRV.A", INMESSDISP, "x"), "InMsgL+\tNRINPROCSRV.Ax");

    // A description that is as short as a mark is written without additions.
    EXPECT_EQ(Trace_Line(WD(), OUTMESSKNL, ">"), "M.WD");
    EXPECT_EQ(Trace_Line(CKV_ARR_MSG(), INMESSKNL, ">"), "");

    Short_Directions = false;
    EXPECT_EQ(Trace_Line(value, INMESSDISP, ""), "INMESSDISP\tprio: 10 M.O.NV $7 ()");

    Names_Only = true;
    EXPECT_EQ(Trace_Line(value, OUTMESSKNL, ">"), "M.O.NV>");
    EXPECT_EQ(Trace_Line(x::CDOACTION(), INMESSDISP, ""), "M.X.CDOACTION");
    EXPECT_EQ(Trace_Text("text", INMESSDISP, "x"), "textx");
}

TEST_F(Info, Marks) {
    Compact_Values = Compact_Watchdogs = true;
    const auto marks = [](const CMESSAGE& message) {
        std::string all;
        for (const TMSGDIRECTION direction : enumeration::values<TMSGDIRECTION>()) all += MsgInfo(message, direction) + " ";
        return all;
    };
    EXPECT_EQ(marks(o::CASSIGNNRREC()), "- . -l .l - ");
    EXPECT_EQ(marks(WD()), "/wi /wo M.WD M.WD /wi ");
    EXPECT_EQ(marks(CWDNR()), "NRINPROCSRV.CWDNR NRINPROCSRV.CWDNR /wil /wol /wil ");
    EXPECT_EQ(marks(bcast::CBCREQINFO()), "/bi /bo M.BCAST.CBCREQINFO M.BCAST.CBCREQINFO /bi ");
    const std::string membership = "M.COBJGROUPMEMBERSHIP ", alarms = "M.L.CALARMLIST ";
    EXPECT_EQ(marks(COBJGROUPMEMBERSHIP()), "/gri " + membership + membership + membership + "/gri ");
    EXPECT_EQ(marks(l::CALARMLIST()), "/ai " + alarms + alarms + alarms + "/ai ");
    EXPECT_EQ(text<o::DBNV>(INMESSKNL), "M.O.DBNV  () TotalRows 0");
    Mark_Local = false;
    EXPECT_EQ(text<o::NV>(INMESSLOC), "-");
}

TEST_F(Info, Values) {
    EXPECT_EQ(text<o::NV>(), "M.O.NV  ()");
    const auto numbers = [](auto& m) { m.id = 5, m.idClient = 0x10000006; };
    EXPECT_EQ(text<o::SNV>(numbers), "M.O.SNV $5 ($01/6)");
    EXPECT_EQ(text<o::RINV>([&](auto& m) { numbers(m), m.second_index = 2; }), "M.O.RINV $5[0]^2 ($01/6)");
    EXPECT_EQ(text<o::DBSNV>([&](auto& m) { numbers(m), m.Row = 3; }), "M.O.DBSNV $5[3] ($01/6)");
    EXPECT_EQ(text<o::DBNV>([&](auto& m) { numbers(m), m.TotalRows = -1; }), "M.O.DBNV $5 ($01/6) TotalRows-1");
}

TEST_F(Info, Definitions) {
    const auto name = [](auto& m) { m.object.item.object_name = "Tank", m.object.item.object_id = 5; };
    EXPECT_EQ(text<d::CDB_TABLEMSG>(name), "M.D.CDB_TABLEMSG  ObjName: Tank($5)");
    EXPECT_EQ(text<p::COBJOPENPICTHEADER>([&](auto& m) { name(m), m.orgID = 9; }),
              "M.P.COBJOPENPICTHEADER  ObjName: Tank($5 orgID:$9)");
    EXPECT_EQ(text<p::COBJOPENPICTHEADER>([&](auto& m) { name(m), m.header.headerByte7 = 3; }),
              "M.P.COBJOPENPICTHEADER - Import - ObjName: Tank($5)");
    EXPECT_EQ(text<ps::CPICBITMAPDATA>([](auto& m) { m.ObjName = "logo"; }), "M.PS.CPICBITMAPDATA  ObjName: logo");
    EXPECT_EQ(text<ps::CBITMAPSYNCHRO>(), "M.PS.CBITMAPSYNCHRO");
    EXPECT_EQ(text<ps::CBITMAPSYNCHRO>([](auto& m) { m.dir = "bmp"; }), "M.PS.CBITMAPSYNCHRO - dir: bmp");
    EXPECT_EQ(text<p::CLISTOFPALDATA>([](auto& m) { m.entries.resize(3); }), "M.P.CLISTOFPALDATA( 3 )");
}

TEST_F(Info, Objects) {
    EXPECT_EQ(text<o::COBJECTINFO>(), "M.O.COBJECTINFO - Object Not Found or Timeout! - Id: $0");
    EXPECT_EQ(text<o::COBJECTINFO>([](auto& m) { m.object.object_id = 5, m.object.object_name = "Tank"; }),
              "M.O.COBJECTINFO - ObjName: Tank - Id: $5");
    EXPECT_EQ(text<o::COBJOPENSTD>(), "M.O.COBJOPENSTD - Id: $0");
    EXPECT_EQ(text<o::COBJOPENRESP>([](auto& m) { m.object.object_id = 5, m.object.object_name = "Tank"; }),
              "M.O.COBJOPENRESP - Id: $5-Tank");
    EXPECT_EQ(text<o::COBJOPENSPEC>([](auto& m) { m.spec.place.integer_16 = 4; }), "M.O.COBJOPENSPEC - Id: $0[ 4]");
    EXPECT_EQ(text<o::COBJOPENSPEC>([](auto& m) { m.spec.place.integer_17 = 6; }), "M.O.COBJOPENSPEC - Id: $0[L 6]");
    EXPECT_EQ(text<o::COBJOPENSPEC>([](auto& m) { m.header.headerByte7 = 3; }), "M.O.COBJOPENSPEC - Import - Id: $0");
    EXPECT_EQ(text<opi::CSETFOCUS>([](auto& m) { m.object.object_id = 5, m.object.place.word_15 = 6; }),
              "M.OPI.CSETFOCUS - Id: $5-$6[ 0]");
    EXPECT_EQ(text<o::CERRCODERESP>([](auto& m) { m.Error = mess32::TRESULTCODE::OBJECT_NOT_FOUND; }),
              "M.O.CERRCODERESP - Error: OBJECT_NOT_FOUND");
    EXPECT_EQ(text<o::CERRCODERESP>([](auto& m) { m.Error = static_cast<mess32::TRESULTCODE>(200); }),
              "M.O.CERRCODERESP - Error: 200");
    EXPECT_EQ(text<x::COBJECTCLOSEFROMOPIS>([](auto& m) { m.ObjID = 5, m.access = global::TACCESS::MODIFY; }),
              "M.X.COBJECTCLOSEFROMOPIS - ObjID: $5 for access: MODIFY");
    EXPECT_EQ(text<o::COBJECTCLOSE>([](auto& m) { m.access = static_cast<global::TACCESS>(4); }), "MsgInfo exception");
    EXPECT_EQ(text<x::CCLOSEEVENT>([](auto& m) { m.ObjID = 5; }), "M.X.CCLOSEEVENT - ObjID: $5");
    EXPECT_EQ(text<x::COPI_SETNEWOBJTOLINE>([](auto& m) {
                  m.objId = {5, 2, 0}, m.bSilent = true;
              }),
              "M.X.COPI_SETNEWOBJTOLINE - graphRefId: 0 lineNr: 0 objId: $5[2] bSilent: TRUE");
}

TEST_F(Info, Lists) {
    EXPECT_EQ(text<l::CLISTCONTROLMSG>([](auto& m) { m.ListCommand = mess32::TLISTCOMMAND::PAGELST, m.ListId = 3; }),
              "M.L.CLISTCONTROLMSG - ListCommand: PAGELST - ListId: $3");
    EXPECT_EQ(text<l::CGETLISTMSG>(), "M.L.CGETLISTMSG - ObjType: ALL_TYPES - ListType: SELECTLIST - AccessType: READ");
    EXPECT_EQ(text<l::CLISTHEADER>([](auto& m) { m.ListId = 3, m.numItems = 8; }, INMESSDISP),
              "M.L.CLISTHEADER - ListId: $3 - numItems:  8");
    EXPECT_EQ(text<l::CLISTHEADER>(), "M.L.CLISTHEADER");
    EXPECT_EQ(text<l::CLISTDATAPLUS>([](auto& m) { m.rows.resize(2); }, INMESSKNL), "M.L.CLISTDATAPLUS - ListId:  - num.:  2");
    EXPECT_EQ(text<o::CCONNECTLIST>([](auto& m) { m.passive.resize(2); }), "M.O.CCONNECTLIST - ActNr:  0 - PasNr:  2");
    EXPECT_EQ(text<log::CLOGDATA>([](auto& m) { m.header.headerInt2 = 4, m.state = log::TLOGLISTSTATE::LASTLOGLIST; }),
              "M.LOG.CLOGDATA - Ident:  4 - num.: 0 - LASTLOGLIST");
    EXPECT_EQ(text<ar::CBROWSERQ>([](auto& m) {
                  m.rqDataId = {5, 0, 0}, m.end = 3661.0;
              }),
              "M.AR.CBROWSERQ - DiagramId:  - rqDataId: $5 transID: 0 (01-01-1972 00:00:00 - 01-01-1972 01:01:01)");
    EXPECT_EQ(text<ar::CBROWSEDATA>([](auto& m) { m.DiagramId = 4, m.infoType = global::archivtyp::TDATASTATE::FETCHSTARTED; }),
              "M.AR.CBROWSEDATA - DiagramId: $4 - rqDataId:  lineNr: 0 counter: 0 transID: 0 infoType: FETCHSTARTED");
    EXPECT_EQ(text<ar::CABORTTRANSACTION>(), "M.AR.CABORTTRANSACTION - transID: 0");
}

TEST_F(Info, Dictionary) {
    EXPECT_EQ(text<o::CSINGLEDICTCOMMAND>([](auto& m) { m.entry.key = "yes", m.text = "ja"; }),
              "M.O.CSINGLEDICTCOMMAND - cmd: DICTINSERT key: yes lngIdx:  0 text: ja");
    EXPECT_EQ(text<o::CSINGLEDICTCOMMAND>([](auto& m) { m.cmd = static_cast<mess32::TDICTCOMMAND>(3); }), "MsgInfo exception");
    EXPECT_EQ(text<o::CLANGUAGEDEFCOMMAND>([](auto& m) { m.name = "Deutsch", m.ico = "de.ico"; }),
              "M.O.CLANGUAGEDEFCOMMAND - cmd: NEWLNG - lng: 0 - Deutsch ico: de.ico");
    EXPECT_EQ(text<o::CDICTUSEDKEYS>(), "M.O.CDICTUSEDKEYS - Num: 0");

    o::CINSERTUPDATEDICT large, small;
    large.rows.resize(150);
    small.rows.resize(99);
    const std::string name = "M.O.CINSERTUPDATEDICT";
    for (const TMSGDIRECTION direction : {INMESSKNL, INMESSDISP}) {
        EXPECT_EQ(MsgInfo(large, direction), name + " - num.: 150");
        EXPECT_EQ(MsgInfo(large, direction), ",");
        EXPECT_EQ(MsgInfo(small, direction), name + " - num.: 99");
        EXPECT_EQ(text<CANSLOGON>(direction), "M.CANSLOGON - User (errorCode: OK )");
        EXPECT_EQ(MsgInfo(large, direction), name + " - num.: 150");
    }
    EXPECT_EQ(MsgInfo(large, OUTMESSKNL), name);
}

TEST_F(Info, Actions) {
    x::CDOACTION action;
    action.ObjID = 5;
    action.action = x::TACTIONCODE::A_ONCLICK;
    const std::string start = "M.X.CDOACTION ($5 - ";
    EXPECT_EQ(MsgInfo(action, OUTMESSKNL), start + "A_ONCLICK - RefId=NONE - ACTION_SET_ASYNC)");
    action.values = {{valid(7), {}}};
    EXPECT_EQ(MsgInfo(action, OUTMESSKNL), start + "A_ONCLICK - RefId= 7 - ACTION_SET_ASYNC)");
    action.values.push_back({valid(8), {}});
    action.values.push_back({});
    EXPECT_EQ(MsgInfo(action, OUTMESSKNL), start + "A_ONCLICK - RefId= 7 -  Par(1/3)= 8 - ACTION_SET_ASYNC)");
    action.values.clear();
    action.action = static_cast<x::TACTIONCODE>(9999);
    EXPECT_EQ(MsgInfo(action, OUTMESSKNL), start + "9999 - RefId=NONE - ACTION_SET_ASYNC)");
    x::debug::Trace_All_Actions = false;
    EXPECT_EQ(MsgInfo(action, OUTMESSKNL), "");

    action.action = x::TACTIONCODE::A_SETCONNECTEDOBJ;
    EXPECT_EQ(MsgInfo(action, OUTMESSKNL), "MsgInfo exception");
    action.values = {{}, {valid(8), {}}};
    EXPECT_EQ(MsgInfo(action, OUTMESSKNL), start + "A_SETCONNECTEDOBJ($8 ) - ACTION_SET_ASYNC)");
    action.values[1].value = valid(-1);
    EXPECT_EQ(MsgInfo(action, OUTMESSKNL), "MsgInfo exception");
}

TEST_F(Info, ConnectionsAndUsers) {
    EXPECT_EQ(text<CINTERNALPING>([](auto& m) { m.nr = PingNumber::END_OF_LOGON; }), "--- M.CINTERNALPING - nr: END_OF_LOGON");
    EXPECT_EQ(text<CINTERNALPING>(), "--- M.CINTERNALPING - nr: 0");
    EXPECT_EQ(text<CANSLOGON>([](auto& m) { m.flags[7] = true; }), "M.CANSLOGON - Console (errorCode: OK )");
    EXPECT_EQ(text<auth::CAUTHMSG>([](auto& m) { m.AuthMethod = auth::TAUTHMETHOD::AUTH_TCL, m.text_b = "token"; }),
              "M.AUTH.CAUTHMSG - AuthMethod: AUTH_TCL");
    EXPECT_EQ(text<m_j::CJAVASTRUCTDEFBYTECODECACHE>(), "");
    EXPECT_EQ(text<CTRANSSTATUS>(), "M.CTRANSSTATUS");
}

TEST_F(Info, PasswordsStayOut) {
    opi::CCHANGEPASSWORD change;
    std::ranges::copy(std::string_view("secret"), change.password.begin());
    d::CDB_CONNECTDEFMSG database;
    database.connection.password = "secret";
    for (const CMESSAGE* message : {static_cast<CMESSAGE*>(&change), static_cast<CMESSAGE*>(&database)}) {
        EXPECT_EQ(message->Image().find("secret"), std::string::npos);
        EXPECT_EQ(Trace_Line(*message, INMESSKNL, "").find("secret"), std::string::npos);
    }
}
