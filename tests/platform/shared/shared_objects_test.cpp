#include "platform/shared/shared_objects.h"

#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <functional>
#include <set>
#include <thread>
#include <vector>

#include <sys/stat.h>

#include "tests/support/temporary_directory.h"

namespace platform {
namespace {

using namespace std::chrono_literals;
namespace fs = std::filesystem;
using Names = std::set<std::string>;

struct SharedObjects : testing::Test {
    const TemporaryDirectory parent;
    const std::string directory = parent / "objects";

    SharedObjects() { use(directory); }
    ~SharedObjects() override { unsetenv("QUILLON_SHARED_DIR"); }

    static void use(const std::string& path) { setenv("QUILLON_SHARED_DIR", path.c_str(), 1); }
    static Names files_in(const std::string& path) {
        Names names;
        for (const auto& entry : fs::directory_iterator(path)) names.insert(entry.path().filename());
        return names;
    }
    static mode_t mode_of(const std::string& path) {
        struct stat status {};
        stat(path.c_str(), &status);
        return status.st_mode;
    }
    static std::unique_ptr<SharedEvent> event(std::string_view name, EventReset reset = EventReset::MANUAL) {
        return SharedEvent::create(name, EventState::NOT_SIGNALLED, reset).object;
    }
    static bool is_set(const Waitable& entry) { return wait_for_first({&entry}, 0ms).by == Woken::By::ENTRY; }
};

TEST_F(SharedObjects, AreFilesThatAnyProgramFinds) {
    const mode_t umask_before = umask(077);
    const auto mapping = Mapping::create("Global\\../a%b\nü", 5000);
    const auto manual = event("m");
    const auto automatic = event("/a", EventReset::AUTOMATIC);
    const auto alive = AliveMutex::create("..");
    umask(umask_before);

    EXPECT_EQ(files_in(parent.path()), Names{"objects"});
    EXPECT_EQ(files_in(directory), (Names{"Global%5C..%2Fa%25b%0Aü.map", "m.manual", "%2Fa.auto", "...alive"}));
    EXPECT_EQ(mode_of(directory), S_IFDIR | 02770U);
    EXPECT_EQ(mode_of(directory + "/Global%5C..%2Fa%25b%0Aü.map"), S_IFREG | 0660U);
    for (const char* fifo : {"/m.manual", "/%2Fa.auto", "/...alive"}) EXPECT_EQ(mode_of(directory + fifo), S_IFIFO | 0660U);

    mapping.object->map(904, 4096).object->bytes()[903] = 'x';
    EXPECT_EQ(content_of(directory + "/Global%5C..%2Fa%25b%0Aü.map"), std::string(4999, '\0') + "x");
    EXPECT_FALSE(mapping.object->map(905, 4096).object);
    EXPECT_FALSE(mapping.object->map(1, -4096).object);

    std::ofstream(directory + "/%2Fa.auto") << "any bytes";
    EXPECT_TRUE(is_set(*automatic));
    EXPECT_FALSE(is_set(*automatic));
}

TEST_F(SharedObjects, LiveAsLongAsTheirHolders) {
    EXPECT_EQ(Mapping::open("m").code, 2);
    auto first = Mapping::create("m", 16);
    EXPECT_EQ(first.code, 0);
    const auto view = first.object->map(16, 0).object;
    view->bytes()[3] = 7;
    auto second = Mapping::create("m", 16);
    EXPECT_EQ(second.code, 183);
    first.object.reset();
    EXPECT_EQ(Mapping::open("m").object->map(16, 0).object->bytes()[3], 7);
    second.object.reset();
    EXPECT_EQ(files_in(directory), Names{});
    EXPECT_EQ(view->bytes()[3], 7);

    // A file that an earlier process has left.
    parent.file("objects/m.map", "old");
    EXPECT_EQ(Mapping::open("m").code, 2);
    parent.file("objects/m.map", "old");
    first = Mapping::create("m", 16);
    EXPECT_EQ(first.code, 0);
    EXPECT_EQ(content_of(directory + "/m.map"), std::string(16, '\0'));

    auto alive = AliveMutex::create("p");
    EXPECT_FALSE(AliveMutex::create("p").object);
    const auto peer = Peer::of_alive_mutex("p").object;
    EXPECT_FALSE(is_set(*peer));
    alive.object.reset();
    EXPECT_TRUE(is_set(*peer));
    EXPECT_TRUE(is_set(*peer));
    mkfifo((directory + "/p.alive").c_str(), 0660);
    EXPECT_EQ(Peer::of_alive_mutex("p").code, 2) << "it would never report the end";
}

TEST_F(SharedObjects, AFullEventIsSet) {
    const auto manual = event("m");
    for (int i = 0; i < 70'000; ++i) ASSERT_EQ(manual->set(), 0);
    EXPECT_TRUE(is_set(*manual));
    EXPECT_TRUE(is_set(*manual));
    EXPECT_EQ(manual->reset(), 0);
    EXPECT_FALSE(is_set(*manual));
    EXPECT_EQ(manual->reset(), 0);
}

TEST_F(SharedObjects, AnEntryThatWasSetEarlierWins) {
    const auto first = event("first");
    const auto second = event("second");
    std::atomic<bool> wanted = false;
    const std::jthread setter([&](const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            if (!wanted.exchange(false)) continue;
            first->set();
            second->set();
        }
    });
    const auto end = std::chrono::steady_clock::now() + 2s;
    while (std::chrono::steady_clock::now() < end) {
        wanted = true;
        Woken woken{Woken::By::TIME};
        while (woken.by == Woken::By::TIME) woken = wait_for_first({first.get(), second.get()}, 0ms);
        ASSERT_EQ(woken.index, 0U);
        wait_for_first({second.get()});
        first->reset();
        second->reset();
    }
    EXPECT_EQ(wait_for_first({first.get(), nullptr}).by, Woken::By::FAILURE);
}

TEST_F(SharedObjects, ADirectoryThatStrangersControlIsRefused) {
    static std::vector<std::string> reasons;
    set_directory_reporter([](std::string_view, std::string_view reason) { reasons.emplace_back(reason); });
    const auto made = [&](const std::string& name, mode_t mode, uid_t owner = geteuid(), gid_t group = getegid()) {
        const std::string path = parent / name;
        EXPECT_TRUE(fs::create_directory(path) && chown(path.c_str(), owner, group) == 0 && chmod(path.c_str(), mode) == 0);
        return path;
    };
    const std::string sound = made("sound", 0700);
    fs::create_directory_symlink(sound, parent / "link");
    fs::create_directory_symlink(sound, parent / "link2");
    std::vector<std::pair<std::string, std::string>> cases = {
        {made("open", 01777), "everybody may write to it"},  {parent / "link", "it is a symbolic link"},
        {parent / "link2/./", "it is a symbolic link"},      {parent.file("file", ""), "Not a directory"},
        {parent / "no/parent", "No such file or directory"},
    };
    if (geteuid() == 0) {
        cases.emplace_back(made("foreign", 0770, 4711, 4711),
                           "it belongs neither to root, to this account nor to one of its groups");
    }
    for (const auto& [path, reason] : cases) {
        use(path);
        EXPECT_FALSE(Mapping::create("m", 4).object);
        EXPECT_FALSE(event("e"));
        EXPECT_EQ(std::exchange(reasons, {}), std::vector{reason}) << path;
    }

    // A link in a valid directory must not lead out of it, either.
    use(sound);
    fs::create_symlink(parent / "file", sound + "/m.map");
    EXPECT_FALSE(Mapping::create("m", 4).object);
    EXPECT_EQ(content_of(parent / "file"), "");

    if (geteuid() != 0) return;
    use(made("of a group", 0770, 0, 4712));
    const auto mapping = Mapping::create("m", 4);
    struct stat status {};
    stat((parent / "of a group/m.map").c_str(), &status);
    EXPECT_EQ(status.st_gid, 4712U);
}

} // namespace
} // namespace platform
