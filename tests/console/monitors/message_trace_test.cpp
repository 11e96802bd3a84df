#include "console/monitors/message_trace.h"

#include <gtest/gtest.h>

#include <string>

#include "process/arguments/arguments.h"
#include "values/lines.h"

namespace {

std::string piped_text;

void trace_all() {
    debugpipe::Trace("M.O.NV", true, "");
    debugpipe::Trace("M.O.NV", false, "");
    debugpipe::Trace("M.O.NVX", true, "");
    debugpipe::Trace("M.PING.CPING", false, "again");
}

} // namespace

TEST(DebugPipe, WritesMessagesWhileTheTraceIsOn) {
    cono::set_line_writer(
        [](std::string_view text, cono::Line_Kind kind, bool, bool new_line, const cono::LineOptions&) noexcept {
            EXPECT_EQ(kind, cono::Line_Kind::D);
            piped_text.append(text).append(new_line ? "\n" : "");
        });
    trace_all();
    EXPECT_EQ(piped_text, "");
    arguments::Message_Trace = true;
    trace_all();
    EXPECT_EQ(piped_text, "--OUT:M.O.NVX \nIN:M.PING.CPING again\n");
    arguments::Message_Trace = false;
}
