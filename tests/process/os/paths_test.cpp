#include "process/os/paths.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "tests/support/temporary_directory.h"

using namespace filenameutils;

TEST(FileNames, AreCutAtBothSeparators) {
    struct Case {
        std::string path, without, with, directory, simple, extension, without_extension, changed;
    };
    for (const Case& c :
         std::vector<Case>{{"", "", "", "", "", "", "", ".x"},
                           {"file.txt", "file.txt", "file.txt\\", "", "file.txt", ".txt", "file", "file.x"},
                           {".txt", ".txt", ".txt\\", "", ".txt", ".txt", "", ".x"},
                           {"C:\\data\\log\\", "C:\\data\\log", "C:\\data\\log\\", "C:\\data\\", "", "", "C:\\data\\log\\",
                            "C:\\data\\log.x"},
                           {"C:\\data\\\\", "C:\\data\\", "C:\\data\\\\", "C:\\data\\", "", "", "C:\\data\\\\", "C:\\data\\.x"},
                           {"/srv/x.dir/file", "/srv/x.dir/file", "/srv/x.dir/file\\", "/srv/x.dir/", "file", ".dir/file",
                            "/srv/x.dir/file", "/srv/x.x"},
                           {"/srv\\ž.a.b", "/srv\\ž.a.b", "/srv\\ž.a.b\\", "/srv\\", "ž.a.b", ".b", "/srv\\ž.a", "/srv\\ž.a.x"},
                           {"/srv/", "/srv", "/srv/", "/", "", "", "/srv/", "/srv.x"}}) {
        SCOPED_TRACE(c.path);
        EXPECT_EQ(Without_Trailing_Backslash(c.path), c.without);
        EXPECT_EQ(With_Trailing_Backslash(c.path), c.with);
        EXPECT_EQ(Directory_Of(c.path), c.directory);
        EXPECT_EQ(Simple_Name(c.path), c.simple);
        EXPECT_EQ(Extension_Of(c.path, false), c.extension);
        EXPECT_EQ(Without_Extension(c.path), c.without_extension);
        EXPECT_EQ(Change_Extension(c.path, ".x"), c.changed);
    }
    EXPECT_EQ(Extension_Of("C:\\x.dir\\file", true), "dir\\file");
    EXPECT_EQ(Join("C:\\a", "b/c.txt"), "C:\\a\\c.txt");
    EXPECT_EQ(Join("/a/", "c.txt"), "/a/c.txt");
    EXPECT_EQ(To_Slashes("a\\b/c"), "a/b/c");
    EXPECT_EQ(To_Backslashes("a\\b/c"), "a\\b\\c");
}

TEST(FileNames, ArePathsThatCanBeCreated) {
    const TemporaryDirectory directory;
    directory.file("file", "");
    EXPECT_TRUE(Create_Path(directory.path() + "\\a/b\\"));
    EXPECT_TRUE(std::filesystem::is_directory(directory / "a/b"));
    EXPECT_TRUE(Create_Path(directory.path() + "\\a\\b"));
    EXPECT_TRUE(Create_Path(""));
    EXPECT_FALSE(Create_Path(directory.path() + "\\file\\c"));
}
