// How the program ends, and what it logs, for everything that can happen between the program and the kernel.
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <functional>
#include <latch>
#include <optional>
#include <ostream>
#include <thread>

#include <sys/resource.h>

#include "foundation/streams/memory_streams.h"
#include "messages/m-d/structures.h"
#include "tests/kernel/console.h"
#include "tests/program/quillon_process.h"
#include "tests/support/credentials.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

namespace {

using namespace std::chrono_literals;
using stand_in::Kernel;
using Clock = std::chrono::steady_clock;
using Lines = std::vector<std::string>;

struct End {
    std::string name;
    std::int32_t exit_code;
    Lines lines; // parts of log lines, in this order; there may be other lines between them

    // Called when the program is connected. Empty when the program is never connected.
    std::function<void(Kernel&, QuillonProcess&)> event{};
    bool takes_leave = false;
    std::string options{};
    std::string settings{};
    stand_in::Answers answers{};
    stand_in::Way way = stand_in::Way::tcpip;
    std::string kernel_settings{};
};
void PrintTo(const End& end, std::ostream* out) { *out << end.name; }

Lines operator+(Lines lines, const Lines& more) {
    lines.insert(lines.end(), more.begin(), more.end());
    return lines;
}

const Lines not_connected = {" failed! Error = CRCONNECTERROR", "W CLIENT - End of process retCode 3 (KERNEL_ERROR)",
                             "E ExitProcess - TerminateClient"};
const Lines in_order = {"I CLIENT.Disconnect from Norda Server START (Connected)", "W CLIENT - End of process retCode 0 ()",
                        "E ExitProcess - TerminateClient"};
const Lines disconnected = {"I CLIENT.Disconnect from Norda Server START (Connected)",
                            "I CLIENT - Disconnect from Norda Server. ", "E ExitProcess - Disconnected",
                            "W CLIENT - End of process retCode 3 (KERNEL_ERROR)", "E ExitProcess - TerminateClient"};
const Lines undecodable =
    Lines{"E ReceivMessage - Unknown Message. Task:", "E CMessage'Class'Input EXCEPTION. Raw data: "} + disconnected;

// Sends the beginning of a frame, up to a part of its class name.
void send_name(Kernel& kernel, std::uint32_t length, std::string_view name) {
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC frame;
    root_stream::Writer{frame}(std::uint32_t{4}, std::uint32_t{1}, length);
    frame.Write({reinterpret_cast<const std::uint8_t*>(name.data()), name.size()});
    kernel.send_bytes(frame.Data());
}

std::vector<End> ends_without_tls() {
    return {
        {.name = "OperatorsWish",
         .exit_code = 0,
         .lines = in_order,
         .event = [](Kernel&, QuillonProcess& quillon) { quillon.type("Q\n"); },
         .takes_leave = true},
        {.name = "KernelsOrder",
         .exit_code = 0,
         .lines = Lines{"E ExitProcess - CProcesCtrlMsg was received"} + in_order,
         .event = [](Kernel& kernel, QuillonProcess&) { order_end(kernel); },
         .takes_leave = true},
        {.name = "KernelCloses",
         .exit_code = 3,
         .lines = disconnected,
         .event = [](Kernel& kernel, QuillonProcess&) { kernel.close(); }},
        {.name = "KernelFallsSilent",
         .exit_code = 4,
         .lines = {"E ExitProcess(ErrorToLog.WD_ERROR)"},
         .event = [](Kernel& kernel, QuillonProcess&) { kernel.fall_silent(); },
         .options = "/F1"},
        {.name = "RelayLosesKernel",
         .exit_code = 3,
         .lines = {"E Connected to Norda Server by RLY. RLY lost connect to Norda Server. Client terminating."},
         .event = [](Kernel& kernel, QuillonProcess&) { kernel.send(m::CRLYLOSTCONNECTTOKERNEL{}); }},
        {.name = "UnknownClass",
         .exit_code = 3,
         .lines = undecodable,
         .event = [](Kernel& kernel, QuillonProcess&) { send_name(kernel, 6, "M.NONE"); }},
        {.name = "EndlessClassName",
         .exit_code = 3,
         .lines = undecodable,
         .event = [](Kernel& kernel, QuillonProcess&) { send_name(kernel, 0x7FFFFFFF, "M."); }},
        {.name = "AnotherVersion",
         .exit_code = 3,
         .lines = {"Server protocol version is 281, client protocol version is 280.", "Error = CRINCOMPATIBLEVERSION",
                   "E ExitProcess - TerminateClient"},
         .answers = {.protocol_version = 281}},
        {.name = "DualKernelsOrder",
         .exit_code = 0,
         .lines = Lines{"Connecting to kernel [127.0.0.1,127.0.0.2] IPC_DUALTCPIP ..."} + in_order,
         .event = [](Kernel& kernel, QuillonProcess&) { order_end(kernel); },
         .takes_leave = true,
         .way = stand_in::Way::dual},
        {.name = "DualKernelCloses",
         .exit_code = 3,
         .lines = disconnected,
         .event = [](Kernel& kernel, QuillonProcess&) { kernel.close(); },
         .way = stand_in::Way::dual},
        {.name = "DualChannelsAreCut",
         .exit_code = 3,
         .lines = disconnected,
         .event = [](Kernel& kernel, QuillonProcess&) { kernel.cut(); },
         .way = stand_in::Way::dual},
        {.name = "SharedMemoryKernelsOrder",
         .exit_code = 0,
         .lines = Lines{"Connecting to local kernel IPC_SHAREDMEMORY2 ...", "Successfully Connected to local Norda Server"} +
                  in_order,
         .event = [](Kernel& kernel, QuillonProcess&) { order_end(kernel); },
         .takes_leave = true,
         .way = stand_in::Way::shared_memory},
        {.name = "SharedMemoryKernelCloses",
         .exit_code = 3,
         .lines = Lines{"E Process disconected."} + disconnected,
         .event = [](Kernel& kernel, QuillonProcess&) { kernel.close(); },
         .way = stand_in::Way::shared_memory},
        {.name = "SharedMemoryKernelTakesNobody",
         .exit_code = 3,
         .lines = not_connected,
         .answers = {.takes_connections = false},
         .way = stand_in::Way::shared_memory},
        {.name = "RequiredTls",
         .exit_code = 3,
         .lines = Lines{"E Connect error. The required TLS level is not reached."} + not_connected,
         .settings =
             "[HKEY_LOCAL_MACHINE\\Software\\Korvane\\NordaV70\\cfg_\\TLS_Client]\nTLS_RequiredLevel=\"TLSPeerAuth\"\n"},
    };
}

std::vector<End> ends_with_tls() {
    const auto refused = [](const std::string& reason) { return Lines{"E Connect error. ", reason} + not_connected; };
    const std::string client = credentials::client_settings();
    const std::string server = credentials::server_settings();
    const std::string own_certificate = "TLS_CertFile=\"" + credentials::path("own/client_certificate.pem") +
                                        "\"\nTLS_KeyFile=\"" + credentials::path("own/client_key.pem") +
                                        "\"\nTLS_RequiredLevel=\"TLSPeerAuth\"\n";
    std::vector<End> ends = {
        {.name = "TlsAnotherAuthority",
         .exit_code = 3,
         .lines = refused("certificate verify failed"),
         .settings = credentials::client_settings("foreign/authority.pem"),
         .kernel_settings = server},
        {.name = "TlsTrustedFileIsMissing",
         .exit_code = 3,
         .lines = refused("no start line"),
         .settings = credentials::client_settings("missing.pem"),
         .kernel_settings = server},
        {.name = "TlsKernelHasNone", .exit_code = 3, .lines = refused("TLS is not enabled on the server."), .settings = client},
        {.name = "TlsDamagedRecord",
         .exit_code = 3,
         .lines = Lines{"decryption failed or bad record mac"} + disconnected,
         .event =
             [](Kernel& kernel, QuillonProcess&) {
                 stand_in::list_objects(kernel);
                 kernel.damage_next_bytes();
                 kernel.send(m::WD{});
             },
         .settings = client,
         .kernel_settings = server},
        {.name = "TlsEndsWithoutNotification",
         .exit_code = 3,
         .lines = Lines{"E TLS connection closed unexpectedly."} + disconnected,
         .event =
             [](Kernel& kernel, QuillonProcess&) {
                 stand_in::list_objects(kernel);
                 kernel.cut();
             },
         .settings = client,
         .kernel_settings = server},
    };
    for (const stand_in::Way way : enumeration::values<stand_in::Way>()) {
        const std::string name(enumeration::image(way));
        ends.push_back({.name = "TlsKernelsOrder_" + name,
                        .exit_code = 0,
                        .lines = Lines{"|TLS ..."} + in_order,
                        .event = [](Kernel& kernel, QuillonProcess&) { order_end(kernel); },
                        .takes_leave = true,
                        .settings = client + own_certificate,
                        .way = way,
                        .kernel_settings = server + credentials::trusted()});
        ends.push_back({.name = "TlsKernelWantsACertificate_" + name,
                        .exit_code = 3,
                        .lines = refused("Message = "),
                        .settings = client,
                        .way = way,
                        .kernel_settings = server + credentials::trusted()});
    }
    return ends;
}

std::vector<End> all_ends() {
    std::vector<End> ends = ends_without_tls();
    for (End& end : ends_with_tls()) ends.push_back(std::move(end));
    return ends;
}

// Runs the stand-in kernel as a separate process.
class KernelProcess {
public:
    explicit KernelProcess(const std::string& commands) : process_(start(commands)) {
        while (output_.find('\n') == std::string::npos) {
            if (process_.wait(std::chrono::milliseconds(1))) throw std::runtime_error("the kernel has ended: " + output_);
        }
    }
    ~KernelProcess() { kill(); }

    std::string port() const { return output_.substr(0, output_.find('\n')); }
    void kill() {
        if (process_.id() != 0 && process_.kill() == 0) process_.wait(std::nullopt);
    }

private:
    platform::ProgramStart start(const std::string& commands) {
        platform::ProgramStart start;
        start.words = {STAND_IN_KERNEL, directory_.file("commands", commands)};
        start.sinks[0] = [this](std::span<const std::uint8_t> bytes) { output_.append(bytes.begin(), bytes.end()); };
        return start;
    }

    const TemporaryDirectory directory_;
    std::string output_;
    platform::ChildProcess process_;
};

void expect_lines(const std::string& log, const Lines& lines) {
    std::size_t at = 0;
    for (const std::string& line : lines) {
        at = log.find(line, at);
        ASSERT_NE(at, std::string::npos) << line << "\nis missing in\n" << log;
    }
}

// A kernel that stops reading after the first answer with a list of debug categories.
class StalledKernel {
    using Answer = m::vct::CRESPREGISTEREDDEBUGINFO;
    std::latch wake_{1};

public:
    ~StalledKernel() { wake_.count_down(); }

    // Asks for more data than the buffers of the sockets can hold.
    void ask_and_fall_silent() {
        m::vct::CGETREGISTEREDDEBUGINFO request; // its answer has some thousand bytes
        request.replyTo = stand_in::console_id;
        for (int i = 0; i < 6000; ++i) kernel.send(request);
        kernel.fall_silent();
    }

    Kernel kernel{{}, "127.0.0.1", 0, [this](const m::CMESSAGE& message) {
                      if (dynamic_cast<const Answer*>(&message)) wake_.wait();
                  }};
};

int sockets_of(const QuillonProcess& quillon) {
    int count = 0;
    for (const auto& entry : std::filesystem::directory_iterator("/proc/" + std::to_string(quillon.id()) + "/fd")) {
        std::error_code closed_meanwhile;
        if (std::filesystem::read_symlink(entry, closed_meanwhile).string().starts_with("socket:")) ++count;
    }
    return count;
}

class EndOfProcess : public testing::TestWithParam<End> {
protected:
    const TestSettings settings_; // of the kernel
    const WrittenLines written_;
};

} // namespace

TEST_P(EndOfProcess, HasItsCodeAndLines) {
    const End& end = GetParam();
    platform::settings().use_file(settings_.directory().file("kernel.settings", end.kernel_settings));
    Kernel kernel(end.answers);
    kernel.open(end.way);
    QuillonProcess quillon(kernel.options() + " " + end.options, end.settings);
    if (end.event) {
        kernel.wait_for<m::CCONNECTMESS>();
        quillon.wait_for("Successfully Connected to ");
        end.event(kernel, quillon);
    }
    EXPECT_EQ(quillon.exit_code(), end.exit_code);
    expect_lines(quillon.log(), end.lines);
    EXPECT_LT(std::ranges::count(quillon.log(), '\n'), 60) << quillon.log();
    EXPECT_TRUE(kernel.wait_for_end());
    EXPECT_FALSE(kernel.next<m::CCONNECTMESS>());
    EXPECT_EQ(kernel.next<m::CDISCONNECT>() != nullptr, end.takes_leave);

    rusage used{};
    getrusage(RUSAGE_CHILDREN, &used);
    EXPECT_LT(used.ru_maxrss, 1'000'000) << "KiB";
}

INSTANTIATE_TEST_SUITE_P(Cases, EndOfProcess, testing::ValuesIn(all_ends()),
                         [](const testing::TestParamInfo<End>& end) { return end.param.name; });

TEST_F(EndOfProcess, WithoutAKernel) {
    const std::string options = Kernel().options(); // this kernel has already gone
    const auto start = std::chrono::steady_clock::now();
    QuillonProcess quillon(options);
    EXPECT_EQ(quillon.exit_code(), 3);
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::seconds(2)) << "between the attempts, and at the end";
    expect_lines(quillon.log(), Lines{"I CLIENT - Connection failed (connect error), retrying with timeout 1\r\n",
                                      "I CLIENT - Connection failed (connect error)\r\n"} +
                                    not_connected);
    expect_lines(quillon.log(), {"E Connection to Norda Server : 127.0.0.1 failed!"});
}

TEST_F(EndOfProcess, WithoutAKernelOnEitherNetwork) {
    QuillonProcess quillon(Kernel().open(stand_in::Way::dual).options());
    EXPECT_EQ(quillon.exit_code(), 3);
    expect_lines(quillon.log(), Lines{"E Connect error. Message = No channel connected.", "failed! Error = CRCONNECTERROR"});
}

TEST_F(EndOfProcess, KeyOfTheSecondChannelIsRefused) {
    Kernel kernel;
    kernel.open(stand_in::Way::dual);
    QuillonProcess quillon("/S127.0.0.1,127.0.0.3 /P:" + std::to_string(kernel.port()));
    quillon.wait_for("Successfully Connected"); // one of the two channels is enough

    Kernel stranger({}, "127.0.0.3", kernel.port());
    stranger.open(stand_in::Way::dual);
    EXPECT_EQ(quillon.exit_code(), 3);
    expect_lines(quillon.log(), disconnected);
    EXPECT_TRUE(kernel.wait_for_end());
    EXPECT_FALSE(stranger.next<m::CCONNECTMESS>());
}

TEST_F(EndOfProcess, KernelRefuses) {
    for (const bool fatal : {false, true}) {
        m::CANSCONNECT refusal = stand_in::accepting();
        refusal.info.outcome = fatal ? 8 : 1;
        refusal.info.reason = result_codes::TANSCONNECTRESULT::ACRALREADYRUNNING;
        Kernel kernel({.connect = refusal});
        QuillonProcess quillon(kernel.options());
        quillon.wait_for(fatal ? "E-Connect error ALREADYRUNNING" : "E-Connect Error  ");
        if (fatal) { // the process then waits until the kernel closes the connection
            list_objects(kernel);
            kernel.close();
        }
        EXPECT_EQ(quillon.exit_code(), fatal ? 3 : 10);
        EXPECT_TRUE(kernel.wait_for_end());
        EXPECT_FALSE(kernel.next<m::d::CGETSTRUCTSDEFDATA>());
    }
}

// No thread may wait for room in the socket while it holds a lock that the watchdog needs.
TEST_F(EndOfProcess, KernelStopsReading) {
    StalledKernel stalled;
    QuillonProcess quillon(stalled.kernel.options() + " /F2");
    stalled.kernel.wait_for<m::CCONNECTMESS>();
    stalled.ask_and_fall_silent();
    EXPECT_EQ(quillon.exit_code(), 4);
}

TEST_F(EndOfProcess, OfflineItLetsGoOfAKernelThatStopsReading) {
    StalledKernel stalled;
    QuillonProcess quillon(stalled.kernel.options() + " /F2");
    stalled.kernel.wait_for<m::CCONNECTMESS>();
    quillon.wait_for("Successfully Connected");
    m::CANSCONNECT offline_allowed = stand_in::accepting();
    offline_allowed.info.properties = "cmdlinearg.1=/KX";
    stalled.kernel.send(offline_allowed);
    stalled.kernel.set_answers({.takes_connections = false});
    const int connected = sockets_of(quillon);

    stalled.ask_and_fall_silent();
    quillon.wait_for("CLIENT.FreeConnect");
    const auto deadline = std::chrono::steady_clock::now() + Kernel::patience;
    while (sockets_of(quillon) >= connected) {
        ASSERT_LT(std::chrono::steady_clock::now(), deadline) << "the stream stays";
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
}

TEST_F(EndOfProcess, KernelIsKilled) {
    KernelProcess kernel("await M.CCONNECTMESS\n");
    QuillonProcess quillon("/S127.0.0.1 /P:" + kernel.port());
    quillon.wait_for("Successfully Connected");
    kernel.kill();
    EXPECT_EQ(quillon.exit_code(), 3);
    expect_lines(quillon.log(), disconnected);
}

TEST_F(EndOfProcess, KernelIsKilledWhileTheProgramWaitsForSpace) {
    KernelProcess kernel("await M.CCONNECTMESS\nflood 5000\n");
    QuillonProcess quillon("/P:" + kernel.port());
    quillon.wait_for("Successfully Connected");
    const std::string channel = settings_.shared_objects() +
                                "/Global%5CGlobal%5CKRV_SHM_NRCLIENT_3F88DE68D4554AA398062D6D98809D81_" + kernel.port() +
                                "_1CS.map";
    for (std::uint32_t read = 0, written = 0; written - read != 262'144; std::this_thread::sleep_for(5ms)) {
        const std::string ring = content_of(channel);
        ASSERT_GT(ring.size(), 220U);
        std::memcpy(&read, &ring[80], 4);
        std::memcpy(&written, &ring[216], 4);
    }
    kernel.kill();
    const auto start = Clock::now();
    quillon.wait_for("Process terminated.");
    EXPECT_LT(Clock::now() - start, 2s);
    EXPECT_EQ(quillon.exit_code(), 3);
    expect_lines(quillon.log(), Lines{"E Process terminated."} + disconnected);
}

TEST_F(EndOfProcess, WithoutAKernelInSharedMemory) {
    const std::string port = KernelProcess("await M.CCONNECTMESS\n").port(); // killed while it waits, so its files remain
    ASSERT_FALSE(std::filesystem::is_empty(settings_.shared_objects()));
    for (const std::string& options : {"/P:" + port, std::string()}) {
        QuillonProcess quillon(options);
        quillon.wait_for("Connecting to local kernel");
        const auto start = Clock::now();
        quillon.wait_for("Connection failed");
        EXPECT_LT(Clock::now() - start, 4s) << "nobody is waited for";
        EXPECT_EQ(quillon.exit_code(), 3);
        expect_lines(quillon.log(), {"E Connection to local Norda Server failed! Error = CRCONNECTERROR"});
    }
    EXPECT_EQ(std::ranges::distance(std::filesystem::directory_iterator(settings_.shared_objects())), 1)
        << "the last one's entry";
}

TEST_F(EndOfProcess, SharedObjectsAreOpenToAll) {
    Kernel kernel;
    const std::string over_tcpip = kernel.options();
    kernel.open(stand_in::Way::shared_memory);
    std::filesystem::permissions(settings_.shared_objects(), std::filesystem::perms::all);
    QuillonProcess quillon(kernel.options());
    EXPECT_EQ(quillon.exit_code(), 3);
    const std::string log = quillon.log();
    expect_lines(log,
                 Lines{"E Shared objects in '" + settings_.shared_objects() + "' cannot be used: everybody may write to it"} +
                     not_connected);
    EXPECT_EQ(log.find("Shared objects"), log.rfind("Shared objects"));

    QuillonProcess(over_tcpip).wait_for("Successfully Connected");
}

TEST_F(EndOfProcess, ASecondCopy) {
    Kernel kernel;
    kernel.open(stand_in::Way::shared_memory);
    const std::string options = kernel.options() + " ";
    std::optional<QuillonProcess> first(std::in_place, options + "/WSüd,1");
    kernel.wait_for<m::CCONNECTMESS>();
    for (const char* name : {"/WSüd,1", "/WsÜD,1"}) {
        QuillonProcess second(options + name);
        EXPECT_EQ(second.exit_code(), 8);
        expect_lines(second.output(), {"Process QUILLON with name SÜD connected to ." + std::to_string(kernel.port()) +
                                           " Norda Server is already running.",
                                       "End of process retCode 8 (APP_SYNCHRO_ERROR)"});
    }
    EXPECT_FALSE(kernel.next<m::CCONNECTMESS>());
    EXPECT_FALSE(stand_in::list_objects(kernel).empty()) << "the first one goes on";

    QuillonProcess(options + "/WSüd,2").wait_for("Successfully Connected");
    QuillonProcess(options + "/WSüd,1 /DM").wait_for("Successfully Connected");
    first.reset();
    QuillonProcess(options + "/WSüd,1").wait_for("Successfully Connected");
}
