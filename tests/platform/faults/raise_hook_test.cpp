#include "platform/faults/raise_hook.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

std::vector<std::string> raised; // the exceptions of one thread

void note(const std::type_info& type, const std::exception* exception) noexcept {
    raised.push_back(exception ? exception->what() : type.name());
}

struct RaisesWhenItGoes {
    ~RaisesWhenItGoes() {
        try {
            throw std::runtime_error("on the way");
        } catch (const std::exception&) {
        }
    }
};

} // namespace

TEST(RaiseHook, SeesWhatTheProgramAndTheLibraryRaise) {
    platform::set_raise_hook(&note);
    try {
        throw errors::RANGE_ERROR("own");
    } catch (const std::exception&) {
    }
    EXPECT_THROW(static_cast<void>(std::string().at(1)), std::out_of_range);
    EXPECT_THROW(throw 1, int);
    try {
        throw std::runtime_error("again");
    } catch (...) {
        EXPECT_THROW(throw, std::runtime_error);
    }
    platform::set_raise_hook(nullptr);
    ASSERT_EQ(raised.size(), 4u);
    EXPECT_EQ(raised[0], "own");
    EXPECT_TRUE(raised[1].starts_with("basic_string::at")) << raised[1];
    EXPECT_EQ(raised[2], "i");
    EXPECT_EQ(raised[3], "again");
}

TEST(RaiseHook, RemembersWhereAnExceptionWasRaised) {
    try {
        const RaisesWhenItGoes object;
        static_cast<void>(std::string().at(1));
    } catch (const std::exception& caught) {
        EXPECT_FALSE(platform::raise_chain(&caught).addresses().empty());
        const std::runtime_error other("never raised");
        EXPECT_TRUE(platform::raise_chain(&other).addresses().empty());
    }
}
