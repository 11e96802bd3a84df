#include "process/identity/client_names.h"

#include <gtest/gtest.h>

TEST(UniqClientName, IsAValidObjectName) {
    const std::pair<const char*, const char*> cases[]{
        {"", "NullObjectName"}, {"PC-07.plant", "PC_07.plant"}, {"7 a", "C_a"}, {"Žilina č.1", "Cilina__.1"}, {"_x", "Cx"}};
    for (const auto& [name, expected] : cases) {
        EXPECT_EQ(uniqclientname::Make(krvu::sbutf8::BOUNDED_64(std::string_view(name))), std::string_view(expected));
    }
}
