#include "messages/m-x/actions.h"
#include "messages/m-x/classes.h"
#include "messages/m-x/clients.h"
#include "messages/m-x/events.h"
#include "tests/messages/filled.h"
#include "tests/messages/frame.h"

using namespace m::x;
using messages_test::expect_travels;
using messages_test::Frame;

namespace {

struct MX : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.X.CDOACTION")) m::x::register_classes();
    }
};

// Makes a message in which the values before the header are not zero.
template <class T>
T with_extra() {
    T message;
    if constexpr (requires { message.extra; })
        message.extra = -7;
    else
        message.flag = true;
    return message;
}

} // namespace

TEST_F(MX, FilledForms) {
    expect_travels(with_extra<CDOACTION>());
    expect_travels(with_extra<CSTARTEVENT>());
    expect_travels(with_extra<CENTRYINFO>());
    expect_travels(with_extra<CLOCNV>());
    expect_travels(with_extra<CASSIGNLOCNRREC>());
    expect_travels<COPENEVENT, CGETEVENTDEF, CLOCVARNEWDEF, CGETUNSUPPORTEDINTC, CUNSUPPORTEDINTC, CEDITEVENT, CEDITACTION,
                   CRUNTIMEERROR, COPENANDEDITEVENT, CEVENTWASCHANGED, CEVENTPARAMS, CEVENTOPENVAR, CEVENTOPENPICT,
                   CEVENTOPENPICT_FORDEF, CCLOSEEVENT, CEV_SNV, CEV_RISNV, CEV_CASSIGNNRREC, CEV_REDIM, CEV_CGETLOG,
                   COBJECTCLOSEFROMOPIS>();
    expect_travels<CSAVEPICTURE, CPICTURESAVEAS, CPICTUREOPENED, CPICTURECLOSED, CGETPICTTREEINFO, CPICTTREEINFO,
                   COPI_SETNEWOBJTOLINE, COPI_GETGRAPHLINEDATA, CQUERYINDIRECT, CQUERYINDIRECTS, CDND_DATA, CDND_WINCTRL_KIND,
                   CLOGONUSER, CLOGOFFUSER, CCHANGEDEFAULTLNG, CKNLDISCONNECTNOTIFICATION, CNRINPROCINITMSG, CMAPISENDMEIL,
                   CMAPISENDMEIL_RES, CEDITOBJECT_CMD, COPENTRANSPALLETE_CMD, COPENLOGDEF_CMD, CSYSTEMTXT_CMD, CCLOSEOBJECT_CMD,
                   CCREATEOBJECT_CMD>();
}

TEST_F(MX, DefaultForms) { messages_test::expect_default_forms("M.X", {51, 2998, 1583}); }

// The order of the counts before the header is objects, variables, parameters, items. The order of the lists is items, objects,
// variables, parameters.
TEST_F(MX, StartEventByName) {
    Frame frame;
    frame.i32(-1).i32(0).i32(1).i32(2).i32(7).header().bounded(80, "a").bounded(80, "b");
    frame.u32(1).bounded(64, "event").text("c").text("d").f64(1.5);
    frame.bounded(64, "first").u32(2).u8(0).bounded(64, "second").u32(3).u8(1);
    frame.u32(4).i32(5).i32(6).text("parameter");
    frame.u32(10).i32(11).u32(12).i32(13).u32(14).i32(15);

    CSTARTEVENT event;
    messages::input(frame, event);
    EXPECT_TRUE(frame.at_end());
    EXPECT_EQ(event.objects.wire_count(), -1);
    EXPECT_TRUE(event.locVars.empty());
    ASSERT_EQ(event.items.size(), 2u);
    EXPECT_EQ(event.items[1].name, "second");
    ASSERT_EQ(event.params.size(), 1u);
    EXPECT_EQ(event.params[0].text, "parameter");
    EXPECT_EQ(event.extra, 7);
    EXPECT_EQ(event.eventDef.text2, "d");
    EXPECT_EQ(event.number3, 15);
}

TEST_F(MX, ActionByNameAndItsTraceText) {
    using global::TUNIVALKIND;
    Frame frame;
    frame.i32(2).i32(0).header().u32(7).u32(0).add(std::uint16_t{14}).u8(0);
    frame.u8(2).u8(1).zeros(34).i32(1).zeros(36); // the valid integer 1, and an empty value
    frame.u8(3).i32(4).u8(5).i32(6).u8(0);
    CDOACTION action;
    messages::input(frame, action);
    EXPECT_TRUE(frame.at_end());
    ASSERT_EQ(action.values.size(), 2u);
    EXPECT_EQ(action.values[0].info, (TVALUEINFO{3, 4}));
    EXPECT_EQ(action.values[1].info, (TVALUEINFO{5, 6}));
    EXPECT_EQ(action.Image(), "M.X.CDOACTION 0; 2; 0; 7; 0;A_ENABLE; 1;ACTION_SET_ASYNC;FALSE");

    action.values[0].value.status = {};
    EXPECT_TRUE(action.Image().ends_with(";Invalid;ACTION_SET_ASYNC;FALSE"));
    action.values[0].value = global::TUNIVAL(TUNIVALKIND::TXT, "any");
    EXPECT_TRUE(action.Image().ends_with(";TXT;ACTION_SET_ASYNC;FALSE"));

    action.values.announce(-2);
    action.extra = -3;
    action.action = static_cast<TACTIONCODE>(9999);
    action.kind = static_cast<TACTIONKIND>(3);
    action.flag = true;
    EXPECT_EQ(action.Image(), "M.X.CDOACTION 0;-2;-3; 7; 0;9999;-;3;TRUE");
}
