#include "process/identity/service_ids.h"

#include <gtest/gtest.h>

using namespace dico_serviceid;

TEST(ServiceIdentifiers, AreReadInEitherCaseAndWrittenInCapitals) {
    EXPECT_EQ(Image(SOCKET_RAW_SINGLE), "63D1EDF8A0E048A9BE46558E197885FD");
    EXPECT_EQ(Value("63d1edf8a0e048a9be46558e197885fd and more"), SOCKET_RAW_SINGLE);
    EXPECT_THROW(Value("G3D1EDF8A0E048A9BE46558E197885FD"), E_INVALID_IMAGE);
    EXPECT_THROW(Value("63D1EDF8A0E048A9BE46558E197885F"), errors::RANGE_ERROR);
}
