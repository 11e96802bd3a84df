#include "console/service/message_boxes.h"

#include <gtest/gtest.h>

#include "tests/support/written_lines.h"

TEST(MessageBoxes, AreLinesThatNobodyAnswers) {
    const WrittenLines written;
    msgbox::Show_Error("Title", "It has failed.");
    EXPECT_FALSE(msgbox::Ask("Title", "Go on?"));
    EXPECT_FALSE(wtsapi::Init());
    EXPECT_EQ(written.take(),
              (std::vector<std::string>{"I Displaying errorstop:It has failed.", "I Asking question on console:Go on?",
                                        "I Response is unknown( 0)", "I Kernel32.dll not available"}));
    EXPECT_EQ(msgbox::Result_Name(7) + msgbox::Result_Name(8) + msgbox::Result_Name(32000), "NOunknown( 8)TIMEOUT");
}
