#include "messages/m-auth/auth.h"

#include "messages/m-auth/classes.h"
#include "tests/messages/filled.h"

using namespace m::auth;

namespace {

struct MAuth : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.AUTH.CAUTHMSG")) register_classes();
    }
};

} // namespace

TEST_F(MAuth, Forms) {
    messages_test::expect_travels<CAUTHUSERMSG>({});
    for (const auto method : enumeration::values<TAUTHMETHOD>()) {
        CAUTHMSG message;
        message.AuthMethod = method;
        messages_test::expect_travels(message);
    }
    messages_test::expect_default_forms("M.AUTH", {2, 236, 20});
}

TEST_F(MAuth, TheMethodPicksTheFields) {
    CAUTHMSG message;
    message.AuthMethod = TAUTHMETHOD::AUTH_NTLM;
    message.token = {1, 2, 3, 4, 5};
    ByteStream ntlm;
    messages::output(ntlm, message);
    EXPECT_EQ(ntlm.bytes.size(), 38u);
    EXPECT_EQ(ntlm.bytes[1], 5);

    // An authentication method without a token still has a length field. Its value is ignored, but it must be written back
    // unchanged.
    ByteStream rfid{4, 0xFF, 0xFF, 0xFF, 0x7F};
    rfid.bytes.resize(5 + 27 + 12);
    messages::input(rfid, message);
    EXPECT_TRUE(rfid.at_end());
    ByteStream again;
    messages::output(again, message);
    EXPECT_EQ(again.bytes, rfid.bytes);

    ByteStream unknown{7, 0, 0, 0, 0};
    EXPECT_THROW(messages::input(unknown, message), errors::RANGE_ERROR);
}
