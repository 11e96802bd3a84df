#include "process/os/system_forms.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <limits>
#include <set>

#include "tests/support/environment_variable.h"
#include "tests/support/stand_in_program.h"
#include "tests/support/temporary_directory.h"

using namespace os_services_windows;

TEST(OsServicesWindows, ConvertsFileTimes) {
    const std::pair<TTIME, TFILETIME> times[]{{0.0, 0},
                                              {-1.0, 117'075'455'990'000'000},
                                              {1.0005, 117'075'456'010'010'000}, // rounded to whole milliseconds
                                              {59.9999, 117'075'456'599'990'000}};
    for (const auto& [time, units] : times) EXPECT_EQ(To_File_Time(time), units) << time;
    EXPECT_EQ(From_File_Time(117'075'455'990'000'000), -1.0);
    EXPECT_EQ(From_File_Time(117'075'456'010'019'999), 1.001);
    // Zero, the years 1900, 2150 and 29000, and values that are too large for the system.
    for (const TFILETIME outside : {TFILETIME{0}, TFILETIME{94'354'848'000'000'000}, TFILETIME{173'300'000'000'000'000},
                                    TFILETIME{1} << 63, std::numeric_limits<TFILETIME>::max()}) {
        EXPECT_EQ(From_File_Time(outside), 0.0) << outside;
    }
}

TEST(OsServicesWindows, ConvertsVariantDates) {
    nrcalendar::Set_Local_Offsets(3600, 3600);
    const struct {
        double days;
        nrcalendar::ClockTime utc;
    } cases[]{{36'526.5, {.date = {2000, 1, 1}, .hour = 11}},
              {45'474.0, {.date = {2024, 6, 30}, .hour = 22}}, // summer time
              {367.25, {.date = {1901, 1, 1}, .hour = 5}}};
    for (const auto& [days, utc] : cases) {
        const TTIME time = nrcalendar::time_of_utc_clock(utc);
        EXPECT_EQ(From_Variant_Time(days), time) << days;
        EXPECT_EQ(To_Variant_Time(time), days);
    }
    EXPECT_THROW(From_Variant_Time(-1.25), errors::RANGE_ERROR); // in the year 1899
    for (const double none : {std::nan(""), 1e300, -700'000.0}) {
        EXPECT_THROW(From_Variant_Time(none), nrcalendar::TIME_ERROR) << none;
    }
    nrcalendar::Set_Local_Offsets(0, 0);
}

TEST(OsServicesWindows, ReadsAndSetsTimesOfFiles) {
    const TemporaryDirectory directory;
    const std::string name = directory.file("a", "");
    EXPECT_TRUE(Set_File_Times(name, 0.0, 1e9 + 0.5, 1.1e9));
    EXPECT_TRUE(Set_File_Times(name, 0.0, 0.0, 1.2e9));
    const TFILE_TIMES times = Get_File_Times(name);
    EXPECT_TRUE(times.Ok);
    EXPECT_EQ(times.Last_Access, 1e9 + 0.5);
    EXPECT_EQ(times.Last_Write, 1.2e9);
    EXPECT_FALSE(Get_File_Times(directory / "b").Ok);
    EXPECT_FALSE(Set_File_Times(directory / "b", 0.0, 0.0, 0.0));
}

TEST(OsServicesWindows, SharesFilesAmongReadersOnly) {
    const TemporaryDirectory directory;
    EXPECT_FALSE(Open_File_For_Write(directory / "a"));
    EXPECT_TRUE(Open_File_Read_Write(directory / "a"));
    TFILE_HANDLE reader = Open_File_For_Read(directory / "a");
    EXPECT_TRUE(Open_File_For_Read(directory / "a"));
    EXPECT_FALSE(Open_File_For_Write(directory / "a"));
    reader.close();
    const TFILE_HANDLE writer = Open_File_For_Write(directory / "a");
    EXPECT_TRUE(writer);
    EXPECT_FALSE(Open_File_For_Read(directory / "a"));
}

TEST(OsServicesWindows, SearchesADirectory) {
    const TemporaryDirectory directory;
    for (const char* name : {"x[1].log", "y.log", "y.txt", "\xFF.log"}) directory.file(name, "");
    std::filesystem::resize_file(directory / "y.log", std::uintmax_t{3} << 30);

    std::set<std::string> names;
    TFIND_RESULT found = Find_First_File(directory.path() + "\\*.log");
    const auto search = found.Handle;
    for (; found.Found; found = Find_Next_File(*search)) {
        names.emplace(found.Name);
        EXPECT_EQ(found.Size, found.Name == "y.log" ? std::int64_t{3} << 30 : 0);
        EXPECT_NEAR(found.Last_Write, nrcalendar::Raw_Clock(), 60);
    }
    EXPECT_EQ(names, (std::set<std::string>{"x[1].log", "y.log"}));
    EXPECT_EQ(Find_First_File(directory / "*[1]*").Name, "x[1].log");
    EXPECT_FALSE(Find_First_File(directory / "y").Found);
    EXPECT_FALSE(Find_First_File(directory / "none/*").Found);
}

TEST(OsServicesWindows, LoadsLibraries) {
    void* const module = Load_Library("libm.so.6");
    ASSERT_NE(module, nullptr);
    const auto cosine = reinterpret_cast<double (*)(double)>(Get_Proc_Address(module, "cos"));
    ASSERT_NE(cosine, nullptr);
    EXPECT_EQ(cosine(0.0), 1.0);
    EXPECT_EQ(Get_Proc_Address(module, "no_such_function"), nullptr);
    EXPECT_EQ(Free_Library(module), nullptr);

    EXPECT_EQ(Load_Library("Kernel32.dll"), nullptr);
    EXPECT_EQ(Load_Library(""), nullptr);
    EXPECT_THROW(Load_Library_Ex("libm.so.6", std::array{1, 2}), errors::RANGE_ERROR);
}

TEST(OsServicesWindows, NamesErrors) {
    EXPECT_FALSE(Open_File_For_Read("/no/such/file"));
    EXPECT_EQ(Get_Last_Error(), 2);
    EXPECT_EQ(Format_System_Error(2), "No such file or directory");
    EXPECT_EQ(Format_System_Error(99'999), "???");
    EXPECT_EQ(Format_System_Error(-1), "???");
}

TEST(OsServicesWindows, OpensFilesWithTheDesktopsProgram) {
    {
        const StandInProgram opener("xdg-open");
        EXPECT_TRUE(Shell_Execute("", "a b.pdf"));
        EXPECT_EQ(opener.calls(), "<a b.pdf>\n");
        EXPECT_TRUE(Shell_Execute("open", "--manual"));
        EXPECT_EQ(opener.calls(), "<./--manual>\n");
        EXPECT_FALSE(Shell_Execute("open", std::string("-a\0b", 4)));
        EXPECT_FALSE(Shell_Execute("print", "a"));
        EXPECT_FALSE(opener.was_called());
    }
    const StandInProgram another("another");
    EXPECT_FALSE(Shell_Execute("open", "a"));
}

TEST(OsServicesWindows, KnowsTheFoldersThatExistHere) {
    const EnvironmentVariable home("HOME", "/home/norda");
    const EnvironmentVariable settings("XDG_CONFIG_HOME", "/srv/settings");
    const EnvironmentVariable data("XDG_DATA_HOME", "relative");
    const std::pair<int, std::string> folders[]{
        {40, "/home/norda"}, {26, "/srv/settings"}, {28, "/home/norda/.local/share"}, {35, "/var/lib"}, {36, ""}};
    for (const auto& [number, path] : folders) EXPECT_EQ(Get_Special_Folder(number), path) << number;
}
