#include "platform/files/byte_file.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <thread>
#include <vector>

#include "tests/support/temporary_directory.h"

using platform::ByteFile;
using enum platform::ByteFile::Mode;

TEST(ByteFile, ReadsAcrossItsBlocks) {
    const TemporaryDirectory directory;
    std::string content(200'001, '\0');
    for (std::size_t i = 0; i < content.size(); ++i) content[i] = static_cast<char>(i % 251);
    ByteFile file(directory.file("data", content), READ);
    EXPECT_EQ(file.size(), content.size());

    std::string read;
    while (!file.ahead(3).empty()) {
        const std::size_t length = std::min<std::size_t>(file.ahead(3).size(), 3);
        read += file.ahead(3).substr(0, length);
        file.skip(length);
    }
    EXPECT_EQ(read, content);
    EXPECT_EQ(file.read_at(200'000, 10), content.substr(200'000));
    file.rewind();
    EXPECT_EQ(file.ahead(100'000).substr(0, 100'000), content.substr(0, 100'000));
}

TEST(ByteFile, AppendedLinesStayWhole) {
    const TemporaryDirectory directory;
    const std::string log = directory / "log";
    std::vector<std::jthread> writers;
    for (const char letter : {'a', 'b', 'c', 'd'}) {
        writers.emplace_back([&log, letter] {
            for (int i = 0; i < 25; ++i) {
                ByteFile file(log, APPEND_OR_CREATE);
                file.write(std::string(i % 2 ? 100'000 : 100, letter) + '\n');
                file.close();
            }
        });
    }
    writers.clear();

    std::size_t lines = 0;
    const std::string content = content_of(log);
    for (std::string_view rest = content; !rest.empty(); ++lines) {
        const std::string_view line = rest.substr(0, rest.find('\n'));
        ASSERT_TRUE(line.size() == 100 || line.size() == 100'000);
        ASSERT_EQ(line.find_first_not_of(line[0]), line.npos);
        rest.remove_prefix(line.size() + 1);
    }
    EXPECT_EQ(lines, 100u);
}

TEST(ByteFile, Failures) {
    const TemporaryDirectory directory;
    EXPECT_THROW(ByteFile(directory / "none", READ), platform::NAME_ERROR);
    EXPECT_THROW(ByteFile(directory / "none", REWRITE), platform::NAME_ERROR);
    EXPECT_THROW(ByteFile(directory / "none", APPEND), platform::NAME_ERROR);
    EXPECT_THROW(ByteFile(directory / "none\\log", APPEND_OR_CREATE), platform::NAME_ERROR);
    EXPECT_THROW(ByteFile(directory.path(), APPEND_OR_CREATE), platform::DEVICE_ERROR);
    EXPECT_THROW(ByteFile(directory / std::string_view("a\0b", 3), CREATE), platform::NAME_ERROR);
    EXPECT_TRUE(std::filesystem::is_empty(directory.path()));

    ByteFile(directory.path() + "\\log", APPEND_OR_CREATE).close();
    EXPECT_TRUE(std::filesystem::exists(directory / "log"));

    // A full device causes an error only when the bytes are written to it. The file can still be closed.
    ByteFile full("/dev/full", APPEND);
    full.write("line");
    EXPECT_THROW(full.flush(), platform::DEVICE_ERROR);
    full.write("line");
    EXPECT_THROW(full.close(), platform::DEVICE_ERROR);
    EXPECT_FALSE(full.is_open());
    EXPECT_THROW(full.write("line"), errors::PROGRAM_ERROR);
}
