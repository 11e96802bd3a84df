#include "messages/m-opi/operator_client.h"

#include "messages/m-opi/classes.h"
#include "tests/messages/filled.h"
#include "tests/messages/frame.h"

using namespace m::opi;
using messages_test::expect_travels;
using messages_test::Frame;

namespace {

struct MOpi : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.OPI.CDIALOGMSG")) m::opi::register_classes();
    }
};

template <class T>
T of_kind(int kind) {
    T message;
    message.changeKind = static_cast<TCHANGEKIND>(kind);
    return message;
}

} // namespace

TEST_F(MOpi, FilledForms) {
    for (const int kind : {0, 1, 7}) {
        expect_travels(of_kind<CCHANGEPASSWORD>(kind));
        expect_travels(of_kind<CCHANGEPASSWORDONSBS>(kind));
    }
    expect_travels<CCHANGEPASSWORDSTATUS, CQUERYMSG, CANSQUERYMSG, CCHANGEUSERSETTINGS, CCHANGEMACROS, CSTARTTIMEOUTMSG,
                   CSETFOCUS, CGRREPORTDATA, CDIALOGMSG>();
}

TEST_F(MOpi, DefaultForms) { messages_test::expect_default_forms("M.OPI", {11, 2776, 20548}); }

TEST_F(MOpi, PasswordsAndIdentifiersHaveFixedLengths) {
    Frame password;
    password.u8(0).header().f64(1.5).characters("secret").zeros(15).u32(2).u32(3);
    CCHANGEPASSWORDONSBS message;
    messages::input(password, message);
    EXPECT_TRUE(password.at_end());
    EXPECT_EQ(message.password[5], 't');
    EXPECT_EQ(message.word1, 2u);
    EXPECT_EQ(message.word2, 3u);
    EXPECT_EQ(message.Image(), "M.OPI.CCHANGEPASSWORDONSBS 0");

    Frame identifier;
    identifier.u8(1).header().f64(1.5).characters("123456789abc").u32(2).u32(3);
    messages::input(identifier, message = {});
    EXPECT_TRUE(identifier.at_end());
    EXPECT_EQ(message.rfid[11], 'c');
    EXPECT_EQ(message.word2, 3u);
}

TEST_F(MOpi, TheNumberOfDialogItemsIsKeptWhenItIsNegative) {
    CDIALOGMSG none, negative;
    negative.items.announce(-1);
    EXPECT_NE(none, negative);
    ByteStream stream;
    messages::output(stream, negative);
    CDIALOGMSG read;
    messages::input(stream, read);
    EXPECT_EQ(read, negative);
}
