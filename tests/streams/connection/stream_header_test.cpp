#include "streams/connection/stream_header.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <future>

#include "streams/core/data_streams.h"
#include "streams/tls/tls_streams.h"
#include "tests/support/memory_pipe.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

using Bytes = std::vector<std::uint8_t>;
using dico_serviceid::STREAM_CONO_OBSERVABLE;
using dico_serviceid::STREAM_KERNEL_CLIENT;
using memory_pipe::Chain;
using t3datainputstream::TDATAINPUTSTREAM;
using tls_params::TTLSPARAMS;

namespace {

// A dispatcher with one service, which keeps the stream that it gets for the test.
struct Accepting final : dcsd_stream::CDCSD_STREAM {
    dcsd_stream_imp::CDCSD_STREAM_IMP dispatcher;
    Chain accepted;
    std::future<void> done;

    explicit Accepting(Chain chain) {
        dispatcher.Register(STREAM_KERNEL_CLIENT, *this);
        done = std::async(std::launch::async,
                          [this, passed = std::move(chain)]() mutable { dispatcher.Dispatch_Stream(std::move(passed)); });
    }
    void Dispatch_Stream(Chain chain) override { accepted = std::move(chain); }
};

Bytes bytes_of(std::string_view text) { return {text.begin(), text.end()}; }

// Reads everything that the peer still sends, up to the end of the connection.
Bytes rest_of(const Chain& chain) {
    Bytes all;
    for (auto block = chain->Top().input.Read(); !block.Data.empty(); block = chain->Top().input.Read()) {
        all.insert(all.end(), block.Data.begin(), block.Data.end());
    }
    return all;
}

} // namespace

TEST(StreamHeader, BothSidesPutTheSameFiltersOn) {
    const TestSettings settings;
    for (const bool compression : {false, true}) {
        auto [here, there] = memory_pipe::connection();
        Accepting accepting(std::move(there));
        stream_header::connect(*here, {"Z\xFCrich", TTLSPARAMS{}, compression, STREAM_KERNEL_CLIENT});
        t3dataoutputstream_le::Write_U32(here->Top().output, 280);
        here->Top().output.Flush();
        accepting.done.get();
        ASSERT_TRUE(accepting.accepted);
        EXPECT_EQ(TDATAINPUTSTREAM(accepting.accepted->Top().input).Read_U32(), 280U);
        EXPECT_EQ(here->Description(), compression ? "memory ()|PACKED" : "memory ()");
        EXPECT_EQ(accepting.accepted->Description(), compression ? "memory (Zürich)|PACKED" : "memory (Zürich)");
    }
}

// Checks the exact bytes that this side sends. The second part is scrambled, with the starting key 0x5A.
TEST(StreamHeader, Bytes) {
    const TestSettings settings;
    auto [here, there] = memory_pipe::connection();
    there->Top().output.Write(bytes_of(std::string_view("kernel\0", 7)));
    stream_header::connect(*here, {"me", TTLSPARAMS{}, false, STREAM_KERNEL_CLIENT});
    here->Top().output.Flush();
    here->Top().output.Close();
    const Bytes sent = rest_of(there);
    ASSERT_EQ(sent.size(), 5U + 16U);
    EXPECT_EQ(Bytes(sent.begin(), sent.begin() + 5), (Bytes{'m', 'e', 0, 0, 0}));
    std::uint8_t key = 0x5A;
    for (std::size_t i = 0; i < 16; ++i) {
        const std::uint8_t byte = sent[5 + i];
        EXPECT_EQ(byte ^ key, STREAM_KERNEL_CLIENT[i]);
        key = static_cast<std::uint8_t>(byte * (byte + 1));
    }
}

TEST(StreamHeader, AcceptingSideRefuses) {
    const TestSettings settings;
    const WrittenLines written;
    using Lines = std::vector<std::string>;
    const auto answer_to = [](const std::string& description, const Bytes& rest) {
        auto [here, there] = memory_pipe::connection();
        Accepting accepting(std::move(there));
        here->Top().output.Write(bytes_of(description));
        here->Top().output.Write(rest);
        here->Top().output.Close();
        accepting.done.get();
        EXPECT_FALSE(accepting.accepted);
        return rest_of(here);
    };
    const Bytes only_description = {0};
    Bytes unscrambled(3 + STREAM_KERNEL_CLIENT.size());
    std::ranges::copy(STREAM_KERNEL_CLIENT, unscrambled.begin() + 3);

    const std::string longest(256, 'x');
    EXPECT_EQ(answer_to(longest, unscrambled), only_description);
    const Lines lines = written.take();
    ASSERT_EQ(lines.size(), 1U);
    EXPECT_TRUE(lines[0].starts_with("I Unknown T3 stream service ID (")) << lines[0];
    EXPECT_TRUE(lines[0].ends_with(") from memory (" + longest + "). Closing stream. ()")) << lines[0];

    EXPECT_EQ(answer_to(longest + "x", unscrambled), only_description);
    EXPECT_EQ(answer_to("me", {0, 0}), only_description) << "it goes in the middle";
    EXPECT_EQ(written.take(), Lines{});

    // First with the TLS library but without TLS settings, then with the settings but without the library.
    t3iostream_tls::Library_Startup();
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(answer_to("me", {0, 1, 0}), (Bytes{0, 0}));
        EXPECT_EQ(written.take().back(), "E Connect error. TLS requested by client memory (me), but not enabled on server.");
        t3iostream_tls::TLS_Available = false;
        registrykey::Write_String(registrykey::Base_Key() + "cfg_\\TLS_Server\\TLS_CertFile", "[test]");
        registrykey::Write_String(registrykey::Base_Key() + "cfg_\\TLS_Server\\TLS_KeyFile", "[test]");
    }

    registrykey::Write_String(registrykey::Base_Key() + "cfg_\\TLS_Server\\TLS_RequiredLevel", "TLSNoPeerAuth");
    EXPECT_EQ(answer_to("me", unscrambled), only_description);
    EXPECT_EQ(written.take(), Lines{"E Connect error. The required TLS level is not reached."});
}

TEST(StreamHeader, ConnectingSideNeverDoesWithoutTheTlsThatItWants) {
    const TestSettings settings;
    const WrittenLines written;
    const auto error_for = [&](const Bytes& answers, const TTLSPARAMS& tls) {
        auto [here, there] = memory_pipe::connection();
        there->Top().output.Write(answers);
        EXPECT_THROW(stream_header::connect(*here, {"", tls, false, STREAM_KERNEL_CLIENT}), errors::END_ERROR);
        here->Top().output.Close();
        EXPECT_EQ(rest_of(there).size(), 3U) << "description and requests, but no service";
        const auto lines = written.take();
        return lines.empty() ? "" : lines.front();
    };
    TTLSPARAMS tls;
    tls.Level = tls_params::TTLSLEVEL::TLSL_TLSPEERAUTH;
    EXPECT_EQ(error_for({0, 0}, tls), "E Connect error. TLS is not enabled on the server.");
    t3iostream_tls::TLS_Available = false; // as if the library was missing
    EXPECT_EQ(error_for({0, 1}, tls), "E Connect error. Message = TLS is not available.");
    registrykey::Write_String(registrykey::Base_Key() + "cfg_\\TLS_Client\\TLS_RequiredLevel", "TLSPeerAuth");
    EXPECT_EQ(error_for({0}, TTLSPARAMS{}), "E Connect error. The required TLS level is not reached.");
}

TEST(StreamHeader, ServicesHaveOneReceiver) {
    auto [here, there] = memory_pipe::connection();
    there->Top().output.Close();
    Accepting accepting(std::move(here));
    accepting.done.get();
    accepting.dispatcher.Register(STREAM_CONO_OBSERVABLE, accepting);
    EXPECT_THROW(accepting.dispatcher.Register(STREAM_KERNEL_CLIENT, accepting), errors::PROGRAM_ERROR);
}
