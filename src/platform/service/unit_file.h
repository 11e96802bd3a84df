// The text by which systemd knows a service. The system runs what stands there as root, so no text that comes from outside
// can add a line to it, or a word to its command.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace platform::unit_file {

// Of a service or an account: letters, digits and "_.-", and neither "-" nor "." first.
bool is_name(std::string_view text);

struct Service {
    std::string_view description;
    std::string_view command_line; // begins with the program's full path; words with blanks stand in double quotes
    std::string_view account{};    // empty: root
};

// Nothing when a text has a control character or ends with "\", or is not what the record says.
std::optional<std::string> make(const Service& service);
// The unit with another description and command; its account and all other lines stay. The working directory
// follows the program only when it was the program's.
std::optional<std::string> change(std::string_view unit, const Service& service);

} // namespace platform::unit_file
