#include "platform/service/restart.h"

#include <gtest/gtest.h>

#include <cerrno>

#include "tests/support/temporary_directory.h"

using platform::delete_at_restart;

TEST(Restart, DeletesAFileAndItsOwnRule) {
    const TemporaryDirectory files;
    const TemporaryDirectory rules;
    files.file("a \"b\"", "");
    std::filesystem::create_directory(files / "sub");
    std::filesystem::create_directory_symlink(files / "sub", files / "link");
    EXPECT_EQ(delete_at_restart(files / "link\\..\\a \"b\"", rules.path()), 0);

    const std::string rule = std::filesystem::directory_iterator(rules.path())->path();
    EXPECT_TRUE(rule.ends_with(".conf"));
    const std::string directory = std::filesystem::canonical(files.path());
    EXPECT_EQ(content_of(rule), "r! \"" + directory + "/a \\\"b\\\"\"\nr! \"" + rule + "\"\n");

    for (const char* name : {"a*", "a%b", "a\nb", "{a,b}"}) {
        files.file(name, "");
        EXPECT_EQ(delete_at_restart(files / name, rules.path()), EINVAL) << name;
    }
    EXPECT_EQ(delete_at_restart(files / "sub/..", rules.path()), EINVAL);
    EXPECT_EQ(delete_at_restart(files / "missing", rules.path()), ENOENT);
    EXPECT_EQ(delete_at_restart(files / "link", rules / "none"), ENOENT);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(rules.path()), {}), 1);
}
