// Conditions that should never occur, and what reports say about them and about exceptions.
//
//     assertutils::Report("entry without owner", false);
//
// A report is a warning line with the call chain; the process goes on. Reports are off until the category DBG.SHOW.ASSERTIONS
// is switched on. With DBG.SHOW.ASSERTIONS.SYMBOLIC call chains name routines and source lines in place of addresses.
#pragma once

#include <cstddef>
#include <exception>
#include <string>
#include <string_view>

#include "base/errors.h"

namespace assertutils {

// Start of the unit: registers the categories.
void Initialize();

// With `force` the report is written whatever the category says.
void Report(std::string_view text, bool force);
void Report_Wide(std::u32string_view text, bool force);

// The calls that led to the caller, innermost first, without the innermost `skip` of them: " 0x004012AB 0x00401480", in the
// addresses that `addr2line` takes.
std::string Traceback_Image(std::size_t skip = 0);

// An exception as reports see it. Its message is valid UTF-8.
struct Occurrence {
    std::string name;
    std::string message;
    errors::CallChain chain;
};
Occurrence occurrence(const std::exception_ptr& exception = std::current_exception());

// The texts of the calls that raised an exception: addresses in a row, or routines with their source lines, a line each.
std::string addresses_image(const errors::CallChain& chain);
std::string symbolic_image(const errors::CallChain& chain);

// Name, message and addresses in one text of three lines.
std::string information(const Occurrence& occurrence);

std::string Exception_Report(const std::exception_ptr& exception, std::string_view custom_message);

} // namespace assertutils
