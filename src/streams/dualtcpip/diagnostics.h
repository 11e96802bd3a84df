// What shows a dual stream at work: trace lines, statistics for management consoles, and faults made on purpose.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "process/diagnostics/run_time_information.h"
#include "streams/dualtcpip/channels.h"

namespace t3iostream_dualtcpip {

class TSTREAM;

// Start of the unit: registers the categories "DBG.TRANSPORT.DUALTCPIP" and "TEST.TRANSPORT.DUALTCPIP_RUNDEBUG".
void Unit_Start();

// The same row of numbers in every run.
std::uint32_t Random_Sequence();

// "CHANNEL_A"
std::string image(TCHANNELID channel);

// Debug lines while the first category is on: "DualTCPIP::" and the text; " channel =CHANNEL_A" between the two.
void trace(std::string_view text);
void trace(TCHANNELID channel, std::string_view text);

// For the last handler of a job: two error lines, and the report that ends the process.
void report_crash(std::string_view task, std::string_view text);

// The object "DualTCPIP::", which answers "stats_show" and "stats_reset" with lines on the console.
std::shared_ptr<rti::CDMRTIPROCESS> make_statistics_object(std::weak_ptr<TSTREAM> stream);

// While the second category is on: from now on the stream's channels are stalled and shut down at random, until it closes.
void start_debug_task(const std::shared_ptr<TSTREAM>& stream);

} // namespace t3iostream_dualtcpip
