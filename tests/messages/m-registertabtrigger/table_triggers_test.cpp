#include "messages/m-registertabtrigger/table_triggers.h"

#include "messages/m-registertabtrigger/classes.h"
#include "tests/messages/filled.h"

using namespace m::registertabtrigger;

TEST(MRegisterTabTrigger, Forms) {
    register_classes();
    messages_test::expect_travels<CREGISTERTABTRIGGER, CTABOPERATION>();
    messages_test::expect_default_forms("M.REGISTERTABTRIGGER", {2, 67, 21});
}
