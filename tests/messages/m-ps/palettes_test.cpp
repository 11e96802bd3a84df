#include "messages/m-ps/palettes.h"

#include "messages/m-ps/classes.h"
#include "tests/messages/filled.h"
#include "tests/messages/frame.h"

using namespace m::ps;
using messages_test::Frame;

namespace {

struct MPs : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.PS.CPALETTE")) m::ps::register_classes();
    }
};

} // namespace

TEST_F(MPs, FilledForms) {
    messages_test::expect_travels<CCOLORTABLEACTION, CCOLORTABLE, CGETCOLORPALETTE, CCOLORPALETTE, CPICBITMAPDATA,
                                  CBITMAPSYNCHRO, CAUTOCONFIGBMP, CGETSTYLEDEFDATA, CSTYLEDEFDATA, CGETALLPALDEFDATA, CPALETTE,
                                  CBMPPAL, CEXTPAL>();
}

TEST_F(MPs, DefaultForms) { messages_test::expect_default_forms("M.PS", {13, 16553, 48725}); }

TEST_F(MPs, DefaultEntries) {
    Frame palette, bitmap_palette, extended_palette;
    palette.i32(1).bounded(80, "").u8(1);
    for (int i = 0; i < 15; ++i) palette.i32(-1);
    palette.u8(0);
    bitmap_palette.i32(1).bounded(80, "").u8(1).i32(-1).i32(-1).i32(-1).u8(0).zeros(40);
    extended_palette.i32(1).bounded(80, "").u8(2).i32(-1).i32(-1).i32(1).u8(1);
    EXPECT_EQ(bytes_of(sqlrec32::TPALETTEDATA()), palette.bytes);
    EXPECT_EQ(bytes_of(sqlrec32::TBMPPALDATA()), bitmap_palette.bytes);
    EXPECT_EQ(bytes_of(sqlrec32::TEXTPALDATA()), extended_palette.bytes);
}

TEST_F(MPs, ABitmapHasItsSizeInFront) {
    Frame frame;
    frame.i32(3).header().bounded(20, "dir").u32(1).bounded(64, "name").f64(2.5).characters("BMP");
    CPICBITMAPDATA message;
    messages::input(frame, message);
    EXPECT_TRUE(frame.at_end());
    EXPECT_EQ(message.text1, "dir");
    EXPECT_EQ(message.ObjName, "name");
    EXPECT_EQ(message.real1, 2.5);
    EXPECT_EQ(message.data, (messages::SizedBytes{'B', 'M', 'P'}));
}
