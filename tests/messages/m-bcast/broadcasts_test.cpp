#include "messages/m-bcast/broadcasts.h"

#include <gtest/gtest.h>

#include "messages/core/class_registry.h"
#include "messages/m-bcast/classes.h"
#include "tests/support/byte_stream.h"

using namespace m::bcast;

namespace {

struct MBcast : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.BCAST.CBCINFO")) register_classes();
    }
};

// The number of bytes that the class's own fields need in a datagram.
template <class T>
std::size_t part_size(T message = {}) {
    ByteStream stream;
    message.part(root_stream::Writer{stream});
    return stream.bytes.size();
}

} // namespace

TEST_F(MBcast, PartsOfADatagram) {
    EXPECT_EQ(part_size<CBCINFO>(), 177u);
    EXPECT_EQ(part_size<CBCINFO_1_KRNL>(), 52u);
    EXPECT_EQ(part_size<CBCINFO_1_1_REDUNDKRNL>(), 122u);
    EXPECT_EQ(part_size<CBCINFO_1_2_KRNL>(), 112u);
    EXPECT_EQ(part_size<CBCINFO_1_1_1_REDUNDKRNL>(), 40u);
    CBCRDTABLE table;
    table.Entries.resize(3);
    EXPECT_EQ(part_size(table), 4u + 36 + 3 * 89);
    EXPECT_EQ(table.Entries[2].EntryState, mess32::TRDSTATE::RS_TS);
}

TEST_F(MBcast, TheClassesAreForTracesAndCopiesOnly) {
    rd::CIAMHOT hot;
    hot.GroupName = "PLANT";
    EXPECT_EQ(hot.Image(), "M.BCAST.RD.CIAMHOT 0");
    const auto copied = messages::copy(hot);
    ASSERT_NE(dynamic_cast<rd::CIAMHOT*>(copied.get()), nullptr);
    EXPECT_EQ(static_cast<rd::CIAMHOT&>(*copied).GroupName, "PLANT");

    ByteStream stream;
    EXPECT_THROW(messages::write_with_class(stream, hot), errors::PROGRAM_ERROR);
    put(stream, std::string("M.BCAST.CBCINFO"));
    EXPECT_THROW(messages::read_with_class<m::CMESSAGE>(stream), messages::UNKNOWN_CLASS);
}
