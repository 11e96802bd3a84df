// Creates and changes the unit files of systemd services.
//
// systemd runs the command in a unit file as root. Therefore, these functions make sure that no text from outside can add a
// line to the file or a word to the command.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace platform::unit_file {

// Whether the text is a valid name of a service or an account. It may have letters, digits and "_.-", but must not begin with
// "-" or ".".
bool is_name(std::string_view text);

struct Service {
    std::string_view description;
    std::string_view command_line; // begins with the full path of the program; words with blanks must be in double quotes
    std::string_view account{};    // empty for root
};

// Returns the text of a new unit file. Returns nothing when a text has a control character, ends with "\", or does not fit the
// descriptions in `Service`.
std::optional<std::string> make(const Service& service);
// Returns the text of the unit file with another description and command. The account and all other lines stay the same. The
// working directory changes to that of the new program, unless it was a different directory from that of the old program.
std::optional<std::string> change(std::string_view unit, const Service& service);

} // namespace platform::unit_file
