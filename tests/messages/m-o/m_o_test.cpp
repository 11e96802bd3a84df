#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

#include "messages/m-o/browser.h"
#include "messages/m-o/classes.h"
#include "messages/m-o/control.h"
#include "messages/m-o/dictionary.h"
#include "messages/m-o/files.h"
#include "messages/m-o/information.h"
#include "messages/m-o/lists.h"
#include "messages/m-o/notices.h"
#include "messages/m-o/objects.h"
#include "messages/m-o/tables.h"
#include "messages/m-o/values.h"
#include "tests/messages/filled.h"
#include "tests/messages/frame.h"

using messages_test::Frame;
using messages_test::integer;
using messages_test::read;
using namespace m::o;

namespace {

struct MO : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.O.NV")) register_classes();
    }
};

} // namespace

TEST_F(MO, Forms) {
    messages_test::expect_travels<CGETDBP, CDBPCTRL, CCHANGEBROWSERAUTOREFRESH>();
    messages_test::expect_travels<COPENEVENTRQ, COPENEVENT, COPENEVENTERR, CSTARTEVENTMSG, CALARMCTRLMSG, CCHANGEACK,
                                  CSTCTRLMSG, CSWITCHINPROGRESS, CCREATETRANSRQ, CCREATETRANSANS, COLDVALCOMMIT,
                                  COLDVALCOMMITTRANS, CREMOBJ_GETOLDVAL, CGETACCESSLEVEL, CISGUARDEDBYUSER,
                                  CGETGROUPSMEMEBERSHIP, CANONYMIZEUSER, CANONYMIZEUSER_INFO>();
    messages_test::expect_travels<CSINGLEDICTCOMMAND, CINSERTUPDATEDICT, CGETDICTUSEDKEYS, CDICTUSEDKEYS, CRENAMEDICTKEY,
                                  CDELETEALLDICTKEY, CLANGUAGEDEFCOMMAND>();
    messages_test::expect_travels<CGETFILE, CGETFILEANS, CSERVERSETFILEBEGIN, CSERVERSETFILEDATA, CSERVERSETFILEDATAANS,
                                  CSETEXPSUBDIRONSBS>();
    messages_test::expect_travels<CGETBASOBJINFO, CSENDBASOBJINFO, CGETOBJINFO, COBJECTINFO, CCHANGESVGEOMETRY,
                                  CGET_TOBJITEMDATA, CGET_TOBJITEMDATA_ANS, CISOBJECTUSED, COBJECTUSE, CGETPOINTADRRQ,
                                  CGETPOINTADRANS, CGETROWDESCRIPT, CGETROWDESCRIPT_ANS, COPENCLOSEROW, CCREATERELEASESTRING>();
    messages_test::expect_travels<CCONNECTLISTREQ, CCONNECTLIST, CINDIRECTLISTREQ, CINDIRECTLIST, CREFERENCELIST>();
    messages_test::expect_travels<CSENDCHILDRENMSG, CITISALLMSG, CNEWSTATUS, COBJECTDELETE, COBJECTCLOSE, CPROCESCTRLMSG,
                                  COBJOPENSTD, COBJOPENRESP, CERRCODERESP>();
    messages_test::expect_travels<COBJOPENSPEC, COBJOPENEXTRA, COBJAPPMODALOPENINFO, COBJEDIT, COBJIMPORT, COBJCREATENEW,
                                  COBJCHANGEDEF, COBJSAVEAS, COBJECTRENAME, COBJECTDELETEONSBS, COBJECTCLOSEANS, CCOPYOBJECT,
                                  CCOPYOBJECTHS, CCOPYOBJECTANS, CREDIM>();
    messages_test::expect_travels<CGETNAMERULESTABLE, CNAMERULESTABLE, CNAMERULES_EDIT, CSETNAMERULES_EDIT, CGETSTATUSTEXTS,
                                  CSTATUSTEXTDATA, CSYSTEMSTTEXTDATA, CEDITSYSTEMSTTEXTDATA, CTRANSPALDATA,
                                  CEDITTRANSPALDATA>();
    messages_test::expect_travels<NV, SNV, SNVADMIN, RISNV, RISNVADMIN, DBSNV, RINV, DBNV, OV, ANV, TNV, PMD, CASSIGNNRREC,
                                  CASSIGNNRRECADMIN>();

    COBJAPPMODALOPENINFO info;
    info.flag = true;
    messages_test::expect_travels(info);
}

TEST_F(MO, DefaultForms) { messages_test::expect_default_forms("M.O", {102, 26581, 49953}); }

TEST_F(MO, BrowserRequestsByName) {
    Frame open;
    open.i32(2).header().u32(1).u32(2).i32(3).text("A=?").text("B").u8(2).u8(0).i32(4).text("why");
    open.value(5).value(6);
    const auto browser = read<CGETDBP>(open);
    EXPECT_EQ(browser.User, 1u);
    EXPECT_EQ(browser.TableId, 2u);
    EXPECT_EQ(browser.PageSize, 3);
    EXPECT_EQ(browser.Condition, "A=?");
    EXPECT_EQ(browser.OrderBy, "B");
    EXPECT_EQ(browser.access_mode, 2);
    EXPECT_FALSE(browser.browse_option);
    EXPECT_EQ(browser.TransactId, 4);
    EXPECT_EQ(browser.Comment, "why");
    EXPECT_EQ(browser.values, (List<global::TUNIVAL>{integer(5), integer(6)}));

    Frame page;
    page.i32(0).header().u32(1).u32(2).i32(3).u8(5).i32(4).i32(5).text("A=1").text("B").u8(1);
    const auto control = read<CDBPCTRL>(page);
    EXPECT_EQ(control.User, 1u);
    EXPECT_EQ(control.TableId, 2u);
    EXPECT_EQ(control.ConnectId, 3);
    EXPECT_EQ(control.Control, TLISTCOMMAND::PAGELST);
    EXPECT_EQ(control.PageNr, 4);
    EXPECT_EQ(control.PageSize, 5);
    EXPECT_EQ(control.Condition, "A=1");
    EXPECT_EQ(control.OrderBy, "B");

    Frame negative;
    negative.i32(-1).header();
    EXPECT_THROW(read<CGETDBP>(negative), errors::RANGE_ERROR);
}

TEST_F(MO, BrowserEditByName) {
    Frame frame;
    frame.header().u8(0).u32(1).u32(2);
    frame.value(3).u8(3).i32(4).i32(5).i32(6).i32(7).u8(2);
    const auto edit = read<DBSNV>(frame);
    EXPECT_EQ(edit.id, 1u);
    EXPECT_EQ(edit.idClient, 2u);
    EXPECT_EQ(edit.value, integer(3));
    EXPECT_EQ(edit.TransactId, 4);
    EXPECT_EQ(edit.Row, 5);
    EXPECT_EQ(edit.Col, 6);
    EXPECT_EQ(edit.ConnectId, 7);
    EXPECT_EQ(edit.Action, TBROWSEREDIT::INSERT);
}

TEST_F(MO, OpenAnswerByName) {
    Frame frame;
    frame.header().u32(1).bounded(64, "name").bounded(128, "long").bounded(12, "short").u8(47);
    frame.value(2).u32(3).i32(4).u8(5).u32(6).u8(7).i32(8).i32(9).u32(10).bounded(64, "12").u32(11).u8(2).u8(1);
    const auto answer = read<COBJOPENRESP>(frame);
    EXPECT_EQ(answer.object.object_id, 1u);
    EXPECT_EQ(answer.object.object_name, "name");
    EXPECT_EQ(answer.object.long_text, "long");
    EXPECT_EQ(answer.object.short_text, "short");
    EXPECT_EQ(answer.object.object_type, global::TOBJECTTYPE::DB_TABLE);
    EXPECT_EQ(answer.object.value, integer(2));
    EXPECT_EQ(answer.object.word_1, 3u);
    EXPECT_EQ(answer.object.word_2, 4);
    EXPECT_EQ(answer.object.byte_1, 5);
    EXPECT_EQ(answer.object.element_count, 8);
    EXPECT_EQ(answer.object.element_kind, 9);
    EXPECT_EQ(answer.object.structure_reference, 10u);
    EXPECT_EQ(answer.access_mode, 2);
    EXPECT_TRUE(answer.flag);
}

TEST_F(MO, StatusTextsGoByTheIndexOfTheLast) {
    for (const std::int32_t last : {1, 0, -1, -7, std::numeric_limits<std::int32_t>::min()}) {
        SCOPED_TRACE(last);
        CSTATUSTEXTDATA message;
        message.texts.resize(last < 0 ? 0 : static_cast<std::size_t>(last) + 1);
        ByteStream stream, again;
        messages::output(stream, message);
        Frame head;
        head.i32(last).u8(9);
        std::ranges::copy(head.bytes, stream.bytes.begin());

        CSTATUSTEXTDATA received;
        messages::input(stream, received);
        EXPECT_TRUE(stream.at_end());
        EXPECT_EQ(received.kind, 9);
        EXPECT_EQ(received.texts.size(), message.texts.size());
        messages::output(again, received);
        EXPECT_EQ(again.bytes, stream.bytes);
    }
    Frame endless;
    endless.i32(std::numeric_limits<std::int32_t>::max()).u8(0).header();
    EXPECT_THROW(read<CSTATUSTEXTDATA>(endless), errors::RANGE_ERROR);
}

TEST_F(MO, DictionaryTextsFollowAllEntries) {
    CINSERTUPDATEDICT message;
    message.rows.resize(2);
    message.rows[0].entry.lngIdx = 1;
    message.rows[1].entry.lngIdx = 2;
    message.rows[0].text = "one";
    message.rows[1].text = "two";
    ByteStream stream;
    messages::output(stream, message);
    constexpr std::size_t start = 4 + 27, entry = 124;
    ASSERT_EQ(stream.bytes.size(), start + 2 * entry + 2 * (8 + 3));
    EXPECT_EQ(stream.bytes[start + 36], 1);
    EXPECT_EQ(stream.bytes[start + entry + 36], 2);
    EXPECT_EQ(stream.bytes[start + 2 * entry + 8], 'o');
}

TEST_F(MO, TraceTexts) {
    DBNV page;
    page.id = 5;
    page.idClient = 6;
    page.first_index = -1;
    EXPECT_EQ(page.Image(), "M.O.DBNV 0 idClient= 6 id= 5[-1, 0]");
    SNVADMIN value;
    value.id = 5;
    EXPECT_EQ(value.Image(), "M.O.SNVADMIN 0 idClient= 0 id= 5");
    COPENEVENTRQ event;
    event.TID = -3;
    event.onProcess = 1;
    event.objToOpen = 2;
    event.instanceToOpen = 4;
    event.bIsUnit = true;
    EXPECT_EQ(event.Image(),
              "M.O.COPENEVENTRQ 0 [TID=-3] onProcess= 1 objToOpen= 2 instanceToOpen= 4 bLocal=FALSE bIsUnit=TRUE");
}
