#include "console/monitors/resource_watch.h"

#include <gtest/gtest.h>

#include <vector>

#include "base/errors.h"
#include "process/diagnostics/run_time_information.h"
#include "process/locks/locks.h"
#include "tests/support/written_lines.h"

using Lines = std::vector<std::string>;

TEST(ResourceWatch, CountsAndListsWhatExists) {
    const WrittenLines written;
    resourcewatch_rtm::Start();
    const rti::executive::TRTIPDESCR known = rti::executive::List_Registered().back();
    EXPECT_EQ(known.name, "RTI:CRTIP_ResourceWatch");
    const auto ask = [&](std::string_view command) {
        EXPECT_EQ(rti::executive::Execute({known.index, known.serial}, command), "");
        return WrittenLines::take();
    };
    // "POSITION SERIAL" for each line in the answer to a listing command.
    const auto listed = [&](std::string_view command) {
        Lines found;
        for (const std::string& line : ask(command)) {
            const std::size_t serial = line.find(";serialId="), type = line.find(";resType=EVENT;nWaitSignaled = 0 ");
            EXPECT_LT(serial, type) << line;
            EXPECT_NE(type, line.npos) << line;
            found.push_back(line.substr(0, serial));
        }
        return found;
    };

    synchro::TEVSEM events[3];
    for (synchro::TEVSEM& event : events) {
        synchro::Create_Event(event, synchro::EventState::SIGNALLED, synchro::EventReset::MANUAL);
    }
    synchro::TMUTEX mutex;
    synchro::Create_Mutex(mutex);

    EXPECT_EQ(ask("Info event "), Lines{"I EVENT 3"});
    EXPECT_EQ(ask("info none"), Lines());
    const Lines all = ask("info *");
    EXPECT_EQ(Lines(all.end() - 2, all.end()), (Lines{"I EVENT 3", "I MUTEX 1"}));

    EXPECT_EQ(listed("list event"), (Lines{"I  1", "I  2", "I  3"}));
    EXPECT_EQ(listed("LIST  event  2 2 more"), Lines{"I  2"});
    EXPECT_EQ(listed("list event 3 2"), Lines());
    EXPECT_EQ(listed("list event x"), (Lines{"I  1", "I  2", "I  3"}));
    synchro::Close_Event(events[0]);
    EXPECT_EQ(listed("list event 2"), Lines{"I  2"});

    EXPECT_THROW(ask("list event 2147483549 1"), errors::RANGE_ERROR);
    EXPECT_EQ(ask("lis"), (Lines{"I Usage: ", "I   info <type>", "I   list <type> <fromIndex> <toIndex>"}));
}
