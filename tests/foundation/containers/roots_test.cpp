// The root classes from which other units derive their classes.
#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "foundation/containers/data_store.h"
#include "foundation/containers/notifications.h"
#include "foundation/containers/queue_item.h"
#include "foundation/containers/runnable_action.h"
#include "tests/support/byte_stream.h"

namespace {

struct Message : queue::CQUEUEITEM {
    std::uint16_t number = 0;
    void fields(auto&& f) {
        CQUEUEITEM::fields(f);
        f(number);
    }
    bool operator==(const Message&) const = default;
};

} // namespace

TEST(Roots, StreamForms) {
    Message message, read;
    message.number = 0x0102;
    EXPECT_NE(message, read);
    ByteStream stream(bytes_of(message));
    EXPECT_EQ(stream.bytes, (std::vector<std::uint8_t>{2, 1}));
    get(stream, read);
    EXPECT_EQ(message, read);
    EXPECT_EQ(message.Name(), "... Bas ...");

    env_notifications_power::CEN_APMPOWERSTATUSCHANGE status;
    status.AC_Line_Status = 1;
    EXPECT_EQ(bytes_of(status), std::vector<std::uint8_t>{1});
    EXPECT_TRUE(bytes_of(env_notifications_power::CEN_APMSUSPEND()).empty());
    EXPECT_EQ(bytes_of(datastore::TKEY{1000, 7}), (std::vector<std::uint8_t>{0xE8, 3, 0, 0, 7, 0, 0, 0}));
}

TEST(Roots, AKeyIsSetByEitherWord) {
    EXPECT_FALSE(datastore::Key_Is_Set({0, 0}));
    EXPECT_TRUE(datastore::Key_Is_Set({0, 1}));
    EXPECT_TRUE(datastore::Key_Is_Set({1, 0}));
}

TEST(Roots, AnActionEndsWithItsLastHolder) {
    struct Action : runnableaction::CRUNNABLEACTION {
        std::string& trace;
        explicit Action(std::string& text) : trace(text) {}
        ~Action() override { trace += " end"; }
        void Run() override { trace += "run"; }
    };
    std::string trace;
    std::shared_ptr<runnableaction::CRUNNABLEACTION> maker = std::make_shared<Action>(trace);
    {
        const auto receiver = maker;
        receiver->Run();
    }
    EXPECT_EQ(trace, "run");
    maker.reset();
    EXPECT_EQ(trace, "run end");
}
