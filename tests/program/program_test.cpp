// The built program, started with settings of its own.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>
#include <string_view>

#include <sys/wait.h>

#include "tests/temporary_directory.h"

namespace {

class Program : public testing::Test {
protected:
    Program() {
        std::filesystem::create_directories(directory_ / "appl/Sample");
        name_logs(directory_ / "logs");
    }

    void name_logs(const std::string& path) const {
        directory_.file("quillon.settings", "[HKEY_LOCAL_MACHINE\\Software\\Korvane\\NordaV70]\nLog_Dir=\"" + path +
                                                "\"\nApplDir=\"" + directory_ / "appl" + "\"\nInstallDir=\"" +
                                                directory_.path() + "\"\n");
    }

    // Returns the exit code; `output` has what it wrote on both outputs.
    int run(const std::string& arguments, const std::string& input = "Q\\n") {
        const std::string command = "cd " + directory_.path() + " && printf '" + input +
                                    "' | QUILLON_SETTINGS=quillon.settings " PROGRAM " " + arguments + " >output 2>&1";
        const int status = std::system(command.c_str());
        output = content_of(directory_ / "output");
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }
    std::string log(const std::string& name = "QLN-SELF.log") const { return content_of(directory_ / "logs/" + name); }

    TemporaryDirectory directory_;
    std::string output;
};

bool has(const std::string& text, std::string_view part) { return text.find(part) != std::string::npos; }

} // namespace

TEST_F(Program, RunsUntilTheOperatorEndsIt) {
    EXPECT_EQ(run("-Wpc1,2", "x\\nQ\\n"), 0);
    const std::string end = "%NRQLN-W-SYS$INPUT-EOF\r\n";
    ASSERT_TRUE(output.ends_with(end)) << output;
    const std::string header = output.substr(0, output.size() - end.size());
    EXPECT_TRUE(has(header, "#### Norda@QUILLON (w32) - pc1[2]  "));
    for (std::size_t at = 2; at + 2 < header.size(); at += 122) EXPECT_EQ(header.find("\r\n", at), at + 120);

    const std::string log = this->log("QLN-pc1-2.log");
    ASSERT_TRUE(log.starts_with(header)) << log;
    const std::string line = log.substr(header.size());
    EXPECT_EQ(line.substr(0, 2) + line.substr(24), "[2]W SYS$INPUT-EOF\r\n") << line;
}

TEST_F(Program, TakesTheLastOfItsArguments) {
    directory_.file("default.arg", "/P:1 /TP\n/P:9\n");
    EXPECT_EQ(run("@Sample"), 0);
    EXPECT_TRUE(has(output, " /P:1 /TP ")) << output;
    directory_.file("appl/Sample/client.properties", "a=b\nConnect_Params = /P:2\n");
    EXPECT_EQ(run("@Sample"), 0);
    EXPECT_TRUE(has(output, " /P:2 /TP ")) << output;
    EXPECT_EQ(run("@Sample /P:3"), 0);
    EXPECT_TRUE(has(output, " /P:3 /TP ")) << output;

    EXPECT_EQ(run("/RDgroup /Sserver"), 0);
    EXPECT_TRUE(has(log(), "W Cannot use parameter /S together with /RD. /RD ignored."));
    EXPECT_FALSE(has(output, " /RD group")) << output;
}

TEST_F(Program, PrintsItsHelp) {
    EXPECT_EQ(run("-h", ""), 0);
    EXPECT_TRUE(output.ends_with("%NRQLN-I-" + content_of(HELP_TEXT) + "\r\n")) << output;
}

TEST_F(Program, ReportsMistakesButNoPassword) {
    name_logs(directory_ / "logs/%NO_SUCH_VARIABLE%");
    const std::string password = "Secret7";
    const std::string arguments = "-P:abc x /AP" + password + " -AP" + password + std::string(33, '7');
    directory_.file("default.arg", arguments + " \"/AP" + password + "\"\n");
    EXPECT_EQ(run(arguments), 0);
    std::filesystem::remove(directory_ / "default.arg");

    for (const std::string_view line : {"]W Parameter Error : -P:abc\r\n", "]E invalid command line argument: x(missing",
                                        "]W Parameter Error : -AP***\r\n", "]E invalid command line argument: \"/AP***(missing",
                                        "]E INSTALLATION ERROR: Can't expand environment variable \"NO_SUCH_VARIABLE\""}) {
        EXPECT_TRUE(has(log(), line)) << line << "\n" << log();
    }
    for (const auto& file : std::filesystem::recursive_directory_iterator(directory_.path())) {
        EXPECT_FALSE(file.is_regular_file() && has(content_of(file.path()), password)) << file.path();
    }
}

TEST_F(Program, ReportsAFailedStart) {
    EXPECT_EQ(run("@" + std::string(33, 'a')), 1);
    EXPECT_TRUE(has(output, "%NRQLN-E-Main thread exception: ")) << output;
    EXPECT_TRUE(has(log(), "E Main thread exception: "));
    EXPECT_TRUE(has(log(), "LENGTH_ERROR"));
}
