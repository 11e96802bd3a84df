#include "messages/m-log/log.h"

#include <gtest/gtest.h>

#include "messages/m-log/classes.h"
#include "tests/messages/filled.h"

using namespace m::log;

namespace {

struct MLog : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.LOG.CLOGREC")) register_classes();
    }
};

} // namespace

TEST_F(MLog, Forms) {
    messages_test::expect_travels<CLOGWRITEMSG, CSYSTEMERROR, CSYSTEMWARNING, CDATAEXPORTLOGWRITEMSG, CLOGREC, CLOGDATA,
                                  CGETLOG>();
}

TEST_F(MLog, DefaultForms) { messages_test::expect_default_forms("M.LOG", {7, 1795, 1627}); }
