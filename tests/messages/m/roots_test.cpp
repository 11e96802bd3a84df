#include "messages/m/roots.h"

#include "messages/m/classes.h"
#include "tests/messages/filled.h"

namespace {

struct M : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.CMESSAGE")) m::register_classes();
    }
};

} // namespace

TEST_F(M, Roots) { messages_test::expect_travels<m::CMESSAGE, m::CUSERMESS, m::CTRANSSTATUS, m::COBJDESCRIPT, m::CIDOBJECT>(); }

TEST_F(M, RootsTraceTexts) {
    m::CUSERMESS command;
    command.TID = -1;
    EXPECT_EQ(command.Image(), "M.CUSERMESS 0 [TID=-1]");
    m::CTRANSSTATUS answer;
    answer.status = {5, mess32::TTRANSSTATUS::TR_ERROR, mess32::TRESULTCODE::OBJECT_NOT_FOUND, 0, "secret"};
    EXPECT_EQ(answer.Image(), "M.CTRANSSTATUS 0 [TID= 5] status=TR_ERROR Error=OBJECT_NOT_FOUND ExtErrorCode= 0");
    answer.status.status = static_cast<mess32::TTRANSSTATUS>(4);
    answer.status.result = static_cast<mess32::TRESULTCODE>(200);
    EXPECT_EQ(answer.Image(), "M.CTRANSSTATUS 0 [TID= 5] status=4 Error=200 ExtErrorCode= 0");
}
