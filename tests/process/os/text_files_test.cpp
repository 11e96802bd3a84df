#include "process/os/text_files.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/resource.h>
#include <unistd.h>

#include "foundation/text/letters/utf8.h"
#include "tests/support/temporary_directory.h"

using namespace txtfiles;
using namespace std::string_literals;
using enum charencoding::ENCODING;
using enum charencoding::OUTPUT_ENCODING;
using enum charencoding::BOM_KIND;

namespace {

// A literal that may contain "\0", as UTF-16 texts do.
template <std::size_t N>
std::string bytes(const char (&literal)[N]) {
    return {literal, N - 1};
}

struct TextFiles : testing::Test {
    TemporaryDirectory directory;
    const std::string name = directory / "text";

    // The lines of a file with this content, with "|" after each.
    std::string lines(const std::string& content, charencoding::ENCODING encoding) const {
        TFILE file = Open_Read(directory.file("text", content), encoding);
        std::string result;
        while (!End_Of_File(file)) result += Get_Line(file) + '|';
        EXPECT_THROW(Get_Line(file), errors::END_ERROR);
        Close(file);
        return result;
    }
};

} // namespace

TEST_F(TextFiles, Lines) {
    const std::string long_line(65'535, 'x'); // its CR is the last byte of a block, its LF the first of the next
    std::string long_units;
    for (int i = 0; i < 32'767; ++i) long_units += bytes("x\0");
    const struct {
        std::string content;
        charencoding::ENCODING encoding;
        std::string lines;
    } cases[] = {
        {"", UTF_8, ""},
        {"a\r\nb", UTF_8, "a|b|"},
        {"a\rb", UTF_8, "a|b|"},
        {"a\r\r\nb", UTF_8, "a||b|"},
        {"a\n\n", UTF_8, "a||"},
        {"a\r", UTF_8, "a|"},
        {long_line + "\r\nb", WINDOWS_1250, long_line + "|b|"},
        {"\xE8\n\xC0", WINDOWS_1250, "č|Ŕ|"},
        {"\xC0", WINDOWS_1251, "А|"},
        {"\xE9", WINDOWS_1252, "é|"},
        {"\xBF", KZ_1048, "ү|"},
        {"\xE9", ISO_8859_1, "é|"},
        // A byte order mark decides about the encoding, whatever the caller has chosen. It is removed wherever it begins a
        // line.
        {"\xEF\xBB\xBFč\n\xEF\xBB\xBFž", WINDOWS_1250, "č|ž|"},
        {bytes("\xFF\xFE"
               "a\0\r\0\n\0\x0D\x01"),
         WINDOWS_1250, "a|č|"},
        {bytes("\xFE\xFF\0a\0\r\0b\xD8\x3D\xDE\x00"), UTF_8, "a|b😀|"},
        {long_units + bytes("\r\0\n\0b\0"), UTF_16LE, std::string(32'767, 'x') + "|b|"},
        {bytes("\0a\0"), UTF_16BE, "a|"},
        {bytes("\0a\0\r\0"), UTF_16BE, "a|"},
        // A text that is not valid is read as 8-bit text in the default encoding, including its byte order mark.
        {"\xEF\xBB\xBF\xC3", UTF_8, "ď»żĂ|"},
        {bytes("\xD8\x3D\0\n\0a"), UTF_16BE, "Ř=|a|"},
    };
    for (const auto& row : cases) EXPECT_EQ(lines(row.content, row.encoding), row.lines) << row.content.substr(0, 40);
}

TEST_F(TextFiles, WholeFiles) {
    TFILE file = Open_Read(directory.file("text", "a\nb\rc\r\nd"), UTF_8);
    Skip_Line(file);
    Skip_Line(file);
    EXPECT_EQ(Read_All(file), "c\r\nd\r\n");
    EXPECT_THROW(Skip_Line(file), errors::END_ERROR);
    Reset(file);
    EXPECT_EQ(Get_Line(file), "a");

    file = Open_Read(directory.file("text", "\xEF\xBB\xBF\n\xFF\r\n"), BINARY);
    Skip_Line(file);
    EXPECT_EQ(Get_Line(file), "ÿ\r\n");
    EXPECT_EQ(Read_All(file), "");
}

TEST_F(TextFiles, Encodings) {
    const std::string text = "é😀";
    const struct {
        charencoding::OUTPUT_ENCODING encoding;
        std::string content;
    } cases[] = {
        {OCEUTF_8_WITH_BOM, "\xEF\xBB\xBFé😀\r\n"},
        {OCEUTF_8, "é😀\r\n"},
        {OCEISO_8859_1, "\xE9?\r\n"},
        {OCEWINDOWS_1250, "\xE9?\r\n"},
        {OCEWINDOWS_1251, "??\r\n"},
        {OCEWINDOWS_1252, "\xE9?\r\n"},
        {OCEKZ_1048, "??\r\n"},
        {OCEUTF_16BE_WITH_BOM, bytes("\xFE\xFF\0\xE9\xD8\x3D\xDE\0\0\r\0\n")},
        {OCEUTF_16BE, bytes("\0\xE9\xD8\x3D\xDE\0\0\r\0\n")},
        {OCEUTF_16LE_WITH_BOM, bytes("\xFF\xFE\xE9\0\x3D\xD8\0\xDE\r\0\n\0")},
        {OCEUTF_16LE, bytes("\xE9\0\x3D\xD8\0\xDE\r\0\n\0")},
        {OCEBINARY, "\xE9?\r\n"},
    };
    for (const auto& row : cases) {
        TFILE file = Create(name, row.encoding);
        Put_Line(file, text);
        Close(file);
        EXPECT_EQ(content_of(name), row.content);

        file = Create(name, row.encoding);
        Put_UTF32(file, U"é😀");
        New_Line(file);
        Close(file);
        EXPECT_EQ(content_of(name), row.content);
    }
}

TEST_F(TextFiles, ExistingFilesKeepTheirEncoding) {
    const struct {
        std::string before;
        charencoding::OUTPUT_ENCODING wanted;
        std::string appended, rewritten;
    } cases[] = {
        {"", OCEUTF_8_WITH_BOM, "\xEF\xBB\xBFé", "\xEF\xBB\xBFé"},
        {"", OCEUTF_16LE_WITH_BOM, bytes("\xFF\xFE\xE9\0"), bytes("\xFF\xFE\xE9\0")},
        {"old", OCEUTF_16LE_WITH_BOM, bytes("old\xE9\0"), bytes("\xE9\0")},
        {"\xEF\xBB\xBFold", OCEWINDOWS_1252, "\xEF\xBB\xBFoldé", "é"},
        {bytes("\xFE\xFF\0o"), OCEUTF_8, bytes("\xFE\xFF\0o\0\xE9"), bytes("\0\xE9")},
        {"\xEF\xBB\xBFold", OCEBINARY, "\xEF\xBB\xBFold\xE9", "\xE9"},
    };
    const auto written = [&](auto open, const auto& row) {
        TFILE file = open(directory.file("text", row.before), row.wanted);
        Put(file, "é");
        Close(file);
        return content_of(name);
    };
    for (const auto& row : cases) {
        EXPECT_EQ(written(Open_Append, row), row.appended);
        EXPECT_EQ(written(Open_Or_Create, row), row.appended);
        EXPECT_EQ(written(Open_Rewrite, row), row.rewritten);
    }

    const std::string fresh = directory / "new";
    EXPECT_THROW(Open_Append(fresh, OCEUTF_8), platform::NAME_ERROR);
    TFILE file = Open_Or_Create(fresh, OCEUTF_16LE_WITH_BOM);
    Close(file);
    EXPECT_EQ(content_of(fresh), "\xFF\xFE");
}

TEST_F(TextFiles, Marks) {
    const struct {
        std::string content;
        charencoding::BOM_KIND mark;
    } cases[] = {
        {"", OBNONE}, {"\xEF\xBB", OBNONE}, {"\xEF\xBB\xBF", OBUTF8}, {"\xFE\xFF", OBUTF16BE}, {"\xFF\xFE\x01", OBUTF16LE},
    };
    for (const auto& row : cases) {
        directory.file("text", row.content);
        EXPECT_EQ(Detect_BOM(name), row.mark);
        EXPECT_EQ(Is_Empty(name), row.content.empty());
    }
    EXPECT_EQ(Detect_BOM(directory / "none"), OBNONE);
    EXPECT_FALSE(Is_Empty(directory / "none"));
}

TEST_F(TextFiles, Failures) {
    TFILE file;
    EXPECT_THROW(Get_Line(file), errors::RANGE_ERROR);
    EXPECT_THROW(Put(file, ""), errors::RANGE_ERROR);
    EXPECT_THROW(Close(file), errors::RANGE_ERROR);

    // Invalid text ends the write at that point. The file stays usable.
    file = Create(name, OCEWINDOWS_1252);
    EXPECT_THROW(Put_Line(file, "é\xFF."), krvu::sfutf8::INVALID_UTFENCODING);
    Put_Line(file, "!");
    Close(file);
    EXPECT_EQ(content_of(name), "\xE9!\r\n");

    file = Open_Or_Create("/dev/full", OCEUTF_8);
    Put_Line(file, "line");
    EXPECT_THROW(Close(file), platform::DEVICE_ERROR);
    EXPECT_FALSE(Is_Open(file));
}

TEST_F(TextFiles, ALogSurvivesWithoutDescriptors) {
    directory.file("text", "first\r\n");
    // The sanitizers open files themselves when an exception class is thrown for the first time.
    EXPECT_THROW(throw platform::DEVICE_ERROR("known from now on"), platform::DEVICE_ERROR);
    const int next = ::open("/dev/null", O_RDONLY);
    ::close(next);
    rlimit limit;
    ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &limit), 0);
    const rlimit none_left{static_cast<rlim_t>(next), limit.rlim_max};
    ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &none_left), 0);
    EXPECT_THROW(Open_Or_Create(name, OCEUTF_8), platform::DEVICE_ERROR);
    ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &limit), 0);

    TFILE file = Open_Or_Create(name, OCEUTF_8);
    Put_Line(file, "second");
    Close(file);
    EXPECT_EQ(content_of(name), "first\r\nsecond\r\n");
}
