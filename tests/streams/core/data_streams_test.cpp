#include "streams/core/data_streams.h"

#include <gtest/gtest.h>

#include "streams/core/typed_stream.h"
#include "tests/support/memory_pipe.h"

using Bytes = std::vector<std::uint8_t>;
using t3datainputstream::TDATAINPUTSTREAM;
using t3stream_typedstream_wrapper::CT3STREAM_TO_TYPEDSTREAM;

namespace {

struct Line {
    std::shared_ptr<memory_pipe::Pipe> pipe = std::make_shared<memory_pipe::Pipe>();
    memory_pipe::Input input{pipe};
    memory_pipe::Output output{pipe};

    // Each vector arrives as one block. After the last one, the stream ends.
    explicit Line(const std::vector<Bytes>& blocks) {
        for (const Bytes& block : blocks) pipe->write(block);
        pipe->end();
    }
    Line() = default;
};

} // namespace

TEST(DataStreams, WriteLittleEndianValuesWithoutGaps) {
    Line line;
    t3dataoutputstream_le::Write_U32(line.output, 280);
    t3dataoutputstream_le::Write_I16(line.output, -2);
    t3dataoutputstream_le::Write_F64(line.output, 1.0);
    t3dataoutputstream_le::Write_String(line.output, "abc");
    t3dataoutputstream_le::Write_String(line.output, "");
    const Bytes expected = {0x18, 1, 0, 0, 0xFE, 0xFF, 0, 0, 0, 0, 0, 0, 0xF0, 0x3F, 3, 0, 0, 0, 'a', 'b', 'c', 0, 0, 0, 0};
    Bytes written(expected.size());
    TDATAINPUTSTREAM(line.input).Read_Exact(written);
    EXPECT_EQ(written, expected);
}

TEST(DataStreams, ReadersFollowEachOtherWithoutLosingBytes) {
    Line line({{0x18}, {1, 0, 0, 7, 8, 9, 10, 0xFF, 0xFF}, {0, 0}});
    {
        TDATAINPUTSTREAM first(line.input);
        EXPECT_EQ(first.Read_U32(), 280U);
        EXPECT_EQ(first.Read_U8(), 7);
    }
    TDATAINPUTSTREAM second(line.input);
    const auto view = second.Read_View(2);
    EXPECT_EQ(Bytes(view.begin(), view.end()), (Bytes{8, 9}));
    EXPECT_EQ(second.Read_I8(), 10);
    EXPECT_EQ(second.Read_View(100).size(), 2U);
    EXPECT_THROW(second.Read_U32(), errors::END_ERROR);
    EXPECT_EQ(second.Last_Error()->Message(), "Connection closed.");
}

TEST(DataStreams, AdapterKeepsTheBeginningOfAMessageAndCounts) {
    Line line({Bytes(7, 1), Bytes(100, 2)});
    CT3STREAM_TO_TYPEDSTREAM adapter(line.input, line.output);
    Bytes buffer(7);
    adapter.Read(buffer);
    adapter.Reset();
    buffer.resize(60);
    adapter.Read(buffer);
    buffer.resize(10);
    adapter.Read(buffer);
    EXPECT_EQ(Bytes(adapter.Captured_Bytes().begin(), adapter.Captured_Bytes().end()), Bytes(64, 2));
    buffer.resize(31);
    EXPECT_THROW(adapter.Read(buffer), errors::END_ERROR);
    EXPECT_EQ(adapter.Last_Error()->Message(), "Connection closed.");
    EXPECT_EQ(adapter.Bytes_Read(), 77);
    adapter.Write(Bytes(1000));
    EXPECT_EQ(adapter.Bytes_Written(), 1000);
}
