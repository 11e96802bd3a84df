#include "messages/m-p/pictures.h"

#include "messages/m-p/classes.h"
#include "tests/messages/filled.h"
#include "tests/messages/frame.h"

using namespace m::p;
using messages_test::Frame;

namespace {

struct MP : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.P.CEVENTDATA")) m::p::register_classes();
    }
};

} // namespace

TEST_F(MP, FilledForms) {
    messages_test::expect_travels<COBJOPENPICTHEADER, CLISTOFDISPLAYDATA, CLISTOFCONTROLDATA, CLISTOFPALDATA, CLISTOFBMPPALDATA,
                                  CLISTOFEXTPALDATA, CLISTOFSTYLEDATA, CLISTOFDYNAMICDATA, CLISTOFBMPDATA,
                                  COBJOPENPICTUREDATABIN, COBJOPENPRISTROJEDATABIN, COBJOPENPICTALLDATA, COBJOPENPICTEND,
                                  CPICTB1DLIVE, CEVENTDATA>();
}

TEST_F(MP, DefaultForms) { messages_test::expect_default_forms("M.P", {15, 2264, 12326}); }

TEST_F(MP, DefaultElements) {
    EXPECT_EQ(bytes_of(sqlrec32::TDISPLAYITEM()), Frame().i32(-1).zeros(34).bytes);
    EXPECT_EQ(bytes_of(sqlrec32::TCONTROLDATA()), Frame().i32(0).u8(2).zeros(56).bytes);
    EXPECT_EQ(bytes_of(sqlrec32::TPICTLISTITEM()), Frame().i32(0).i32(1).u32(0).bytes);
    EXPECT_EQ(bytes_of(sqlrec32::TDYNAMICITEM()), Frame().zeros(21).u8(4).bytes);
}

TEST_F(MP, TheListsOfAScriptHaveTheirCountsInFront) {
    Frame frame;
    frame.header().u32(1).i32(-3).i32(2).u32(10).u32(20).text("a").text("b");
    CEVENTDATA script;
    messages::input(frame, script);
    EXPECT_TRUE(frame.at_end());
    EXPECT_TRUE(script.locVars.empty());
    EXPECT_EQ(script.words, (messages::List<std::uint32_t>{10, 20}));
    EXPECT_EQ(script.text1, "a");
    EXPECT_EQ(script.text2, "b");
    ByteStream again;
    messages::output(again, script);
    EXPECT_EQ(again.bytes, frame.bytes);
}
