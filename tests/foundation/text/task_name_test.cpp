#include "foundation/text/task_name.h"

#include <gtest/gtest.h>

#include "foundation/text/letters/utf8.h"
#include "platform/thread.h"

namespace {

void on_thread(std::string name, std::function<void()> body) { platform::Thread(std::move(name), 0, std::move(body)).join(); }

} // namespace

TEST(TaskName, NamesTheThreadAndItsIdentity) {
    on_thread("tdb_task", [] {
        const std::string identity = " <" + platform::thread_identity() + ">";
        EXPECT_EQ(identity.substr(0, 11), " <tdb_task_");
        EXPECT_EQ(taskname::Get(), identity);
        taskname::Set("first");
        taskname::Set("CLIENT.TProcesMessage_Task");
        EXPECT_EQ(taskname::Get(), "CLIENT.TProcesMessage_Task" + identity);
        on_thread("other", [] { EXPECT_EQ(taskname::Get().substr(0, 8), " <other_"); });
        taskname::Set("");
        EXPECT_EQ(taskname::Get(), identity);
    });
    // A thread name that is not valid UTF-8 is read as Windows-1250.
    on_thread("t\xE9", [] { EXPECT_EQ(taskname::Get().substr(0, 6), " <t\xC3\xA9_"); });
}

TEST(TaskName, LongNamesLoseTheirEnd) {
    const std::string name(126, 'n');
    const struct {
        std::string set, stored;
    } cases[] = {
        {name, name + " <"},
        {name + "n\xC3\xA9", name + "n"},
        {name + "\xC3\xA9", name + "\xC3\xA9"},
    };
    for (const auto& [set, stored] : cases) {
        taskname::Set(set);
        EXPECT_EQ(taskname::Get(), stored);
    }
    EXPECT_THROW(taskname::Set("\xFF" + name), krvu::sfutf8::INVALID_UTFENCODING);
    EXPECT_EQ(taskname::Get(), cases[2].stored);
}
