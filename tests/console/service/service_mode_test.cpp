#include "console/service/service_mode.h"

#include <gtest/gtest.h>

#include "console/service/service_control.h"
#include "platform/power_source.h"
#include "process/arguments/arguments.h"
#include "tests/support/stand_in_program.h"
#include "tests/support/written_lines.h"

using namespace mainservice;

TEST(ServiceMode, KeepsItsStatusAndAnswersControls) {
    static int suspends = 0, resumes = 0;
    static std::uint8_t power = 99;
    arguments::Service_Mode = 1;
    Start_Service_Mode(5, [](const env_notifications::CENVNOTIFICATION& notice) {
        using namespace env_notifications_power;
        if (dynamic_cast<const CEN_APMSUSPEND*>(&notice)) ++suspends;
        if (dynamic_cast<const CEN_APMRESUME*>(&notice)) ++resumes;
        if (const auto* change = dynamic_cast<const CEN_APMPOWERSTATUSCHANGE*>(&notice)) power = change->AC_Line_Status;
        return std::unique_ptr<env_notifications::CENVANSWER>();
    });
    EXPECT_FALSE(In_Service_Mode()); // there is no service manager
    EXPECT_TRUE(Report_Running());
    EXPECT_EQ(Status(), TSERVICESTATUS{});

    for (const std::uint32_t event : {4U, 4U, 7U, 10U, 18U, 32787U})
        EXPECT_EQ(Control_Handler(Control::power_event, PowerEvent{event}), 0U);
    EXPECT_EQ(std::pair(suspends, resumes), std::pair(2, 1));
    EXPECT_EQ(power, static_cast<std::uint8_t>(platform::power_source()));
    EXPECT_EQ(Control_Handler(Control::power_event, PowerEvent{5}), 120U);
    EXPECT_EQ(Control_Handler(Control::device_event), 120U);
    EXPECT_FALSE(Console_Handler(ConsoleEvent::log_off));

    arguments::Service_Mode = 1;
    EXPECT_FALSE(Report_Start_Pending(7));
    EXPECT_EQ(Status(), (TSERVICESTATUS{16, State::start_pending, 0, 0, 0, 1, 7}));
    Report_Running();
    Report_Start_Pending(8);
    EXPECT_EQ(Status(), (TSERVICESTATUS{16, State::running, 69, 0, 0, 0, 0}));
    EXPECT_EQ(Control_Handler(Control::shutdown), 0U);
    Report_Running();
    EXPECT_EQ(Status(), (TSERVICESTATUS{16, State::stop_pending, 69, 0, 0, 2, 10'000}));
    Report_Stopped(3);
    EXPECT_EQ(Status(), (TSERVICESTATUS{16, State::stopped, 69, 1066, 3, 0, 0}));
    arguments::Service_Mode = 0;

    const WrittenLines written;
    const StandInProgram systemctl("systemctl");
    EXPECT_FALSE(Open_Service("", "any")); // fails without a message
    EXPECT_FALSE(systemctl.was_called());
    EXPECT_EQ(written.take(), std::vector<std::string>{});
    Service_Operations_Abort = false;
}
