#include "messages/m-registertabtrigger/registertabtrigger.h"

#include <filesystem>

#include "messages/m-registertabtrigger/classes.h"
#include "tests/messages/filled.h"

using namespace m::registertabtrigger;

TEST(MRegisterTabTrigger, Forms) {
    register_classes();
    messages_test::expect_travels<CREGISTERTABTRIGGER, CTABOPERATION>();
    const auto table = std::filesystem::path(__FILE__).replace_filename("default_forms.txt");
    messages_test::expect_default_forms("M.REGISTERTABTRIGGER", table, {2, 67, 21});
}
