// Checks that concern the message classes of all packages together.
#include <gtest/gtest.h>

#include "base/readable_name.h"
#include "messages/m-bcast/broadcasts.h"
#include "messages/m-o/values.h"
#include "messages/packages.h"
#include "tests/messages/filled.h"

namespace {

struct Registry : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.CMESSAGE")) messages::register_packages();
    }
};

} // namespace

TEST_F(Registry, KnowsEveryClass) {
    const auto classes = messages::all_classes();
    EXPECT_EQ(std::ranges::count_if(classes, [](const auto* entry) { return entry->create != nullptr; }), 381);
    EXPECT_EQ(std::ranges::count_if(classes, [](const auto* entry) { return entry->create == nullptr; }), 10);
}

// Many classes have the same form. So only this test would notice if the names of two such classes were exchanged.
TEST_F(Registry, CallsEveryClassByItsOwnName) {
    for (const messages::ClassEntry* entry : messages::all_classes()) EXPECT_EQ(entry->name, expanded_name(*entry->type));
}

TEST_F(Registry, UnknownNamesEndTheReadingBehindTheName) {
    const auto expect_unknown = [](std::string_view name, auto read) {
        ByteStream stream;
        put(stream, std::string(name));
        const std::size_t end_of_name = stream.bytes.size();
        stream.bytes.resize(1000);
        try {
            read(stream);
            ADD_FAILURE() << name << " is read";
        } catch (const messages::UNKNOWN_CLASS& failure) {
            EXPECT_EQ(failure.message(), name);
        }
        EXPECT_EQ(stream.position, end_of_name);
    };
    const auto any = [](ByteStream& stream) { messages::read_with_class<m::CMESSAGE>(stream); };
    for (const char* name : {"m.o.nv", "M.O.NV ", "M.O.CNOSUCHCLASS", "CLIENT.CEXECRUNNABLEACTION", "M.BCAST.CBCINFO",
                             "M.REGISTERTABTRIGGER.CUNREGISTERTABTRIGGER"})
        expect_unknown(name, any);
    expect_unknown("M.CMESSAGE", [](ByteStream& stream) { messages::read_with_class<m::o::NV>(stream); });
}

TEST_F(Registry, ASecondRegistrationIsNamed) {
    struct CNEW : m::CMESSAGE {};
    for (const auto& twice : {messages::entry<m::o::NV>("M.O.NV"), messages::entry_for_name_only<CNEW>("M.O.SNV")}) {
        try {
            messages::register_class(twice);
            ADD_FAILURE();
        } catch (const errors::PROGRAM_ERROR& failure) {
            EXPECT_EQ(failure.message(), std::string(twice.name) + " is registered twice");
        }
    }
}

TEST_F(Registry, ComparesClassesThatNeverTravel) {
    for (const messages::ClassEntry* entry : messages::all_classes()) EXPECT_NE(entry->equal, nullptr) << entry->name;

    m::bcast::rd::CIAMHOT one, two;
    one.Name = "one";
    two.Name = "two";
    EXPECT_TRUE(messages::equal(one, *messages::copy(one)));
    EXPECT_FALSE(messages::equal(one, two));
}
