#include "messages/m-ar/archives.h"

#include <gtest/gtest.h>

#include "messages/m-ar/classes.h"
#include "tests/messages/filled.h"

using namespace m::ar;

namespace messages_test {

void fill(Filler& filler, TARCHFLAGS& flags) { flags.word = static_cast<std::uint16_t>(++filler.next); }
// A block has only four bits for the limit state, so the filler's own values would not fit.
void fill(Filler& filler, Blocks& blocks) {
    filler(blocks.values);
    for (TARCHVALUE& value : blocks.values) value.limit = global::TLIMITSTATE::H_LIMIT;
}

} // namespace messages_test

namespace {

struct MAr : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.AR.CBROWSERQ")) register_classes();
    }
};

} // namespace

TEST_F(MAr, Forms) {
    messages_test::expect_travels<CABORTTRANSACTION, CBROWSERQ, CBROWSEDATA, CINSERTVALUES, CDELETEDATA, CHANDMADEVALUE,
                                  CGETARCHOBJID, CCALCARCHEXPRRQ, CCALCSTATFUNCTIONRQ, CCALCSTATONDEMANDRQ>();
}

TEST_F(MAr, DefaultForms) { messages_test::expect_default_forms("M.AR", {10, 1160, 104}); }
