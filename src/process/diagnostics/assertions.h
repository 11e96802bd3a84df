// Reports conditions that should never occur, and makes the texts about exceptions and call chains for reports.
//
//     assertutils::Report("entry without owner", false);
//
// A report is a warning line with the call chain; the process continues. Reports are written only if the debug category
// DBG.SHOW.ASSERTIONS is on. If DBG.SHOW.ASSERTIONS.SYMBOLIC is also on, call chains contain function names and source lines
// instead of addresses.
#pragma once

#include <cstddef>
#include <exception>
#include <string>
#include <string_view>

#include "base/errors.h"

namespace assertutils {

// Called at the start of the program. Registers the debug categories.
void Initialize();

// With `force`, the report is written even if the debug category is off.
void Report(std::string_view text, bool force);
void Report_Wide(std::u32string_view text, bool force);

// The call chain of the caller, innermost call first, without the innermost `skip` calls: " 0x004012AB 0x00401480". The
// addresses can be passed to `addr2line`.
std::string Traceback_Image(std::size_t skip = 0);

// The data of an exception for reports. The message is always valid UTF-8.
struct Occurrence {
    std::string name;
    std::string message;
    errors::CallChain chain;
};
Occurrence occurrence(const std::exception_ptr& exception = std::current_exception());

// The calls that led to an exception: as addresses in one line, or as function names with source lines, one line for each call.
std::string addresses_image(const errors::CallChain& chain);
std::string symbolic_image(const errors::CallChain& chain);

// The name, the message and the addresses, in three lines.
std::string information(const Occurrence& occurrence);

std::string Exception_Report(const std::exception_ptr& exception, std::string_view custom_message);

} // namespace assertutils
