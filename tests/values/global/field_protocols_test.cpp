#include "values/global/field_protocols.h"

#include <gtest/gtest.h>

#include "base/errors.h"

using namespace global::lnktypes;
using enum TPROTOCOL;

TEST(FieldProtocols, ALineOffersTheSelectedOnesInItsOwnOrder) {
    TPROTOCOLSET selection{};
    EXPECT_TRUE(Protocols_Of_Line(TLINETYPE::LT_ASYNC, selection).empty());
    selection[102] = selection[105] = selection[78] = selection[129] = true;
    EXPECT_EQ(Count_Selected(selection), 4);
    EXPECT_EQ(Protocols_Of_Line(TLINETYPE::LT_UDP, selection), (std::vector{BACNET_PROT, SNMP_PROT, MICROTEL700_PROT}));
    EXPECT_THROW(Protocols_Of_Line(TLINETYPE{24}, selection), errors::RANGE_ERROR);

    const TPROTOCOLINFO& row = Protocol_Table[enumeration::code(OEM_PROT9)];
    EXPECT_EQ(row.Library, "oem_prot9");
    EXPECT_EQ(row.Description, "OEM Protocol 9");
}
