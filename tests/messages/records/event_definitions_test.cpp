#include "messages/records/event_definitions.h"

#include <gtest/gtest.h>

#include "tests/support/byte_stream.h"

using namespace eventdefinition;

TEST(EventDefinition, ClassWideForm) {
    CEVENTDATA data;
    data.Number1 = 1;
    data.Number5 = -1;
    ByteStream stream;
    data.Output_Class(stream);
    ASSERT_EQ(stream.bytes.size(), 54u);
    EXPECT_EQ(stream.bytes[4], 26);
    EXPECT_EQ(root_stream::get<std::string>(stream), "EVENTDEFINITION.CEVENTDATA");
    CEVENTDATA read;
    get(stream, read);
    EXPECT_EQ(read, data);
    EXPECT_NE(read, CEVENTDATA());
}

TEST(EventDefinition, FormsAreCompared) {
    EXPECT_NE(TNAMEDINDEX(NamedNumber<32>{"a", 1}), TNAMEDINDEX(NamedNumber<64>{"a", 1}));
    TEVENTITEM left, right;
    EXPECT_EQ(left, right);
    right.Mark = 1;
    EXPECT_NE(left, right);
    right.Mark = 0;
    right.content.emplace<global::TUNIVAL>();
    EXPECT_NE(left, right);
}
