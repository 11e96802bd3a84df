// How the program ends, and what it says then, for each thing that can happen between it and the kernel.
#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <functional>
#include <latch>
#include <ostream>
#include <thread>

#include <sys/resource.h>

#include "foundation/streams/memory_streams.h"
#include "messages/m-d/structures.h"
#include "tests/kernel/console.h"
#include "tests/program/quillon_process.h"
#include "tests/test_settings.h"
#include "tests/written_lines.h"

namespace {

using stand_in::Kernel;
using Lines = std::vector<std::string>;

struct End {
    std::string name;
    std::int32_t exit_code;
    Lines lines; // parts of the log, in this order; other threads go on writing until the end

    // What happens once the program is connected; without it, it never gets there.
    std::function<void(Kernel&, QuillonProcess&)> event{};
    bool takes_leave = false;
    std::string options{};
    std::string settings{};
    stand_in::Answers answers{};
    stand_in::Way way = stand_in::Way::tcpip;
};
void PrintTo(const End& end, std::ostream* out) { *out << end.name; }

Lines operator+(Lines lines, const Lines& more) {
    lines.insert(lines.end(), more.begin(), more.end());
    return lines;
}

const Lines not_connected = {"E Connection to Norda Server : 127.0.0.1 failed! Error = CRCONNECTERROR",
                             "W CLIENT - End of process retCode 3 (KERNEL_ERROR)", "E ExitProcess - TerminateClient"};
const Lines in_order = {"I CLIENT.Disconnect from Norda Server START (Connected)", "W CLIENT - End of process retCode 0 ()",
                        "E ExitProcess - TerminateClient"};
const Lines disconnected = {"I CLIENT.Disconnect from Norda Server START (Connected)",
                            "I CLIENT - Disconnect from Norda Server. ", "E ExitProcess - Disconnected",
                            "W CLIENT - End of process retCode 3 (KERNEL_ERROR)", "E ExitProcess - TerminateClient"};
const Lines undecodable =
    Lines{"E ReceivMessage - Unknown Message. Task:", "E CMessage'Class'Input EXCEPTION. Raw data: "} + disconnected;

// The begin of a frame, up to a part of its class's name.
void send_name(Kernel& kernel, std::uint32_t length, std::string_view name) {
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC frame;
    root_stream::Writer{frame}(std::uint32_t{4}, std::uint32_t{1}, length);
    frame.Write({reinterpret_cast<const std::uint8_t*>(name.data()), name.size()});
    kernel.send_bytes(frame.Data());
}

std::vector<End> all_ends() {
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
        {.name = "RequiredTls",
         .exit_code = 3,
         .lines = Lines{"E Connect error. The required TLS level is not reached."} + not_connected,
         .settings =
             "[HKEY_LOCAL_MACHINE\\Software\\Korvane\\NordaV70\\cfg_\\TLS_Client]\nTLS_RequiredLevel=\"TLSPeerAuth\"\n"},
    };
}

void expect_lines(const std::string& log, const Lines& lines) {
    std::size_t at = 0;
    for (const std::string& line : lines) {
        at = log.find(line, at);
        ASSERT_NE(at, std::string::npos) << line << "\nis missing in\n" << log;
    }
}

// Reads nothing behind the first list of debug categories.
class StalledKernel {
    using Answer = m::vct::CRESPREGISTEREDDEBUGINFO;
    std::latch wake_{1};

public:
    ~StalledKernel() { wake_.count_down(); }

    // For more than the sockets hold.
    void ask_and_fall_silent() {
        m::vct::CGETREGISTEREDDEBUGINFO request; // for some thousand bytes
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
    Kernel kernel(end.answers);
    kernel.open(end.way);
    QuillonProcess quillon(kernel.options() + " " + end.options, end.settings);
    if (end.event) {
        kernel.wait_for<m::CCONNECTMESS>();
        quillon.wait_for("Successfully Connected to Norda Server : 127.0.0.1");
        end.event(kernel, quillon);
    }
    EXPECT_EQ(quillon.exit_code(), end.exit_code);
    expect_lines(quillon.log(), end.lines);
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
    const std::string options = Kernel().options(); // nobody listens there any more
    const auto start = std::chrono::steady_clock::now();
    QuillonProcess quillon(options);
    EXPECT_EQ(quillon.exit_code(), 3);
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::seconds(2)) << "between the attempts, and at the end";
    expect_lines(quillon.log(), Lines{"I CLIENT - Connection failed (connect error), retrying with timeout 1\r\n",
                                      "I CLIENT - Connection failed (connect error)\r\n"} +
                                    not_connected);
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
    quillon.wait_for("Successfully Connected"); // one channel is enough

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
        if (fatal) { // the end is left to the kernel
            list_objects(kernel);
            kernel.close();
        }
        EXPECT_EQ(quillon.exit_code(), fatal ? 3 : 10);
        EXPECT_TRUE(kernel.wait_for_end());
        EXPECT_FALSE(kernel.next<m::d::CGETSTRUCTSDEFDATA>());
    }
}

// Nobody who holds what the watchdog needs may wait for room in the socket.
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
    const TemporaryDirectory directory;
    std::string port;
    platform::ProgramStart start;
    start.words = {STAND_IN_KERNEL, directory.file("commands", "await M.CCONNECTMESS\n")};
    start.sinks[0] = [&](std::span<const std::uint8_t> bytes) { port.append(bytes.begin(), bytes.end()); };
    platform::ChildProcess kernel(std::move(start));
    while (port.find('\n') == std::string::npos) ASSERT_FALSE(kernel.wait(std::chrono::milliseconds(1)));
    QuillonProcess quillon("/S127.0.0.1 /P:" + port.substr(0, port.find('\n')));
    quillon.wait_for("Successfully Connected");
    kernel.kill();
    EXPECT_EQ(quillon.exit_code(), 3);
    expect_lines(quillon.log(), disconnected);
    kernel.wait(std::nullopt);
}
