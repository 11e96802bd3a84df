#include "console/hub/hub.h"

#include <gtest/gtest.h>

#include <utility>

#include "console/hub/screen_device.h"
#include "process/arguments/arguments.h"
#include "tests/console/hub/hub_run.h"

using cono::Line_Kind;

namespace {

class Hub : public HubRun {
protected:
    // The texts in the buffer of remote consoles.
    static Lines buffered() {
        Lines texts;
        cono::Lock();
        for (const cono::Line_Record& record : cono::line_buffer()) texts.push_back(record.text);
        cono::Unlock();
        return texts;
    }

    // The text that the screen shows after the header block. A file takes the place of the screen.
    std::string screen() const {
        const std::string text = content_of(screen_file_);
        const std::size_t block = text.rfind("####\r\n\r\n");
        return block == std::string::npos ? text : text.substr(block + 8);
    }
    void show_screen() {
        cono_platform::Redirect_Output(screen_file_);
        cono::EnableScreen(true);
    }

    const std::string screen_file_ = directory_ / "screen";
};

struct Watcher : cono::Observer {
    void outputs_ready() override { ready = true; }
    void line(const cono::Line_Record& record) override { records.push_back(record); }
    bool ready = false;
    std::vector<cono::Line_Record> records;
};

} // namespace

TEST_F(Hub, ReplaysTheLastLinesFromBeforeTheSetUp) {
    for (int i = 0; i < 150; ++i) put(std::to_string(i));
    EXPECT_EQ(content(), "");
    cono::EnableScreen(false);
    put("now");
    const Lines all = lines();
    ASSERT_EQ(all.size(), 102U);
    EXPECT_EQ(all.front(), "I 49");
    EXPECT_EQ(all[100], "I 149");
    EXPECT_EQ(all.back(), "I now");
    EXPECT_EQ(buffered().size(), 102U);
}

TEST_F(Hub, SendsEachKindToItsFile) {
    const std::vector<std::pair<std::string_view, std::int32_t>> files{{"QLN-SELF.log", cono::categories.file_log},
                                                                       {"QLN-SELF.debug", cono::categories.file_debug},
                                                                       {"QLN-SELF.perf.debug", cono::categories.file_perf}};
    cono::EnableScreen(false);
    const auto put_all = [](std::string_view text) {
        for (const Line_Kind kind : {Line_Kind::I, Line_Kind::W, Line_Kind::E, Line_Kind::D, Line_Kind::P}) put(text, kind);
        cono::Put_Line("not for files", Line_Kind::E, {.To_File = false});
    };
    put_all("1");
    for (const auto& [name, category] : files) switch_category(category, true);
    put_all("2");
    switch_category(cono::categories.file_debug_merge, true);
    put_all("3");
    EXPECT_EQ(lines(files[0].first), (Lines{"I 1", "W 1", "E 1", "I 2", "W 2", "E 2", "I 3", "W 3", "E 3"}));
    EXPECT_EQ(lines(files[1].first), (Lines{"D 2", "D 3", "D 3", "D 3", "D 3"}));
    EXPECT_EQ(lines(files[2].first), (Lines{"P 2", "P 3"}));
    EXPECT_EQ(cono::Directory_For(Line_Kind::D, false), logs() + "\\");
    switch_category(cono::categories.file_debug, false);
    EXPECT_EQ(cono::File_Name_For(Line_Kind::D, false), "");
    EXPECT_EQ(cono::File_Name_For(Line_Kind::D, true), "QLN-SELF.debug");
}

TEST_F(Hub, KeepsNewLinesForRemoteConsoles) {
    static Watcher watcher;
    cono::set_observer(&watcher);
    cono::EnableScreen(false);
    EXPECT_TRUE(watcher.ready);

    cono::SetBufferSize(100);
    const std::string first(60, 'a'), second(60, 'b');
    cono::Put_Line(first + std::string("\0tail", 5), Line_Kind::W, {.colour = cono::Palette::yellow});
    EXPECT_EQ(buffered(), Lines{first});
    cono::Put(second, Line_Kind::P);
    EXPECT_EQ(buffered(), Lines{second});
    put(std::string(150, 'c'));
    EXPECT_EQ(buffered(), Lines{});

    ASSERT_EQ(watcher.records.size(), 3U);
    const cono::Line_Record& whole = watcher.records[0];
    EXPECT_EQ(whole, (cono::Line_Record{1, whole.time, first, Line_Kind::W, 0x00FFFF, true}));
    const cono::Line_Record& piece = watcher.records[1];
    EXPECT_EQ(piece, (cono::Line_Record{2, piece.time, second, Line_Kind::P, cono::Colour_Default, false}));
    EXPECT_EQ(watcher.records[2].sequence, 3);
}

TEST_F(Hub, ShowsLinesAndPiecesOnTheScreen) {
    put("early");
    show_screen();
    EXPECT_EQ(content_of(screen_file_), ""); // the header block comes with the first line
    put("text", Line_Kind::W);
    put("never shown", Line_Kind::P);
    cono::Put_Line("not for the screen", Line_Kind::I, {.To_Screen = false});
    cono::Put("one", Line_Kind::I);
    cono::Put(U" two", Line_Kind::I);
    cono::Put_Line_UTF32(U" thrée", Line_Kind::I);
    cono::Put_Debug("begun");
    cono::New_Line(Line_Kind::D);
    cono::Put_Line("next", Line_Kind::D);
    EXPECT_EQ(screen(), "%NRQLN-W-text\r\n%NRQLN-I-one two thrée\r\n%NRQLN-D-begun\r\n%NRQLN-D-next\r\n");

    cono::EnableScreen(false);
    put("unseen");
    cono::EnableScreen(true);
    switch_category(cono::categories.screen_lead, false);
    switch_category(cono::categories.screen_timeinfo, true);
    put("timed");
    switch_category(cono::categories.screen_timeinfo, false);
    const std::string shown = screen();
    EXPECT_EQ(shown.find("unseen"), std::string::npos);
    EXPECT_EQ(shown.substr(shown.size() - 33, 1), "[");
    EXPECT_TRUE(shown.ends_with("] timed\r\n"));
}

TEST_F(Hub, LeavesTheScreenOffInAService) {
    arguments::Service_Mode = 1;
    show_screen();
    put("text");
    arguments::Service_Mode = 0;
    EXPECT_EQ(content_of(screen_file_), "");
    EXPECT_EQ(lines(), Lines{"I text"});
}

TEST_F(Hub, ReportsInvalidTextBeforeTheLineThatHoldsIt) {
    show_screen();
    put("01234\x80"
        "6789");
    Lines all = lines();
    ASSERT_EQ(all.size(), 2U);
    const std::string report = "E ERROR: Invalid_UTF8Encoding: Index = 6  Data = 30 31 32 33 34 80 36 37 38 39  TB = ";
    EXPECT_EQ(all[0].substr(0, report.size()), report);
    EXPECT_EQ(all[1], "I 01234\x80"
                      "6789");
    EXPECT_EQ(buffered().back(), "01234€6789");

    switch_category(cono::categories.utf_exceptions, true);
    put("\xE8");
    switch_category(cono::categories.utf_exceptions, false);
    EXPECT_EQ(lines().size(), 2U);
    EXPECT_NE(screen().find("Message = Intern_Put\r\n          Exception name = KRVU.SFUTF8.INVALID_UTFENCODING\r\n"),
              std::string::npos);
}

TEST_F(Hub, TakesOtherFilesAndDirectories) {
    put("early");
    const std::string other = directory_ / "other/place";
    cono::Init({.screen = false, .log_file_name = "own.txt", .directory = other});
    put("text");
    EXPECT_EQ(content(), "");
    EXPECT_NE(content_of(other + "/own.txt").find("]I early\r\n"), std::string::npos);
    cono::SetLogFileName("next.txt");
    put("moved");
    EXPECT_NE(content_of(other + "/next.txt").find("]I moved\r\n"), std::string::npos);
}

TEST_F(Hub, HoldsFileLinesForClientsWithoutAName) {
    prockind::Own_Kind = prockind::TPROCESSKIND(2);
    cono::Init({.screen = false});
    put("held");
    EXPECT_EQ(content("K02.log"), "");
    cono::Release_File_Buffer(true);
    put("direct");
    EXPECT_EQ(lines("K02.log"), (Lines{"I held", "I direct"}));
}

TEST_F(Hub, ReportsAnUnknownVariableInItsOwnLog) {
    registrykey::Write_String(registrykey::Base_Key() + "Log_Dir", logs() + "/%NO_SUCH_VARIABLE%");
    cono::EnableScreen(false);
    EXPECT_EQ(lines(), Lines{"E INSTALLATION ERROR: Can't expand environment variable \"NO_SUCH_VARIABLE\""});
}
