#include "streams/core/input_filters.h"

#include <gtest/gtest.h>

#include <random>

#include "tests/support/memory_pipe.h"

using Bytes = std::vector<std::uint8_t>;
using t3datainputstream::TDATAINPUTSTREAM;

TEST(InputFilters, GiveBackWhatTheirPartnersWrite) {
    auto [here, there] = memory_pipe::connection();
    std::mt19937 random(1);
    Bytes sent;
    const auto send = [&, &sender = *here](std::size_t size) {
        Bytes piece(size);
        for (auto& byte : piece) byte = static_cast<std::uint8_t>(random() % 5);
        sender.Top().output.Write(piece);
        sender.Top().output.Flush();
        sent.insert(sent.end(), piece.begin(), piece.end());
    };
    send(3);
    t3streamchain::push_scrambler(*here);
    t3streamchain::push_compressor(*here);
    for (const std::size_t size : {3U, 499U, 70'000U, 200'000U}) send(size);
    here->Top().output.Close();

    // The same stream, divided into other blocks. The first block ends after the first scrambled byte.
    Bytes wire;
    for (auto block = there->Top().input.Read(); !block.Data.empty(); block = there->Top().input.Read()) {
        wire.insert(wire.end(), block.Data.begin(), block.Data.end());
    }
    auto [cutter, cut] = memory_pipe::connection();
    for (std::size_t at = 0, size = 4; at < wire.size(); at += size, size = 1 + random() % 20'000) {
        size = std::min(size, wire.size() - at);
        cutter->Top().output.Write(std::span(wire).subspan(at, size));
    }
    cutter->Top().output.Close();

    Bytes received(sent.size());
    TDATAINPUTSTREAM(cut->Top().input).Read_Exact(std::span(received).first(3));
    t3streamchain::push_scrambler(*cut);
    t3streamchain::push_compressor(*cut);
    {
        TDATAINPUTSTREAM reader(cut->Top().input);
        reader.Read_Exact(std::span(received).subspan(3, 1));
    }
    TDATAINPUTSTREAM reader(cut->Top().input);
    reader.Read_Exact(std::span(received).subspan(4));
    EXPECT_TRUE(received == sent);
    EXPECT_THROW(reader.Read_U8(), errors::END_ERROR);
    EXPECT_EQ(reader.Last_Error()->Message(), "Connection closed unexpectedly.");
}

TEST(InputFilters, RefuseBlocksThatNoWriterMakes) {
    const auto error_of = [](std::initializer_list<std::int32_t> lengths, std::size_t bytes) {
        const auto pipe = std::make_shared<memory_pipe::Pipe>();
        for (const std::int32_t length : lengths) pipe->write(root_stream::to_bytes(length));
        pipe->write(Bytes(bytes));
        pipe->end();
        memory_pipe::Input source(pipe);
        const auto filter = std::make_unique<t3inputstream_blzpack::CT3INPUTSTREAM_BLZPACK>(source);
        const auto block = filter->Read();
        return block.Error ? block.Error->Message() : "";
    };
    const std::string invalid = "Invalid compressed block.";
    EXPECT_EQ(error_of({64'000}, 64'000), "");
    EXPECT_EQ(error_of({64'001}, 64'001), invalid);
    EXPECT_EQ(error_of({0, 5}, 100), invalid);
    EXPECT_EQ(error_of({-72'065, 64'000}, 72'065), invalid);
    EXPECT_EQ(error_of({INT32_MIN, 5}, 100), invalid);
    EXPECT_EQ(error_of({-100, 64'001}, 100), invalid);
    EXPECT_EQ(error_of({-100, 0}, 100), invalid);
    EXPECT_EQ(error_of({-100, -1}, 100), invalid);
    EXPECT_EQ(error_of({-3, 1000}, 3), invalid) << "unpacks to fewer bytes";
    EXPECT_EQ(error_of({10}, 9), "Connection closed unexpectedly.");
}
