// Installs, controls and deletes services with a real systemd.
//
//     tests/service/with_manager build/asan/tests/service/tests-service
#include "console/service/service_control.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "tests/kernel/kernel.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

using namespace mainservice;
using Lines = std::vector<std::string>;

namespace {

struct ServiceControl : testing::Test {
    void SetUp() override {
        const char* const directory = std::getenv("QUILLON_UNITS");
        if (!directory) GTEST_SKIP() << "there is no service manager for the tests";
        units = directory;
        platform::service_manager::manager() = {units, true};
    }

    std::string quillon(const std::string& options) const {
        const TemporaryDirectory& own = settings.directory();
        own.file("settings", std::string(TestSettings::installation) + "Log_Dir=\"" + own.path() + "\"\n");
        return "/usr/bin/env QUILLON_SETTINGS=" + own / "settings" + " QUILLON_SHARED_DIR=" + own / "objects" +
               " \"" PROGRAM "\" /X1 " + options;
    }
    std::string shown(const std::string& property) const {
        const std::string file = settings.directory() / "shown";
        EXPECT_EQ(std::system(("systemctl --user show --value -p " + property + " quillon >" + file).c_str()), 0);
        return content_of(file);
    }

    const TestSettings settings;
    const WrittenLines written;
    std::string units;
};

} // namespace

TEST_F(ServiceControl, TakesQuillonThroughItsLife) {
    stand_in::Kernel kernel;
    const std::string command = quillon(kernel.options());
    const ServiceHandle handle =
        Install_Service({"quillon", "100% Quillon", command, AccountMode::system, StartType::automatic});
    ASSERT_TRUE(handle);
    EXPECT_EQ(Install_Service({"quillon", "Another", "/bin/false"}), handle);
    EXPECT_EQ(Service_Display_Name("quillon"), "100% Quillon");
    EXPECT_EQ(shown("UnitFileState"), "enabled\n");
    EXPECT_EQ(Query_Service_State("quillon"), State::stopped);

    ASSERT_TRUE(Start_Service_And_Wait(handle));
    kernel.wait_for<m::CCONNECTMESS>();
    EXPECT_EQ(written.take(), Lines{});
    EXPECT_TRUE(Start_Service_By_Name("", "quillon"));
    EXPECT_EQ(written.take(), Lines{"I StartService Error: 1056 Operation already in progress. Ignoring and CONTINUE."});

    EXPECT_EQ(Reconfigure_Service({"quillon", "Renamed", command}), handle);
    EXPECT_EQ(Service_Display_Name("quillon"), "Renamed");
    EXPECT_EQ(shown("UnitFileState"), "disabled\n");

    Stop_Service_By_Handle(handle);
    kernel.wait_for<m::CDISCONNECT>();
    EXPECT_EQ(shown("Result"), "success\n");
    EXPECT_EQ(std::ranges::count(written.take(), "D Service status =  1"), 1);

    kernel.set_answers({.takes_connections = false});
    EXPECT_FALSE(Start_Service_And_Wait(handle));
    EXPECT_EQ(written.take().back(), "E StartService failed. QueryServiceStatus has detected an unexpected service status:  1");

    Delete_Service("", "quillon");
    EXPECT_EQ(Query_Service_State("quillon"), State::unknown);
    EXPECT_EQ(written.take(), Lines{"E OpenService(quillon) Error: 2 No such file or directory"});
}

TEST_F(ServiceControl, PassesArgumentsUnchangedAndNothingElse) {
    const std::string got = settings.directory() / "arguments";
    const std::string script = settings.directory().file("script", "printf '<%s>' \"$@\" >" + got);
    const std::string command = "/bin/sh " + script + R"( "a b" 100% $HOME c\d ; it's)";
    Start_Service_And_Wait(Install_Service({"words", "Words", command}));
    EXPECT_EQ(content_of(got), R"(<a b><100%><$HOME><c\d><;><it's>)");

    EXPECT_TRUE(Install_Service({"third", "", "/bin/true", AccountMode::of_installation}));
    EXPECT_NE(content_of(units + "/third.service").find("\nUser=NordaAdmin\n"), std::string::npos);

    written.take();
    EXPECT_FALSE(Install_Service({"../x", "", "/bin/true"}));
    EXPECT_FALSE(Install_Service({"x", "one\nExecStartPre=/bin/two", "/bin/true"}));
    EXPECT_FALSE(Install_Service({"x", "", "/bin/true", AccountMode::given}, "", ""));
    Delete_Service("", "systemd-exit"); // a unit from another directory
    EXPECT_EQ(written.take(),
              (Lines{"E CreateService(../x) Error: 22 Invalid argument", "E CreateService(x) Error: 22 Invalid argument",
                     "E CreateService(x,User:.\\) Error: 22 Invalid argument",
                     "E DeleteService(systemd-exit) Error: 2 No such file or directory"}));
    EXPECT_FALSE(std::filesystem::exists(units + "/x.service") || std::filesystem::exists(units + "/../x.service"));
}

TEST_F(ServiceControl, LeavesNoUnitThatCannotStart) {
    const TemporaryDirectory& own = settings.directory();
    std::filesystem::create_directories(own / "o'hara");
    std::filesystem::copy_file("/bin/true", own / "o'hara/true");
    std::filesystem::copy_file("/bin/true", own / "true");
    std::filesystem::create_directory(own / "bin");
    EXPECT_FALSE(Install_Service({"fresh", "", own / "o'hara/true"}));
    EXPECT_FALSE(Install_Service({"fresh", "Spr\xE1vca", "/bin/true"}));
    EXPECT_FALSE(std::filesystem::exists(units + "/fresh.service"));
    EXPECT_EQ(Query_Service_State("fresh"), State::unknown);
    EXPECT_EQ(written.take(),
              (Lines{"E CreateService(fresh) Error: 22 Invalid argument", "E CreateService(fresh) Error: 22 Invalid argument",
                     "E OpenService(fresh) Error: 2 No such file or directory"}));

    const ServiceHandle handle = Install_Service({"fresh", "Správca", own / "bin/../true"});
    ASSERT_TRUE(handle);
    const std::string unit = content_of(units + "/fresh.service");
    EXPECT_FALSE(Reconfigure_Service({"fresh", "Renamed", own / "o'hara/true"}));
    EXPECT_EQ(content_of(units + "/fresh.service"), unit);
    EXPECT_EQ(Service_Display_Name("fresh"), "Správca");
}
