#include "messages/m-vct/management_console.h"

#include "messages/m-vct/classes.h"
#include "tests/messages/filled.h"

using namespace m::vct;

TEST(MVct, Forms) {
    register_classes();
    messages_test::expect_travels<CGETSUPPORTEDCOMANDS, CSUPPORTEDCOMMANDS, CGETREGISTEREDDEBUGINFO, CRESPREGISTEREDDEBUGINFO,
                                  CDM_RTI_GETRTIPS, CDM_RTI_REGISTEREDRTIPS, CDM_RTICMDRQ, CDM_RTICMDRESP>();
    messages_test::expect_default_forms("M.VCT", {8, 273, 82});
}
