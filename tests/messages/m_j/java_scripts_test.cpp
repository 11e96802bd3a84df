#include "messages/m_j/java_scripts.h"

#include "messages/m_j/classes.h"
#include "tests/messages/filled.h"
#include "tests/messages/frame.h"

using namespace m_j;
using messages_test::expect_travels;

namespace {

struct MJ : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M_J.CJAVASOURCE")) m_j::register_classes();
    }
};

// Makes a message in which the words before the header are not zero.
template <class T>
T with_word() {
    T message;
    message.word1 = 0x01020304;
    if constexpr (requires { message.code1; }) message.code1 = 5;
    if constexpr (requires { message.word2; }) message.word2 = 0x06070809;
    return message;
}

} // namespace

TEST_F(MJ, FilledForms) {
    expect_travels(with_word<CJAVACFGINFO>());
    expect_travels(with_word<CJAVABYTECODE>());
    expect_travels(with_word<CJAVASTRUCTDEFBYTECODENAMED>());
    expect_travels(with_word<CJAVASTRUCTDEFBYTECODECACHE>());
    expect_travels(with_word<CJAVAGETRENAMEDSOURCE>());
    expect_travels(with_word<CJAVASOURCE>());
    expect_travels(with_word<CJAVACLIENTCOMPILEINFO>());
    expect_travels(with_word<CJAVARUNTIMEERROR>());
    expect_travels<CJAVACOMPILERESULTMSG>();
}

TEST_F(MJ, DefaultForms) { messages_test::expect_default_forms("M_J", {9, 364, 94}); }

TEST_F(MJ, Utf32TextsTravelAsTheirCharacters) {
    messages_test::Frame frame;
    frame.u32(1).u8(2).i32(2).i32(-1).i32(3).header().u32('a').u32('b').characters("xyz");
    CJAVABYTECODE message;
    messages::input(frame, message);
    EXPECT_TRUE(frame.at_end());
    EXPECT_EQ(message.text1, (Utf32Text{U'a', U'b'}));
    EXPECT_TRUE(message.text2.empty());
    EXPECT_EQ(message.byteCode, (messages::SizedBytes{'x', 'y', 'z'}));

    // Texts with the lengths 0 and -1 are both empty, but they are not equal.
    CJAVASOURCE left, right;
    right.text1.announce(-1);
    EXPECT_NE(left, right);
}
