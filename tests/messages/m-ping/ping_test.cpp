#include "messages/m-ping/ping.h"

#include "messages/m-ping/classes.h"
#include "tests/messages/filled.h"

TEST(MPing, Forms) {
    m::ping::register_classes();
    messages_test::expect_travels<m::ping::CPING, m::ping::CPINGUNI>();
    messages_test::expect_default_forms("M.PING", {2, 230, 20});
}
