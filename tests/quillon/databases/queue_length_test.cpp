#include "quillon/databases/queue_length.h"

#include <gtest/gtest.h>

#include "messages/m/connection.h"
#include "process/arguments/arguments.h"
#include "quillon/state/queued_request.h"
#include "tests/quillon/databases/process_log.h"
#include "tests/quillon/state/records.h"

using namespace utility;
using Lines = std::vector<std::string>;

TEST(QueueLength, IsReportedAboveTheLimit) {
    ProcessLog log;
    arguments::Queue_Log_Threshold = 2;
    Performance_Log_On = true;
    Plant quiet, debugged("debug");
    const auto with_requests = [](Plant& plant, int count) {
        const auto con = plant.con(-1);
        for (int i = 0; i < count; ++i) {
            auto request = std::make_unique<TMSGQUEUEEL>(std::make_unique<m::CCHANGERDSTATUS>());
            EXPECT_TRUE(Queue_Request(*con, request));
        }
        con->busy = true;
        return con;
    };
    const auto two = with_requests(quiet, 2);
    Check_Queue_Length(*two);
    EXPECT_EQ(log.lines(), Lines{});

    const auto three = with_requests(quiet, 3), also_three = with_requests(debugged, 3);
    Check_Queue_Length(*three);
    Check_Trans_Queue_Length(*three); // writes nothing, as there is no DEBUG
    Check_Trans_Queue_Length(*also_three);
    three->busy = false;
    Check_Queue_Length(*three);
    also_three->Task_NTC = false;
    Check_Queue_Length(*also_three);
    const std::string warning = "con 1:performance warning: 3 requests (unknown database!)";
    EXPECT_EQ(log.lines(), (Lines{warning, warning}));
    Performance_Log_On = false;
    arguments::Queue_Log_Threshold = 0;
    End_Worker(*two); // another connection has its place in the registry
}
