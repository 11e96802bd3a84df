// The program as a service. The test takes the part of the service manager.
#include <gtest/gtest.h>

#include <sys/socket.h>
#include <sys/un.h>

#include <chrono>
#include <csignal>
#include <optional>

#include "messages/m-d/structures.h"
#include "tests/kernel/console.h"
#include "tests/program/change_over.h"
#include "tests/program/quillon_process.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

namespace {

struct Service : testing::Test {
    ~Service() override { unsetenv("NOTIFY_SOCKET"); }

    void listen(const std::string& name) {
        manager = platform::Descriptor(socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0));
        sockaddr_un address{AF_UNIX, {}};
        name.copy(address.sun_path, name.size());
        if (name[0] == '@') address.sun_path[0] = '\0';
        ASSERT_EQ(bind(manager.number(), reinterpret_cast<sockaddr*>(&address), static_cast<socklen_t>(2 + name.size())), 0);
        const timeval patience{60, 0};
        setsockopt(manager.number(), SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
        setenv("NOTIFY_SOCKET", name.c_str(), 1);
    }
    void listen() { listen(settings.directory() / "notify"); }
    std::string report(int flags = 0) const {
        char text[200];
        return {text, static_cast<std::size_t>(std::max<ssize_t>(recv(manager.number(), text, sizeof text, flags), 0))};
    }

    void start(const std::string& options) { quillon.emplace(kernel.options() + " " + options); }
    void signal(int number) const { kill(quillon->id(), number); }
    void expect_lines(std::initializer_list<const char*> lines) const {
        const std::string log = quillon->log();
        for (const char* line : lines) EXPECT_NE(log.find(line), std::string::npos) << line << " in\n" << log;
    }

    const TestSettings settings;
    const WrittenLines written;
    platform::Descriptor manager;
    stand_in::Kernel kernel;
    std::optional<QuillonProcess> quillon;
};

constexpr const char* stop_line = "]I STOP or SHUTDOWN command was received from Service Manager.";
constexpr const char* running = "READY=1\nSTATUS=Running";
constexpr const char* stopping = "STOPPING=1\nEXTEND_TIMEOUT_USEC=10000000\nSTATUS=Stopping";
constexpr const char* stopped = "STOPPING=1\nSTATUS=Stopped";

} // namespace

TEST_F(Service, ReportsItsLifeAndTakesLeaveOfTheKernel) {
    listen();
    start("/X1 /T20");
    EXPECT_EQ(report(), "EXTEND_TIMEOUT_USEC=29000000\nSTATUS=Starting");
    EXPECT_EQ(report(), running);
    kernel.wait_for<m::CCONNECTMESS>();
    quillon->type("Q\n");
    for (const int number : {SIGHUP, SIGINT, SIGQUIT}) signal(number);
    list_objects(kernel);
    EXPECT_EQ(report(MSG_DONTWAIT), "");

    signal(SIGTERM);
    EXPECT_EQ(report(), stopping);
    kernel.wait_for<m::CDISCONNECT>();
    EXPECT_EQ(report(), stopped);
    EXPECT_EQ(quillon->exit_code(), 0);
    expect_lines({stop_line, "]I CLIENT - End of process"});
    EXPECT_EQ(quillon->output(), "");
}

TEST_F(Service, CanBeStoppedWhileItWaitsForAKernel) {
    listen("@" + settings.directory().path());
    kernel.set_answers({.takes_connections = false});
    start("/X1 /T600");
    EXPECT_EQ(report(), "EXTEND_TIMEOUT_USEC=609000000\nSTATUS=Starting");
    signal(SIGTERM);
    EXPECT_EQ(quillon->exit_code(), 0);
    EXPECT_EQ(report(), stopping);
    EXPECT_EQ(report(), stopped);
    EXPECT_EQ(report(MSG_DONTWAIT), "");
    expect_lines({stop_line});
}

TEST_F(Service, CanBeStoppedWhileTheNextKernelOfItsGroupIsSilent) {
    listen();
    commsocket::TSOCKET silent; // accepts connections but never answers, as with a frozen kernel
    ASSERT_TRUE(OpenSocketCon(silent) && BindSocketCon(silent, "127.0.0.2", kernel.port(), true) && Listen(silent));
    quillon.emplace("/X1 /RFPLANT /P:" + std::to_string(kernel.port()),
                    member(1, "one", "127.0.0.1") + member(2, "two", "127.0.0.2"));
    report();
    ASSERT_EQ(report(), running);
    kernel.wait_for<m::d::CGETSTRUCTSDEFDATA>();
    kernel.send(change_to(mess32::TRDSTATE::RS_SBS, "TWO"));
    commsocket::TSOCKET call;
    ASSERT_TRUE(WaitForClient(silent, call));

    signal(SIGTERM);
    EXPECT_EQ(quillon->exit_code(), 0);
    EXPECT_EQ(report(), stopping);
    EXPECT_EQ(report(), stopped);
}

TEST_F(Service, FailsWhenItLosesTheKernel) {
    listen();
    start("/X3");
    report();
    ASSERT_EQ(report(), running);
    kernel.wait_for<m::CCONNECTMESS>();
    kernel.close();
    EXPECT_EQ(quillon->exit_code(), 3);
    expect_lines({"]E CLIENT - End of process with return code : 3 (KERNEL_ERROR)"});
    EXPECT_EQ(report(MSG_DONTWAIT), "");
}

TEST_F(Service, EndsInOrderWhenItsManagerHasGone) {
    listen();
    start("/X1");
    report();
    ASSERT_EQ(report(), running);
    manager.close();
    signal(SIGTERM);
    kernel.wait_for<m::CDISCONNECT>();
    EXPECT_EQ(quillon->exit_code(), 0);
}

TEST_F(Service, CanBeStoppedWithASocketNameThatIsNone) {
    setenv("NOTIFY_SOCKET", "nowhere", 1);
    start("/X1");
    kernel.wait_for<m::CCONNECTMESS>();
    signal(SIGTERM);
    EXPECT_EQ(quillon->exit_code(), 0);
    expect_lines({"]E Error StartServiceCtrlDispatcher Error: 22 Invalid argument", stop_line});
}

TEST_F(Service, IsAConsoleProgramWithoutTheArgumentOrTheManager) {
    for (const bool has_manager : {false, true}) {
        if (has_manager) listen();
        start(has_manager ? "" : "/X1");
        quillon->wait_for("Successfully Connected");
        signal(SIGTERM);
        EXPECT_EQ(quillon->exit_code(), 128 + SIGTERM);
    }
    EXPECT_EQ(report(MSG_DONTWAIT), "");
}
