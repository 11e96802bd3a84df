#include "process/diagnostics/run_time_information.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>

using namespace rti::executive;

namespace {

// Executes the test's function, and answers with the object's name and the command.
class Object : public rti::CDMRTIPROCESS {
public:
    explicit Object(
        std::string name, std::function<void()> work = [] {})
        : name_(std::move(name)), work_(std::move(work)) {}
    std::string Process_Command(std::string_view command) override {
        work_();
        return name_ + ":" + std::string(command);
    }
    std::string Get_Name() const override { return name_; }

private:
    std::string name_;
    std::function<void()> work_;
};

Registration add(std::string name) { return Register(std::make_shared<Object>(std::move(name))); }

std::string listed_names() {
    std::string names;
    for (const TRTIPDESCR& object : List_Registered()) names += object.name;
    return names;
}

} // namespace

TEST(RunTimeInformation, AStaleRegistrationReachesNobody) {
    EXPECT_TRUE(List_Registered().empty());
    const Registration a = add("A"), b = add("B"), c = add("C");
    EXPECT_EQ(a.index, std::numeric_limits<std::int32_t>::min());
    EXPECT_EQ(b.index, a.index + 1);
    EXPECT_EQ(Execute(a, "info"), "A:info");

    Unregister(a);
    EXPECT_EQ(listed_names(), "CB");
    EXPECT_EQ(Execute(a, "info"), std::nullopt);
    EXPECT_THROW(Unregister(a), E_FASTSET_NOT_FOUND);

    const Registration d = add("D");
    EXPECT_EQ(d.index, a.index);
    EXPECT_EQ(d.serial, a.serial + 3);
    EXPECT_EQ(Execute(a, "info"), std::nullopt);
    EXPECT_EQ(Execute({b.index + 100, 0}, "info"), std::nullopt);
    EXPECT_THROW(Unregister(a), errors::PROGRAM_ERROR);
    EXPECT_EQ(List_Registered().back(), (TRTIPDESCR{d.index, d.serial, "D"}));

    for (const Registration& registration : {b, c, d}) Unregister(registration);
}

TEST(RunTimeInformation, ACommandMayChangeTheRegistry) {
    Registration own, added;
    own = Register(std::make_shared<Object>("pool", [&] {
        added = add("stream");
        Unregister(own);
    }));
    EXPECT_EQ(Execute(own, "grow"), "pool:grow");
    EXPECT_EQ(listed_names(), "stream");

    const Registration failing = Register(std::make_shared<Object>("failing", [] { throw errors::RANGE_ERROR("size"); }));
    EXPECT_THROW(Execute(failing, "grow"), errors::RANGE_ERROR);
    Unregister(failing);
    Unregister(added);
}
