// The program from the operator's view: arguments, console and logs.
#include <gtest/gtest.h>

#include <filesystem>
#include <string>
#include <string_view>

#include "tests/kernel/kernel.h"
#include "tests/program/quillon_process.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

namespace {

bool has(const std::string& text, std::string_view part) { return text.find(part) != std::string::npos; }

} // namespace

TEST(Program, RunsUntilTheOperatorEndsIt) {
    const TestSettings settings; // of the test program with the kernel
    const WrittenLines written;
    const stand_in::Kernel kernel;
    QuillonProcess quillon(kernel.options() + " -Wpc1,2");
    quillon.type("x\nQ\n");
    ASSERT_EQ(quillon.exit_code(), 0);
    const std::string output = quillon.output();
    const std::size_t begin = output.find("\r\n#"); // on a busy computer, the clock may have written a line before
    const std::string header = output.substr(begin, output.find("%NRQLN-") - begin);
    EXPECT_TRUE(has(header, "#### Norda@QUILLON (w32), \\\\127.0.0.1 - pc1[2] /P:")) << header;
    for (std::size_t at = 2; at + 2 < header.size(); at += 122) ASSERT_EQ(header.find("\r\n", at), at + 120) << header;

    const std::string log = quillon.log("QLN-pc1-2.log");
    EXPECT_TRUE(log.starts_with(header)) << log;
    EXPECT_TRUE(has(log, "]W SYS$INPUT-EOF\r\n"));
    EXPECT_FALSE(has(log, "Settings file"));
}

TEST(Program, TakesTheLastOfItsArguments) {
    const std::string file = "/P:1 /TP\n/P:9\n";
    const std::string properties = "a=b\nConnect_Params = /P:2\n";
    const std::string properties_file = "appl/Sample/client.properties";
    QuillonProcess("@Sample", "", {{"default.arg", file}}).wait_for(" /P:1 /TP ");
    QuillonProcess("@Sample", "", {{"default.arg", file}, {properties_file, properties}}).wait_for(" /P:2 /TP ");
    QuillonProcess("@Sample /P:3", "", {{"default.arg", file}, {properties_file, properties}}).wait_for(" /P:3 /TP ");

    QuillonProcess quillon("/RDgroup /S127.0.0.1 /P:1");
    quillon.wait_for("Connect to Norda Server : 127.0.0.1...");
    EXPECT_TRUE(has(quillon.log(), "W Cannot use parameter /S together with /RD. /RD ignored.")) << quillon.log();
    EXPECT_FALSE(has(quillon.output(), " /RD group")) << quillon.output();
}

TEST(Program, PrintsItsHelp) {
    for (const std::string argument : {"-h", "/?"}) {
        QuillonProcess quillon(argument, "", {{"logs/QLN-SELF.log", "of another run"}});
        EXPECT_EQ(quillon.exit_code(), 0);
        EXPECT_EQ(quillon.log(), "of another run");
        EXPECT_FALSE(std::filesystem::exists(quillon.directory() / "logs/QLN-SELF.prev.log"));
        EXPECT_TRUE(has(quillon.output(), "%NRQLN-I-" + content_of(HELP_TEXT) + "\r\n")) << quillon.output();
        EXPECT_FALSE(has(quillon.output(), "Connect"));
    }
}

TEST(Program, ReportsMistakesButNoPassword) {
    const std::string password = "Secret7";
    const std::string arguments = "-P:abc x /AP" + password + " -AP" + password + std::string(33, '7');
    QuillonProcess quillon("/T0 " + arguments, "Debug_Dir=\"%NO_SUCH_VARIABLE%\"\n",
                           {{"default.arg", arguments + " \"/AP" + password + "\"\n"}});
    EXPECT_EQ(quillon.exit_code(), 3) << "there is no kernel";
    std::filesystem::remove(quillon.directory() / "default.arg");

    const std::string log = quillon.log();
    for (const std::string_view line : {"]W Parameter Error : -P:abc\r\n", "]E invalid command line argument: x(missing",
                                        "]W Parameter Error : -AP***\r\n", "]E invalid command line argument: \"/AP***(missing",
                                        "]E INSTALLATION ERROR: Can't expand environment variable \"NO_SUCH_VARIABLE\""}) {
        EXPECT_TRUE(has(log, line)) << line << "\n" << log;
        const std::size_t shown = quillon.output().find("%NRQLN-" + std::string{line[1], '-'} + std::string(line.substr(3)));
        EXPECT_TRUE(shown != std::string::npos && shown > quillon.output().rfind("####")) << line << "\n" << quillon.output();
    }
    for (const auto& file : std::filesystem::recursive_directory_iterator(quillon.directory().path())) {
        EXPECT_FALSE(file.is_regular_file() && has(content_of(file.path()), password)) << file.path();
    }
}

TEST(Program, WarnsOfMistakesInItsSettings) {
    QuillonProcess quillon("/T0", "Max_Log_Size=1 # MB\nScrambleKey=346\nlog_dir=\"elsewhere\"\nConsole=\"1\"\n");
    EXPECT_EQ(quillon.exit_code(), 3) << "there is no kernel";
    for (const std::string mistake :
         {", line 5: the value of Max_Log_Size cannot be read", ", line 7: log_dir is repeated; line 4 counts.",
          ": ScrambleKey is above 255", ": Console must be a number"}) {
        const std::string warning = "Settings file " + quillon.directory() / "quillon.settings" + mistake;
        EXPECT_TRUE(has(quillon.output(), "%NRQLN-W-" + warning)) << warning << "\n" << quillon.output();
        EXPECT_TRUE(has(quillon.log(), "]W " + warning)) << warning;
    }
}

TEST(Program, ReportsAFailedStart) {
    QuillonProcess quillon("@" + std::string(33, 'a'));
    EXPECT_EQ(quillon.exit_code(), 1);
    EXPECT_TRUE(has(quillon.output(), "%NRQLN-E-Main thread exception: ")) << quillon.output();
    EXPECT_TRUE(has(quillon.log(), "E Main thread exception: "));
    EXPECT_TRUE(has(quillon.log(), "LENGTH_ERROR"));
}
