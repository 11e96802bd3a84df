#include "streams/tls/tls_streams.h"

#include <gtest/gtest.h>

#include <functional>
#include <future>
#include <thread>

#include <openssl/err.h>

#include "platform/child_process.h"
#include "streams/core/data_streams.h"
#include "streams/tls/certificates.h"
#include "streams/tls/library_binding.h"
#include "tests/support/credentials.h"
#include "tests/support/memory_pipe.h"
#include "tests/support/temporary_directory.h"
#include "tests/support/written_lines.h"
#include "values/nrcalendar/field_times.h"

namespace t3iostream_tls {
namespace {

using memory_pipe::Chain;
using t3datainputstream::TDATAINPUTSTREAM;
using tls_params::TTLSLEVEL;
using tls_params::TTLSPARAMS;
using Bytes = std::vector<std::uint8_t>;
using Lines = std::vector<std::string>;

bool has(const std::string& text, std::string_view part) { return text.find(part) != std::string::npos; }

// Runs the program `openssl` and returns its output.
std::string openssl(const std::string& arguments) {
    std::string output;
    platform::ProgramStart start;
    start.words = platform::split_command_line("openssl " + arguments);
    start.streams.fill(platform::ProgramStart::nowhere);
    start.sinks[0] = [&](std::span<const std::uint8_t> bytes) { output.append(bytes.begin(), bytes.end()); };
    EXPECT_EQ(platform::ChildProcess(std::move(start)).wait(std::nullopt), 0) << arguments;
    return output;
}
std::string quoted(const std::string& name) { return "\"" + credentials::path(name) + "\""; }

struct End {
    explicit End(Chain transport) : chain(std::move(transport)), below(chain->Top()) {}

    // Starts TLS on this side. After a failure, closes the connection, as the callers in the program do.
    void open(const TTLSPARAMS& params) {
        TCREATERESULT result = Create(below.input, below.output, params);
        if (result.Error) {
            error = result.Error->Message();
            return below.output.Close();
        }
        expiry = result.Cert_Expiry;
        chain->Push(std::move(result.Input), std::move(result.Output));
    }
    t3outputstream::CT3OUTPUTSTREAM& output() const { return chain->Top().output; }
    // The next bytes, "(end)" or the error message.
    std::string read() const {
        const auto block = chain->Top().input.Read();
        return block.Error          ? block.Error->Message()
               : block.Data.empty() ? "(end)"
                                    : std::string(block.Data.begin(), block.Data.end());
    }

    Chain chain;
    t3streamchain::Stream_Chain::Pair below;
    std::string error;
    nrcalendar::TTIME expiry = -1;
};

struct Session {
    explicit Session(const TTLSPARAMS& of_client = credentials::client(), const TTLSPARAMS& of_server = credentials::server()) {
        const std::jthread accepting([&] { server.open(of_server); });
        client.open(of_client);
    }

    memory_pipe::Connection connection = memory_pipe::connection();
    End client{std::move(connection.first)};
    End server{std::move(connection.second)};
};

struct Tls : testing::Test {
    Tls() { Library_Startup(); }
    const WrittenLines written;
};

TEST_F(Tls, WhoIsAccepted) {
    const std::string encrypted_key = openssl("pkey -aes128 -passout pass:secret -in " + quoted("own/server_key.pem"));
    const std::string other_type = openssl("genpkey -algorithm ed25519");
    const std::string weak = openssl("req -x509 -newkey rsa:1024 -noenc -subj /CN=weak -keyout -");
    const std::string closed(unexpected_end); // there is no alert that gives the other side a reason
    using Change = std::function<void(TTLSPARAMS & client, TTLSPARAMS & server)>;
    const struct {
        Change change;
        std::string client, server; // parts of the error messages of the two sides
    } cases[] = {
        {[](auto&, auto&) {}, "", ""},
        {[](auto& client, auto& server) { client.Certificate = "", server.Level = TTLSLEVEL::TLSL_TLSNOPEERAUTH; }, "", ""},
        {[](auto& client, auto&) { client.Private_Key = ""; }, closed, "peer did not return a certificate"},
        {[](auto&, auto& server) { server.Trusted = {credentials::text("foreign/authority.pem")}; }, closed,
         "certificate verify failed"},
        {[](auto& client, auto&) { client.Trusted[0].insert(0, credentials::text("foreign/authority.pem")); },
         "certificate verify failed", closed},
        {[](auto& client, auto&) { client.Trusted = {""}; }, "no start line", closed},
        {[](auto&, auto& server) { server.Private_Key = ""; }, closed, "no shared cipher"},
        {[](auto&, auto& server) { server.Certificate = "text"; }, closed, "no start line"},
        // The decryption notices a wrong password only in 255 of 256 cases. Otherwise, the key cannot be read.
        {[&](auto&, auto& server) { server.Private_Key = encrypted_key; }, closed, " routines::"},
        {[&](auto&, auto& server) { server.Private_Key = credentials::text("own/client_key.pem"); }, closed,
         "key values mismatch"},
        {[&](auto&, auto& server) { server.Private_Key = other_type; }, closed, "no certificate assigned"},
        {[&](auto&, auto& server) { server.Private_Key = server.Certificate = weak; }, closed, "ee key too small"},
    };
    for (const auto& expected : cases) {
        TTLSPARAMS client = credentials::client(), server = credentials::server();
        expected.change(client, server);
        const Session session(client, server);
        EXPECT_PRED2(has, session.client.error, expected.client);
        EXPECT_PRED2(has, session.server.error, expected.server);
        EXPECT_EQ(session.client.error.empty() && session.server.error.empty(), expected.client.empty())
            << session.server.error;
        EXPECT_EQ(ERR_peek_error(), 0U);
    }
    EXPECT_TRUE(ssl::certificates::Load_Private_Key(encrypted_key, "secret"));
}

TEST_F(Tls, TellsWhenTheOwnCertificateExpires) {
    const TemporaryDirectory directory;
    for (const std::string days : {"30", "12000", "2000000"}) { // certificates have another date format from 2050 on
        TTLSPARAMS server = credentials::server();
        server.Certificate = openssl("x509 -in " + quoted("own/server_certificate.pem") + " -key " +
                                     quoted("own/server_key.pem") + " -days " + days);
        const TTLSPARAMS client{.Level = TTLSLEVEL::TLSL_TLSNOPEERAUTH,
                                .Role = tls_params::TTLSROLE::TLS_CLIENT_CONNECT,
                                .Certificate = "",
                                .Private_Key = "",
                                .Trusted = {}};
        server.Level = TTLSLEVEL::TLSL_TLSNOPEERAUTH;
        const Session session(client, server);
        EXPECT_EQ(session.client.expiry, 0.0);
        if (days == "2000000") {
            EXPECT_EQ(session.server.expiry, 0.0);
        } else {
            EXPECT_EQ("notAfter=" + nrcalendar::lnk::Image(session.server.expiry, "rrrr-mm-dd hh:mi:ss") + "Z\n",
                      openssl("x509 -noout -enddate -dateopt iso_8601 -in " + directory.file("c.pem", server.Certificate)));
        }
    }
}

TEST_F(Tls, ReadsRevocationLists) {
    const TemporaryDirectory directory;
    const std::string settings = "[ca]\ndefault_ca=c\n[c]\ndefault_md=sha256\ndatabase=" + directory.file("index", "") + "\n";
    const std::string list = openssl("ca -gencrl -crldays 1 -config " + directory.file("ca.cnf", settings) + " -cert " +
                                     quoted("own/server_certificate.pem") + " -keyfile " + quoted("own/server_key.pem"));
    EXPECT_TRUE(ssl::certificates::Load_CRL(list));
    EXPECT_FALSE(ssl::certificates::Load_CRL({}));
    EXPECT_NE(ERR_get_error(), 0U);
}

TEST_F(Tls, EachDirectionEndsByItself) {
    const Session session;
    session.client.output().Write(Bytes(25'000, 'x'));
    session.client.output().Close();
    for (const std::size_t size : {10'000U, 10'000U, 5'000U}) EXPECT_EQ(session.server.read(), std::string(size, 'x'));
    EXPECT_EQ(session.server.read(), "(end)");
    EXPECT_EQ(session.server.read(), "(end)");

    session.server.output().Write(Bytes{'o', 'k'});
    session.server.below.output.Close();
    EXPECT_EQ(session.client.read(), "ok");
    EXPECT_EQ(session.client.read(), "TLS connection closed unexpectedly.");
    EXPECT_EQ(written.take(), Lines{});
}

TEST_F(Tls, WhatADatabaseDriverLeavesInTheErrorQueueDoesNoHarm) {
    const auto leave_error = [] { ERR_raise(ERR_LIB_SSL, SSL_R_BAD_LENGTH); };
    leave_error();
    const Session session;
    ASSERT_EQ(session.client.error, "");
    leave_error();
    session.client.output().Write(Bytes{'a'});
    leave_error();
    EXPECT_EQ(session.server.read(), "a");
}

TEST_F(Tls, ADamagedRecordEndsTheSession) {
    const Session session;
    session.client.output().Write(Bytes{'a'});
    session.server.below.input.Give_Back(
        [](std::span<std::uint8_t> record) { return record.back() ^= 1, record; }(session.server.below.input.Read().Data));
    session.client.output().Write(Bytes{'b'});
    const std::string failure = session.server.read();
    EXPECT_PRED2(has, failure, "decryption failed or bad record mac");
    EXPECT_EQ(session.server.read(), failure);

    for (int i = 0; i < 3; ++i) EXPECT_THROW(session.server.output().Write(Bytes{'c'}), errors::PROGRAM_ERROR);
    session.server.output().Close();
    EXPECT_TRUE(session.client.below.input.Read().Data.empty()) << "the end, without a notification";
    const Lines lines = written.take();
    ASSERT_EQ(lines.size(), 1U);
    EXPECT_TRUE(lines[0].starts_with("E CT3OutputStream_TLS SSL_ERROR_SYSCALL ")) << lines[0];
}

TEST_F(Tls, AsksTheTransportForRoom) {
    struct Narrow final : t3outputstream::CT3OUTPUTSTREAM {
        explicit Narrow(CT3OUTPUTSTREAM& below) : next(below) {}
        void Write(std::span<const std::uint8_t> data) override { next.Write(data); }
        bool Takes_At_Once(std::size_t count) const override { return count <= 10'200; }
        t3outputstream::Held Bytes_Held() const override { return {77, 88}; }
        CT3OUTPUTSTREAM& next;
    };
    auto [here, there] = memory_pipe::connection();
    here->Push_Output(std::make_unique<Narrow>(here->Top().output));
    End client(std::move(here)), server(std::move(there));
    const std::jthread accepting([&] { server.open(credentials::server()); });
    client.open(credentials::client());
    EXPECT_TRUE(client.output().Takes_At_Once(10'000));
    EXPECT_FALSE(client.output().Takes_At_Once(10'001));
    EXPECT_EQ(client.output().Bytes_Held(), (t3outputstream::Held{77, 88}));
}

TEST_F(Tls, WithoutItsLibrary) {
    EXPECT_TRUE(TLS_Available);
    EXPECT_FALSE(ssl::thin::Bind_Library("libnothing.so.3"));
    EXPECT_EQ(written.take(), Lines{});

    EXPECT_FALSE(ssl::thin::Bind_Library("libm.so.6"));
    const Lines lines = written.take();
    ASSERT_GT(lines.size(), 20U) << "every entry is tried";
    EXPECT_EQ(lines[1], "E SSL: GetProcAddress 'TLS_method' returned null.");
    EXPECT_THROW(ssl::thin::TLS_method(), errors::PROGRAM_ERROR);

    TLS_Available = false;
    EXPECT_EQ(Session().client.error, "TLS is not available.");
}

} // namespace
} // namespace t3iostream_tls
