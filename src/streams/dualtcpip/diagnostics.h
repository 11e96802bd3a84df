// The diagnostics of dual streams: trace lines, statistics for management consoles, and simulated faults.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "process/diagnostics/run_time_information.h"
#include "streams/dualtcpip/channels.h"

namespace t3iostream_dualtcpip {

class TSTREAM;

// Called at start. Registers the categories "DBG.TRANSPORT.DUALTCPIP" and "TEST.TRANSPORT.DUALTCPIP_RUNDEBUG".
void Unit_Start();

// Returns the next random number. The numbers are the same in every run.
std::uint32_t Random_Sequence();

// Returns the name, for example "CHANNEL_A".
std::string image(TCHANNELID channel);

// Write a debug line if the first category is on: "DualTCPIP::" and the text. The second function puts the channel between
// them, for example " channel =CHANNEL_A".
void trace(std::string_view text);
void trace(TCHANNELID channel, std::string_view text);

// For the last exception handler of a job: writes two error lines, and then the report that ends the process.
void report_crash(std::string_view task, std::string_view text);

// Creates the object "DualTCPIP::", which answers the commands "stats_show" and "stats_reset" with lines on the console.
std::shared_ptr<rti::CDMRTIPROCESS> make_statistics_object(std::weak_ptr<TSTREAM> stream);

// If the second category is on, the stream's channels are stalled and shut down at random from now on, until the stream closes.
void start_debug_task(const std::shared_ptr<TSTREAM>& stream);

} // namespace t3iostream_dualtcpip
