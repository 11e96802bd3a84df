#include "messages/m-l/lists.h"

#include <gtest/gtest.h>

#include "messages/m-l/classes.h"
#include "tests/messages/filled.h"

using namespace m::l;

namespace {

struct ML : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.L.CLISTDATA")) register_classes();
    }
};

} // namespace

TEST_F(ML, Forms) {
    messages_test::expect_travels<CGETLISTMSG, CLISTHEADER, CLISTDATA, CLISTDATAPLUS, CLISTCONTROLMSG, CALARMLIST, CICQ_LIST>();
}

TEST_F(ML, DefaultForms) { messages_test::expect_default_forms("M.L", {7, 1142, 3331}); }

TEST_F(ML, AdditionsFollowAllRows) {
    CLISTDATAPLUS list;
    list.rows.resize(2);
    ByteStream stream;
    EXPECT_THROW(messages::output(stream, list), errors::RANGE_ERROR);
    EXPECT_TRUE(stream.bytes.empty());

    list.additions.resize(2);
    list.additions[0].flags_1[0] = true;
    messages::output(stream, list);
    constexpr std::size_t row = 355 + 16, addition = 28;
    ASSERT_EQ(stream.bytes.size(), 51 + 2 * (row + addition));
    EXPECT_EQ(stream.bytes[51 + 2 * row], 1);
}
