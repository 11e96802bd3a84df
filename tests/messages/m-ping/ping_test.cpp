#include "messages/m-ping/ping.h"

#include <filesystem>

#include "messages/m-ping/classes.h"
#include "tests/messages/filled.h"

TEST(MPing, Forms) {
    m::ping::register_classes();
    messages_test::expect_travels<m::ping::CPING, m::ping::CPINGUNI>();
    const auto table = std::filesystem::path(__FILE__).replace_filename("default_forms.txt");
    messages_test::expect_default_forms("M.PING", table, {2, 230, 20});
}
