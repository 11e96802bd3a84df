// Tests the stream header and TLS with the server and the client of the TLS library's own program. These do not know the first
// bytes of the header, so a relay sends and checks these bytes for them.
#include <gtest/gtest.h>

#include <future>
#include <thread>

#include <fcntl.h>

#include "platform/child_process.h"
#include "streams/connection/stream_header.h"
#include "streams/core/data_streams.h"
#include "streams/tcpip/tcpip_streams.h"
#include "streams/tls/tls_streams.h"
#include "tests/support/credentials.h"
#include "tests/support/loopback.h"
#include "tests/support/memory_pipe.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

namespace {

using memory_pipe::Chain;
using t3datainputstream::TDATAINPUTSTREAM;
using namespace std::string_literals;

constexpr dico_serviceid::TSERVICEID service = {'a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i', 'j', 'k', 'l', 'm', 'n', 'o', 'p'};

bool has(const std::string& text, std::string_view part) { return text.find(part) != std::string::npos; }

void write(const Chain& chain, const std::string& text) {
    chain->Top().output.Write({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
}

std::string read(const Chain& chain, std::size_t count) {
    std::string text(count, ' ');
    TDATAINPUTSTREAM(chain->Top().input).Read_Exact({reinterpret_cast<std::uint8_t*>(text.data()), count});
    return text;
}

// Sends the bytes `says` and expects the bytes `expects`. Then forwards everything until both sides have ended.
std::jthread relay(Chain ours, const commsocket::TSOCKET& socket, std::string says, std::string expects) {
    return std::jthread([=, ours = std::move(ours)] {
        const Chain theirs = tcpip_streams::make_chain(socket);
        write(ours, says);
        EXPECT_EQ(read(ours, expects.size()), expects);
        const auto pass = [](const Chain& from, const Chain& to) {
            for (auto block = from->Top().input.Read(); !block.Data.empty(); block = from->Top().input.Read()) {
                to->Top().output.Write(block.Data);
            }
            to->Top().output.Close();
        };
        const std::jthread back([&] { pass(theirs, ours); });
        pass(ours, theirs);
    });
}

class OpenSsl {
public:
    OpenSsl(const std::string& arguments, const std::string& side, int input = platform::ProgramStart::nowhere)
        : process_(start(arguments, side, input)) {}
    ~OpenSsl() { process_.kill(); }

    std::string output_after(const std::string& text) {
        while (!has(output_, text) || !output_.ends_with('\n')) {
            if (process_.wait(std::chrono::milliseconds(1))) throw std::runtime_error("it has ended: " + output_);
        }
        return output_.substr(output_.find(text) + text.size());
    }
    std::string output_at_end() {
        process_.wait(std::nullopt);
        return output_;
    }

private:
    platform::ProgramStart start(const std::string& arguments, const std::string& side, int input) {
        platform::ProgramStart start;
        start.words =
            platform::split_command_line("openssl " + arguments + " -verify_return_error -CAfile authority.pem -cert " + side +
                                         "_certificate.pem -key " + side + "_key.pem");
        start.directory = credentials::path("own");
        start.streams[0] = input;
        start.sinks.fill([this](std::span<const std::uint8_t> bytes) { output_.append(bytes.begin(), bytes.end()); });
        return start;
    }

    std::string output_;
    platform::ChildProcess process_;
};

// The parameter is the peer's options: one peer accepts any TLS version, and one only the newest.
struct ForeignPeer : testing::TestWithParam<std::string> {
    ForeignPeer() { t3iostream_tls::Library_Startup(); }
    const TestSettings settings{credentials::server_settings() + credentials::trusted()};
    const WrittenLines written;

    void expect_refusal(std::string_view reason) const {
        const auto lines = written.take();
        ASSERT_EQ(lines.size(), 1U);
        EXPECT_TRUE(lines[0].starts_with("E Connect error. Message = error:") && has(lines[0], reason)) << lines[0];
    }
};

} // namespace

TEST_P(ForeignPeer, AsServer) {
    OpenSsl server("s_server -accept 127.0.0.1:0 -naccept 1 -rev -Verify 1 " + GetParam(), "server");
    commsocket::TSOCKET socket;
    ASSERT_TRUE(dico_commsock::OpenAndConnectSocket("127.0.0.1", socket, std::stoi(server.output_after("ACCEPT 127.0.0.1:"))));
    auto [here, there] = memory_pipe::connection();
    const std::jthread relaying = relay(std::move(there), socket, "kernel\0\1"s, "me\0\1\0"s);
    const Chain chain = std::move(here);

    const auto connect = [&] { stream_header::connect(*chain, {"me", credentials::client(), false, service}); };
    if (GetParam() == "-tls1_3") {
        EXPECT_THROW(connect(), errors::END_ERROR);
        return expect_refusal("alert protocol version");
    }
    connect();
    write(chain, "!\n");
    EXPECT_EQ(read(chain, 18), "!ponmlkjihgfedcba\n");
    EXPECT_EQ(chain->Description(), "memory (kernel)|TLS");
    EXPECT_EQ(chain->TLS_Level(), tls_params::TTLSLEVEL::TLSL_TLSPEERAUTH);
    EXPECT_GT(chain->Certificate_Expiry(), nrcalendar::Clock());
    chain->Top().output.Close();
    EXPECT_PRED2(has, server.output_at_end(), "Protocol version: TLSv1.2");
}

TEST_P(ForeignPeer, AsClient) {
    struct Service final : dcsd_stream::CDCSD_STREAM {
        void Dispatch_Stream(Chain chain) override {
            write(chain, "got " + read(chain, 5) + " over " + chain->Description() + "\n");
            chain->Top().output.Close();
            EXPECT_FALSE(chain->Top().input.Read().Error) << "the peer answers the notification";
        }
    } receiver;
    dcsd_stream_imp::CDCSD_STREAM_IMP dispatcher;
    dispatcher.Register(service, receiver);

    const Loopback loopback;
    const platform::Descriptor input(open(settings.directory().file("input", "abcdefghijklmnophello").c_str(), O_RDONLY));
    OpenSsl client("s_client -brief -ign_eof -connect 127.0.0.1:" + std::to_string(loopback.port()) + " " + GetParam(),
                   "client", input.number());
    auto [here, there] = memory_pipe::connection();
    const std::jthread relaying = relay(std::move(there), loopback.accept(), "peer\0\1\0"s, "\0\1"s);
    dispatcher.Dispatch_Stream(std::move(here));

    if (GetParam() == "-tls1_3") return expect_refusal("unsupported protocol");
    const std::string output = client.output_at_end();
    EXPECT_PRED2(has, output, "Protocol version: TLSv1.2");
    EXPECT_PRED2(has, output, "got hello over memory (peer)|TLS\n");
}

INSTANTIATE_TEST_SUITE_P(Versions, ForeignPeer, testing::Values("", "-tls1_3"),
                         [](const auto& options) { return options.param.empty() ? "Any" : "OnlyNewest"; });
