#include "console/hub/screen_device.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include <fcntl.h>

#include "console/hub/quit_input.h"
#include "platform/descriptor.h"
#include "tests/support/pseudo_terminal.h"
#include "tests/support/temporary_directory.h"
#include "tests/support/written_lines.h"

using cono::Line_Kind;
using platform::Descriptor;

namespace {

// Replaces a standard stream of the process by another file, and restores it in the destructor.
class InPlaceOf {
public:
    InPlaceOf(int standard, const Descriptor& other) : standard_(standard), saved_(dup(standard)) {
        dup2(other.number(), standard);
    }
    ~InPlaceOf() { dup2(saved_.number(), standard_); }
    InPlaceOf(const InPlaceOf&) = delete;
    InPlaceOf& operator=(const InPlaceOf&) = delete;

private:
    int standard_;
    Descriptor saved_;
};

void write_all_kinds() {
    cono_platform::Put_Line("i", Line_Kind::I);
    cono_platform::Put("w", Line_Kind::W);
    cono_platform::New_Line();
    cono_platform::Put_Line("č", Line_Kind::E);
    cono_platform::Put_Line("d", Line_Kind::D);
}

} // namespace

TEST(ConsolePlatform, ColoursOnlyATerminal) {
    const TemporaryDirectory directory;
    const std::string file = directory.file("output", "");
    {
        const InPlaceOf output(1, Descriptor(::open(file.c_str(), O_WRONLY)));
        write_all_kinds();
    }
    EXPECT_EQ(content_of(file), "i\r\nw\r\nč\r\nd\r\n");

    const PseudoTerminal terminal;
    if (!terminal) GTEST_SKIP();
    {
        const InPlaceOf output(1, terminal.descriptor());
        write_all_kinds();
    }
    std::string shown;
    while (std::ranges::count(shown, 'm') < 6) shown += terminal.shown(); // reads in pieces, up to the end of the last colour
    std::erase(shown, '\r');                                              // added by the terminal
    EXPECT_EQ(shown, "i\n\033[93mw\033[0m\n\033[91mč\n\033[0m\033[92md\n\033[0m");
}

TEST(ConsolePlatform, ReturnsFromAFileThatFails) {
    const TemporaryDirectory directory;
    const std::string output_file = directory.file("output", "");
    const InPlaceOf output(1, Descriptor(::open(output_file.c_str(), O_WRONLY)));
    const std::string first = directory.file("first", "old content");
    cono_platform::Redirect_Output(first);
    cono_platform::Put_Line("in the file", Line_Kind::E);
    EXPECT_EQ(content_of(first), "in the file\r\n");
    cono_platform::Redirect_Output("/dev/full");
    EXPECT_EQ(content_of(first), "in the file\r\nClosing output, redirecting to /dev/full\r\n");
    cono_platform::Put_Line("refused", Line_Kind::E);
    cono_platform::Put_Line("next", Line_Kind::E);
    EXPECT_EQ(content_of(output_file), "refused\r\nnext\r\n");
}

TEST(ConsoleInput, EndsAtALineThatBeginsWithQ) {
    WrittenLines written;
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    const Descriptor input_end(ends[0]), writer(ends[1]);
    const InPlaceOf input(0, input_end);
    // The first read returns all of this text. The long line needs a second read, whose first character is a "Q".
    std::string typed = "q\n Q\nxQ\nQuit\nrest\n";
    typed.resize(4096, 'x');
    typed += "Q\nQ\n";
    ASSERT_EQ(write(writer.number(), typed.data(), typed.size()), static_cast<ssize_t>(typed.size()));
    coni::Wait_For_Quit();
    EXPECT_EQ(written.take(), std::vector<std::string>{"W SYS$INPUT-EOF"});
    EXPECT_EQ(cono_platform::Read_Console(), "rest\n");
    coni::Wait_For_Quit();
    EXPECT_EQ(written.take(), std::vector<std::string>{});
    ASSERT_EQ(write(writer.number(), "\xE8.", 2), 2);
    EXPECT_EQ(cono_platform::Read_Console(), "č.");
}
