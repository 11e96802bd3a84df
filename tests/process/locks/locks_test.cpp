#include "process/locks/locks.h"

#include <gtest/gtest.h>

#include <map>
#include <vector>

#include "platform/thread.h"
#include "tests/support/test_settings.h"

using namespace synchro;
using platform::Thread;

namespace {

// Takes the place of the resource watch.
std::map<std::uint64_t, std::pair<std::string, std::unique_ptr<resourcewatch::CRESOURCEDESCRIPTOR>>> watched;

struct Watch {
    Watch() {
        resourcewatch::On_Register = [](std::string_view kind, std::unique_ptr<resourcewatch::CRESOURCEDESCRIPTOR> descriptor) {
            static std::uint64_t id = 0;
            ++id;
            watched[id] = {std::string(kind), std::move(descriptor)};
            return id;
        };
        resourcewatch::On_Unregister = [](std::uint64_t id) { watched.erase(id); };
    }
    ~Watch() {
        resourcewatch::On_Register = nullptr;
        resourcewatch::On_Unregister = nullptr;
        watched.clear();
    }
};

template <class Error>
std::string message_of(auto&& call) {
    try {
        call();
    } catch (const Error& error) {
        return std::string(error.message());
    }
    return "no failure";
}

} // namespace

TEST(CriticalSection, CountsItsEntries) {
    TCRITICALSECTION lock;
    Initialize(lock);
    EXPECT_EQ(Image_Critical_Section(lock), "nEnterBlocked = 0; nEnterNonblocked = 0; blocked/total = 0; tb = ");
    {
        const Guard guard(lock), again(lock), once_more(lock);
        Thread("other", 0, [&] { EXPECT_FALSE(Try_Enter(lock)); }).join();
    }
    ASSERT_TRUE(Try_Enter(lock));
    Leave(lock);
    EXPECT_EQ(Image_Critical_Section(lock), "nEnterBlocked = 0; nEnterNonblocked = 3; blocked/total = 0; tb = ");
}

TEST(CriticalSection, CountsWhoHadToWait) {
    std::string image;
    // It is not visible from outside that a thread waits. So the test gives the thread some time, and tries again if that was
    // too short.
    while (!image.starts_with("nEnterBlocked = 1;")) {
        TCRITICALSECTION lock(LockPlace::none);
        Thread thread;
        {
            const Guard guard(lock), again(lock), once_more(lock);
            platform::Event running(EventState::NOT_SIGNALLED, EventReset::AUTOMATIC),
                never(EventState::NOT_SIGNALLED, EventReset::AUTOMATIC);
            thread = Thread("blocked", 0, [&] {
                running.set();
                const Guard late(lock);
            });
            running.wait(std::nullopt);
            never.wait(std::chrono::milliseconds(2));
        }
        thread.join();
        image = Image_Critical_Section(lock);
    }
    EXPECT_EQ(image, "nEnterBlocked = 1; nEnterNonblocked = 3; blocked/total = 0.25; tb = ");
}

TEST(CriticalSection, IsInitialisedAndDeletedOnce) {
    TCRITICALSECTION lock;
    EXPECT_EQ(message_of<errors::PROGRAM_ERROR>([&] { Delete(lock); }), "Delete of uninitialized critical section");
    Initialize(lock);
    EXPECT_EQ(message_of<errors::PROGRAM_ERROR>([&] { Initialize(lock); }), "Critical section '' already initialized.");
    EXPECT_TRUE(Is_Initialized(lock));
    { const Guard guard(lock); }
    Delete(lock);
    EXPECT_EQ(message_of<errors::PROGRAM_ERROR>([&] { Delete(lock); }), "Delete of uninitialized critical section");
}

TEST(CriticalSection, KeepsThreadsApart) {
    TCRITICALSECTION lock(LockPlace::none);
    std::int64_t sum = 0;
    std::vector<Thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back("adder", 0, [&] {
            for (int n = 0; n < 20000; ++n) {
                const Guard guard(lock);
                ++sum;
            }
        });
    }
    for (Thread& thread : threads) thread.join();
    EXPECT_EQ(sum, 80000);
}

#ifndef NDEBUG
TEST(CriticalSectionDeathTest, RefusesTheWrongOrder) {
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    TCRITICALSECTION databases(LockPlace::databases), slot(LockPlace::connection_slot);
    { const Guard outer(databases), inner(slot); }
    const auto wrong = [&] { const Guard outer(slot), inner(databases); };
    EXPECT_DEATH(wrong(), "\"databases\" is entered at .*locks_test.cpp:[0-9]+ while \"connection slot\" is held since "
                          ".*locks_test.cpp:[0-9]+");
}
#endif

TEST(EventSemaphore, CountsItsWaits) {
    TEVSEM event;
    Create_Event(event, EventState::SIGNALLED, EventReset::AUTOMATIC);
    EXPECT_EQ(Wait_Event(event, 0), WaitResult::SIGNALLED);
    EXPECT_EQ(Wait_Event(event, 0), WaitResult::TIMED_OUT);
    EXPECT_THROW(Wait_Event(event, -2), errors::RANGE_ERROR);
    Set_Event(event);
    EXPECT_EQ(Wait_Event(event, -1), WaitResult::SIGNALLED);
    Close_Event(event);
    EXPECT_EQ(message_of<EVENTSEMERROR>([&] { Set_Event(event); }), "hSem = 0, error = 9");
    EXPECT_THROW(Wait_Event(event, 0), EVENTSEMERROR);
    EXPECT_EQ(Image_Event(event), "nWaitSignaled = 2 nWaitTimeout = 1 nWaitOther = 1; tb = ");
}

TEST(EventSemaphore, IsMetByItsName) {
    const TestSettings settings;
    TEVSEM kernel, client, other;
    EXPECT_FALSE(Open_Named_Event(client, "synchro_test_E"));
    Create_Named_Event(kernel, "synchro_test_E", EventState::NOT_SIGNALLED, EventReset::AUTOMATIC, EventAccess::SHARED_OBJECTS);
    ASSERT_TRUE(Open_Named_Event(client, "synchro_test_E"));
    // Opens the existing event and does not change its state.
    Create_Named_Event(other, "synchro_test_E", EventState::SIGNALLED, EventReset::MANUAL, EventAccess::OWN_ACCOUNT);
    EXPECT_EQ(Wait_Event(kernel, 0), WaitResult::TIMED_OUT);
    Set_Event(client);
    EXPECT_EQ(Wait_Event(kernel, 0), WaitResult::SIGNALLED);
    EXPECT_EQ(Wait_Event(other, 0), WaitResult::TIMED_OUT);

    Close_Event(kernel);
    Close_Event(client);
    EXPECT_TRUE(Open_Named_Event(client, "synchro_test_E"));
    Close_Event(client);
    Close_Event(other);
    EXPECT_FALSE(Open_Named_Event(client, "synchro_test_E"));
}

TEST(Mutex, BelongsToTheThreadThatTookIt) {
    TMUTEX mutex;
    Create_Mutex(mutex);
    Wait_Mutex(mutex);
    Wait_Mutex(mutex);
    Release_Mutex(mutex);
#ifndef __SANITIZE_THREAD__ // it reports the misuse by itself
    Thread("other", 0, [&] { EXPECT_THROW(Release_Mutex(mutex), MUTEXSEMERROR); }).join();
#endif
    Release_Mutex(mutex);

    Thread("dies with it", 0, [&] { Wait_Mutex(mutex); }).join();
    Wait_Mutex(mutex);
    Release_Mutex(mutex);
    Close_Mutex(mutex);
    EXPECT_THROW(Wait_Mutex(mutex), MUTEXSEMERROR);
}

TEST(Mutex, SaysWhetherItsNameExisted) {
    const TestSettings settings;
    TMUTEX first, second;
    TEVSEM event;
    EXPECT_TRUE(Create_Named_Mutex(first, "synchro_test_M", false));
    EXPECT_FALSE(Create_Named_Mutex(second, "synchro_test_M", false));
    EXPECT_TRUE(Create_Named_Mutex(second, "synchro_test_M", true));
    // While the mutex exists, an event cannot have the same name.
    EXPECT_FALSE(Open_Named_Event(event, "synchro_test_M"));
    EXPECT_THROW(
        Create_Named_Event(event, "synchro_test_M", EventState::SIGNALLED, EventReset::MANUAL, EventAccess::OWN_ACCOUNT),
        EVENTSEMERROR);
    Close_Mutex(first);
    Close_Mutex(second);
    EXPECT_TRUE(Create_Named_Mutex(second, "synchro_test_M", false));
}

TEST(ResourceWatch, KnowsTheLivingObjects) {
    TCRITICALSECTION unknown(LockPlace::none); // created before the watch
    const Watch watch;
    {
        TCRITICALSECTION lock(LockPlace::none);
        TEVSEM event;
        Create_Event(event, EventState::SIGNALLED, EventReset::MANUAL);
        TMUTEX mutex;
        Create_Mutex(mutex);
        ASSERT_EQ(watched.size(), 3u);
        EXPECT_EQ(watched[Registration_Id(lock)].first, "CS");
        EXPECT_EQ(watched[Registration_Id(lock) + 1].first, "EVENT");
        EXPECT_EQ(watched[Registration_Id(lock) + 2].first, "MUTEX");
        { const Guard guard(lock); }
        const std::string text = watched[Registration_Id(lock)].second->Image();
        EXPECT_TRUE(text.starts_with("nEnterBlocked = 0; nEnterNonblocked = 1; blocked/total = 0; tb = 0x")) << text;
        // When the event is created again, there is still only one entry.
        Create_Event(event, EventState::SIGNALLED, EventReset::MANUAL);
        EXPECT_EQ(watched.size(), 3u);
    }
    EXPECT_TRUE(watched.empty());
    EXPECT_EQ(Registration_Id(unknown), 0u);
}
