#include "console/hub/header_block.h"

#include <gtest/gtest.h>

#include <sstream>
#include <vector>

#include "console/hub/line.h"
#include "foundation/text/command_line.h"
#include "foundation/text/letters/utf8.h"
#include "process/identity/process_kind.h"
#include "process/os/files_and_process.h"

namespace {

// The fields in the lines of a header block, without trailing blanks. Every line must have 120 characters.
std::vector<std::string> fields(const std::string& lines) {
    std::vector<std::string> found;
    std::istringstream stream(lines);
    for (std::string line; std::getline(stream, line);) {
        EXPECT_EQ(krvu::sfutf8::Char_Count(line), 121U) << line;
        EXPECT_TRUE(line.starts_with("####") && line.ends_with("####\r")) << line;
        line = line.substr(4, line.size() - 9);
        found.push_back(line.substr(0, line.find_last_not_of(' ') + 1));
    }
    return found;
}

std::vector<std::string> command_line_fields(std::size_t length) {
    const std::string argument(length - 2, 'x');
    const char* const arguments[] = {"q", argument.c_str()};
    nrcommand_line::Initialize(2, arguments);
    std::vector<std::string> found;
    for (const std::string& field : fields(cono::process_lines(0.0))) {
        if (field.starts_with(" Command Line")) found.push_back(field);
    }
    return found;
}

} // namespace

TEST(HeaderBlock, TellsTheProcess) {
    prockind::Own_Kind = prockind::TPROCESSKIND::QUILLON;
    const nrcalendar::TTIME started = nrcalendar::Clock();
    const std::vector<std::string> found = fields(cono::process_lines(started));
    ASSERT_EQ(found.size(), 11U);
    EXPECT_EQ(found[0], " Norda@QUILLON started " + cono::Time_Stamp_Image(started, false));
    EXPECT_EQ(found[1], " V12.00.060 Norda@QUILLON (A190308060-05) [s280]");
    EXPECT_EQ(found[2], "");
    EXPECT_EQ(found[3], " Release: A190308060-05 - RELEASE");
    EXPECT_EQ(found[4], " Platform: Windows 32bit");
    const std::string program = os_services::Get_Self_File_Name();
    EXPECT_EQ(found[7], " Module name: " + program);
    EXPECT_EQ(found[10], " Module size: " + std::to_string(os_services::Get_File_Time_Stamp(program).Size));

    const std::string border = std::string(120, '#') + "\r\n";
    EXPECT_EQ((cono::Header{"process", "custom"}.block()), "\r\n" + border + "processcustom" + border + "\r\n");
}

TEST(HeaderBlock, PartsALongCommandLine) {
    const std::string first = " Command Line: q " + std::string(94, 'x'), more = " Command Line+: ";
    EXPECT_EQ(command_line_fields(96), std::vector{first});
    EXPECT_EQ(command_line_fields(97), (std::vector{first, more + "x"}));
    EXPECT_EQ(command_line_fields(300), (std::vector{first, more + std::string(96, 'x')}));
}

TEST(HeaderBlock, PartsTheTextOfItsOwner) {
    const auto letters = [](int count) {
        std::string text = " ";
        for (int i = 0; i < count; ++i) text += "ž";
        return text;
    };
    EXPECT_EQ(cono::custom_lines(""), "");
    EXPECT_EQ(fields(cono::custom_lines("A\nB")), (std::vector<std::string>{"", " A", " B"}));
    EXPECT_EQ(fields(cono::custom_lines(letters(250).substr(1) + "\nB")),
              (std::vector<std::string>{"", letters(110), letters(110), letters(30), " B"}));
    EXPECT_EQ(fields(cono::custom_lines(letters(110).substr(1))), (std::vector<std::string>{"", letters(110)}));
    EXPECT_EQ(fields(cono::custom_lines("\xE8")), (std::vector<std::string>{"", " č"}));
}
