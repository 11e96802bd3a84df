// The messages of the package M. Its root classes are tested in roots_test.cpp.
#include "messages/m/classes.h"
#include "messages/m/commands.h"
#include "messages/m/connection.h"
#include "messages/m/control.h"
#include "messages/m/logon.h"
#include "messages/m/notices.h"
#include "tests/messages/filled.h"
#include "tests/messages/frame.h"

using messages_test::expect_travels;
using messages_test::Frame;
using namespace m;

namespace {

struct MCore : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.CMESSAGE")) register_classes();
    }
};

} // namespace

TEST_F(MCore, Forms) {
    expect_travels<CCOMMANDMESS, CSETDEBUGINFO, CTRANSANSWER, CTRANSENDWITHUNIVAL, CCONNECTMESS, CANSCONNECT, CANSCONNECTRESULT,
                   CCLIENTINFO, CPREVLOGCONTENT, CCLIENTMODE, WD, CCHANGERDSTATUS, CRDSTARTTIME, CIPCCONNECTINFO, CINTERNALPING,
                   CRLYLOSTCONNECTTOKERNEL, CPACKEDMESS, CTRANSABORT, CUNIVERSALMESSAGE, CANSLOGON, CLOGOFFONHSMESS,
                   CLOGOFFMESS, CIMPERSONATE, CIMPERSONATEANS>();
    expect_travels<CSENDALLVALUE, CSENDALLCHILDVALUE, CALLCHILDVALUEDONE, CSYNCHRORQ, CSYNCHRODONE, CPREPAREFORSUSPENDRQ,
                   CPREPAREFORSUSPENDANS, CBROADCASTMSG, CBROADCASTKERNELSTOPWARNINGMSG, CBROADCASTARCHIVEDISKUSAGEWARNINGMSG,
                   CKV_ARR_MSG, CTRANSINFODESC, CTRANSINFOTRACEBACK, COBJGROUPMEMBERSHIP>();
    for (const int kind : {0, 2, 3}) {
        CDISCONNECT disconnect;
        disconnect.kind = static_cast<std::uint8_t>(kind);
        expect_travels(disconnect);
    }
    for (const bool with_word : {false, true}) {
        CLOGONONHSMESS logon;
        logon.with_word = with_word;
        expect_travels(logon);
    }
    CPASSWORDEXPIREDWARNING warning;
    warning.integer = 7;
    expect_travels(warning);
}

TEST_F(MCore, DefaultForms) { messages_test::expect_default_forms("M", {46, 6565, 10194}); }

TEST_F(MCore, ADisconnectOfAnUnknownKindIsRefused) {
    Frame frame;
    frame.u8(4).header().zeros(84);
    CDISCONNECT message;
    EXPECT_THROW(messages::input(frame, message), errors::RANGE_ERROR);
    EXPECT_EQ(frame.position, 1u);
}

TEST_F(MCore, ConnectAnswerByName) {
    Frame frame;
    frame.header().u8(1).u32(2).u32(3).bounded(64, "four").u8(5).bounded(80, "six").bounded(64, "seven").bounded(32, "eight");
    frame.f64(9.5).u8(1).u32(11).u32(12).u32(13).f64(14.5).u8(15).text("sixteen");
    frame.characters("seventeen...").text("eighteen");
    CANSCONNECT message;
    messages::input(frame, message);
    EXPECT_TRUE(frame.at_end());

    const mess32::TCONNECTINFO& info = message.info;
    EXPECT_EQ(info.outcome, 1);
    EXPECT_EQ(info.client_id, 2u);
    EXPECT_EQ(info.process_word, 3u);
    EXPECT_EQ(info.connection_name, "four");
    EXPECT_EQ(info.reason, mess32::TANSCONNECTRESULT::ACRNEWPROCESSONSBSDISABLED);
    EXPECT_EQ(info.process_name, "eight");
    EXPECT_EQ(info.server_time, 9.5);
    EXPECT_EQ(info.redundancy_state, mess32::TRDSTATE::RS_SBS);
    EXPECT_EQ(info.server_address, 11u);
    EXPECT_EQ(info.connection_word, 13u);
    EXPECT_EQ(info.text_encoding, 15);
    EXPECT_EQ(info.application_data, "sixteen");
    EXPECT_EQ(info.properties, "eighteen");
}

TEST_F(MCore, ConnectRequestByName) {
    Frame frame;
    frame.header(15).bounded(32, "one").u32('Q').u32('L').u32('N').i32(3).i32(12).i32(5).i32(60).bounded(80, "seven");
    frame.bounded(50, "").u8(0).i32(10).bounded(20, "").i32(12).i32(13).u32(14).u8(1).text("{}");
    CCONNECTMESS message;
    messages::input(frame, message);
    EXPECT_TRUE(frame.at_end());

    EXPECT_EQ(message.header.priority, 15u);
    EXPECT_EQ(message.client_name, "one");
    EXPECT_EQ(message.process_code, (std::array<char32_t, 3>{U'Q', U'L', U'N'}));
    EXPECT_EQ(message.watchdog_period, 3);
    EXPECT_EQ(message.major_version, 12);
    EXPECT_EQ(message.minor_version, 5);
    EXPECT_EQ(message.release, 60);
    EXPECT_EQ(message.computer_name, "seven");
    EXPECT_FALSE(message.self_chosen_name);
    EXPECT_EQ(message.console, 10);
    EXPECT_EQ(message.instance_number, 13);
    EXPECT_TRUE(message.reconnect_request);
    EXPECT_EQ(message.client_information, "{}");
}
