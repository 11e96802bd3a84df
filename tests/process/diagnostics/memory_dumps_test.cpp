#include "process/diagnostics/memory_dumps.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include <unistd.h>

#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

using processdumper::DumpKind;

namespace {

// Waits until the tool has written a line to the file, returns it and deletes the file.
std::string line_of_tool(const std::string& path) {
    std::string text;
    while (!text.ends_with('\n')) {
        std::this_thread::yield();
        text = content_of(path);
    }
    std::filesystem::remove(path);
    return text;
}

} // namespace

TEST(ProcessDumper, StartsTheToolOfTheInstallation) {
    const WrittenLines lines;
    const TemporaryDirectory directory;
    const std::string root = directory / "an installation";
    const TestSettings settings(std::string(TestSettings::installation) + "InstallDir=\"" + root + "\"\n");
    const std::string tool = root + "/bin/procdump.exe";
    std::filesystem::create_directories(root + "/bin");

    processdumper::Start_Watch(DumpKind::NORMAL);
    EXPECT_EQ(WrittenLines::take(),
              (std::vector<std::string>{"E ProcessDumper: no procdump found in " + tool, "E ProcessDumper: cannot make dump"}));

    directory.file("an installation/bin/procdump.exe", "#!/bin/sh\necho \"$#: $*\" > \"args$#\"\n");
    std::filesystem::permissions(root + "/bin/procdump.exe", std::filesystem::perms::owner_all);
    processdumper::Start_Watch(DumpKind::NORMAL);
    auto written = WrittenLines::take();
    ASSERT_EQ(written.size(), 3U) << "no directory for the dumps' directory";
    EXPECT_TRUE(written[1].starts_with("E ProcessDumper: Error: DIRECTORY_ERROR: ")) << written[1];

    std::filesystem::create_directories(root + "/LOG");
    const std::string id = std::to_string(getpid());
    processdumper::Start_Watch(DumpKind::NORMAL);
    written = WrittenLines::take();
    ASSERT_EQ(written.size(), 3U);
    EXPECT_EQ(written[0], "I ProcessDumper: creating dump directory");
    EXPECT_EQ(written[1], "I ProcessDumper: starting procdump [" + tool + " -e -l -accepteula " + id + "]");
    EXPECT_TRUE(written[2].starts_with("I ProcessDumper: end with process id:  ")) << written[2];
    EXPECT_EQ(line_of_tool(root + "/LOG/dumps/args4"), "4: -e -l -accepteula " + id + "\n");

    EXPECT_TRUE(processdumper::Make_Dump(DumpKind::FULL, "", true));
    EXPECT_EQ(line_of_tool(root + "/LOG/dumps/args2"), "2: -ma " + id + "\n");
    EXPECT_TRUE(processdumper::Make_Dump(DumpKind::MEDIUM, " -e -l", false));
    EXPECT_EQ(line_of_tool(root + "/LOG/dumps/args4"), "4: -e -l -mp " + id + "\n");
    EXPECT_FALSE(processdumper::Make_Dump(static_cast<DumpKind>(3), "", false));
}
