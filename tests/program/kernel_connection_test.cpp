// The program's connection to the kernel: the bytes on the wire, and bad messages that must not break the connection.
#include <gtest/gtest.h>

#include <array>
#include <vector>

#include "foundation/streams/memory_streams.h"
#include "messages/m/control.h"
#include "tests/kernel/console.h"
#include "tests/program/quillon_process.h"
#include "tests/support/loopback.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

namespace {

using Bytes = std::vector<std::uint8_t>;
using namespace std::string_literals;

// Scrambles bytes as all connections without TLS do. The key for each byte is computed from the scrambled byte before it.
class Scrambler {
public:
    explicit Scrambler(std::uint8_t first_key = 0x5A) : key_(first_key) {}

    Bytes scramble(Bytes bytes) {
        for (std::uint8_t& byte : bytes) {
            byte ^= key_;
            key_ = next_key(byte);
        }
        return bytes;
    }
    Bytes unscramble(Bytes bytes) {
        for (std::uint8_t& byte : bytes) {
            const std::uint8_t next = next_key(byte);
            byte ^= key_;
            key_ = next;
        }
        return bytes;
    }

private:
    static std::uint8_t next_key(std::uint8_t byte) { return static_cast<std::uint8_t>(byte * (byte + 1)); }
    std::uint8_t key_;
};

Bytes bytes_of(const std::string& text) { return {text.begin(), text.end()}; }

Bytes receive(const commsocket::TSOCKET& socket, std::size_t count) {
    Bytes bytes(count);
    EXPECT_TRUE(dico_commsock::Receive_Exact(socket, bytes));
    return bytes;
}

struct KernelConnection : testing::Test {
    const TestSettings settings;
    const WrittenLines written;
};

} // namespace

TEST_F(KernelConnection, Bytes) {
    const Loopback kernel;
    const QuillonProcess quillon("/S127.0.0.1 /P:" + std::to_string(kernel.port()));
    const commsocket::TSOCKET socket = kernel.accept();
    EXPECT_EQ(receive(socket, 16), bytes_of("\x9B\x18\x8E\xB0\xF7\x02\x44\x13\xBE\x68\x93\xCB\x85\x27\x17\x86"));
    dico_commsock::Send_All(socket, Bytes{0}); // no description of the kernel

    const std::string description = "SELF.QLN V12.00.060.s280\0"s;
    const std::string neither_tls_nor_compression = "\0\0"s;
    EXPECT_EQ(receive(socket, description.size() + 2), bytes_of(description + neither_tls_nor_compression));

    Scrambler from_program;
    const std::string service = "\x96\x51\x25\xCE\xD2\x13\x4F\x10\xAC\xA3\xDB\xE3\x5F\xBF\x22\x00"s;
    const std::string version = "\x18\x01\0\0"s;
    EXPECT_EQ(from_program.unscramble(receive(socket, 20)), bytes_of(service + version));
    dico_commsock::Send_All(socket, Scrambler().scramble(bytes_of(version)));

    const std::string frame = "\4\0\0\0"s
                              "\1\0\0\0\16\0\0\0M.CCONNECTMESS"s;
    const std::string header = "\0\0\0\0"s
                               "\0\0\0\0"s
                               "\0\0\0\0\0\0\0\0"s
                               "\0\0\0\0\0"s
                               "\0"s
                               "\17\0\0\0"s
                               "\0"s;
    const std::string name = "\4\0\0\0SELF"s + std::string(28, '\0');
    const std::string code = "Q\0\0\0L\0\0\0N\0\0\0"s;
    const std::string watchdog_period_and_version = "\74\0\0\0"s
                                                    "\14\0\0\0\0\0\0\0\74\0\0\0"s;
    const std::string request = frame + header + name + code + watchdog_period_and_version;
    EXPECT_EQ(from_program.unscramble(receive(socket, request.size())), bytes_of(request));
    commsocket::CloseSocketCon(socket);
}

TEST_F(KernelConnection, BeginsWithTheKeyOfTheSettings) {
    const Loopback kernel;
    const QuillonProcess quillon("/S127.0.0.1 /P:" + std::to_string(kernel.port()), "ScrambleKey=201\n");
    const commsocket::TSOCKET socket = kernel.accept();
    dico_commsock::Send_All(socket, Bytes{0});
    receive(socket, 16 + "SELF.QLN V12.00.060.s280\0"s.size() + 2);
    EXPECT_EQ(Scrambler(201).unscramble(receive(socket, 4)), bytes_of("\x96\x51\x25\xCE"));
    commsocket::CloseSocketCon(socket);
}

TEST_F(KernelConnection, BringsThePreviousLogOnce) {
    stand_in::Kernel kernel;
    const QuillonProcess quillon(kernel.options(), "", {{"logs/QLN-SELF.log", "last words\r\n"}});
    kernel.wait_for<m::CCONNECTMESS>();
    EXPECT_EQ(kernel.wait_for<m::CPREVLOGCONTENT>()->log, "last words\r\n");
    EXPECT_EQ(quillon.log("QLN-SELF.his.log"), "last words\r\n");

    quillon.directory().file("logs/QLN-SELF.prev.log", "put there later\r\n");
    list_objects(kernel);
    EXPECT_FALSE(kernel.next<m::CPREVLOGCONTENT>());
}

TEST_F(KernelConnection, ShowsNoPasswordOfPropertiesThatAreNoText) {
    m::CANSCONNECT answer = stand_in::accepting();
    answer.info.properties = "cmdlinearg.1=/APTajn\xE9Heslo7";
    const stand_in::Kernel kernel({.connect = answer});
    QuillonProcess quillon(kernel.options());
    quillon.wait_for("The kernel's properties are no valid text.");
    for (const char* secret : {"Heslo7", "48 65 73 6C 6F 37"})
        EXPECT_EQ(quillon.output().find(secret), std::string::npos) << quillon.output();
}

TEST_F(KernelConnection, SurvivesBadMessages) {
    const auto packed = [](std::span<const std::uint8_t> bytes) {
        m::CPACKEDMESS envelope;
        envelope.packed = controlledblob::CBLOB::Create(bytes);
        return envelope;
    };
    m::CPACKEDMESS undecodable = packed(bytes_of("no message"));
    // A message of this class contains an address in the memory of the sending process.
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC action;
    root_stream::Writer{action}("CLIENT.CEXECRUNNABLEACTION"s, mess32::THEADER{}, std::uint32_t{0x1234});
    m::CPACKEDMESS internal = packed(action.Data());
    m::CMESSAGE priority_99;
    priority_99.header.priority = 99;

    stand_in::Kernel kernel;
    const QuillonProcess quillon(kernel.options());
    kernel.wait_for<m::CCONNECTMESS>();
    const auto expect_service = [&] {
        EXPECT_EQ(command(kernel, find_object(kernel, "RTI::ClientTransactions"), "list"), "") << quillon.log();
    };
    constexpr std::uint8_t begin = 1, end_of_begun = 7;
    for (m::CMESSAGE* const message : std::initializer_list<m::CMESSAGE*>{&undecodable, &internal, &priority_99}) {
        const std::uint32_t number = kernel.begin_transaction(*message, begin);
        kernel.send(*message);
        const auto abort = kernel.wait_for<m::CTRANSABORT>();
        EXPECT_EQ(abort->header.transNr, number);
        EXPECT_EQ(abort->header.transKind, end_of_begun);
        expect_service();
    }

    m::CMESSAGE unknown_kind;
    unknown_kind.header.transKind = 12;
    kernel.send(unknown_kind);
    expect_service();

    m::vct::CDM_RTI_GETRTIPS without_transaction;
    without_transaction.replyTo = stand_in::console_id;
    kernel.send(without_transaction);
    EXPECT_FALSE(kernel.wait_for<m::vct::CDM_RTI_REGISTEREDRTIPS>()->entries.empty());
    expect_service();
}
