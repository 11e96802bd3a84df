#include "foundation/text/command_line.h"

#include <span>
#include <vector>

#include "base/checked.h"
#include "foundation/text/letters/code_pages.h"

namespace nrcommand_line {

namespace {

// The arguments, with the name of the program first. Never destroyed, because threads may read them until the process ends.
std::vector<std::string>& vector() {
    static auto& arguments = *new std::vector<std::string>;
    return arguments;
}

// Puts an argument in quotes if necessary. Backslashes are doubled only directly before a quote.
std::string quoted_argument(std::string_view argument) {
    if (!argument.empty() && argument.find_first_of(" \t\"") == std::string_view::npos) return std::string(argument);
    std::string result = "\"";
    std::size_t backslashes = 0;
    for (const char character : argument) {
        if (character == '"') result.append(backslashes + 1, '\\');
        backslashes = character == '\\' ? backslashes + 1 : 0;
        result += character;
    }
    result.append(backslashes, '\\');
    return result + '"';
}

} // namespace

void Initialize(int count, const char* const* arguments) {
    vector().clear();
    for (const char* argument : std::span(arguments, checked::to<std::size_t>(count))) {
        vector().push_back(krvu::sfutf8::From_UTF8_Or_Default(argument));
    }
}

std::int32_t Argument_Count() { return vector().empty() ? 0 : checked::to<std::int32_t>(vector().size() - 1); }

std::string Argument(std::int32_t number) {
    if (number < 1 || number > Argument_Count()) throw errors::RANGE_ERROR("no such argument");
    return Raw_Argument(number);
}

std::string Raw_Argument(std::int32_t number) {
    if (number < 0 || number > Argument_Count() || vector().empty()) return {};
    return vector()[static_cast<std::size_t>(number)];
}

std::string Command_Name() { return Raw_Argument(0); }

std::string Command_Line() {
    std::string line = quoted_argument(Command_Name());
    for (std::int32_t number = 1; number <= Argument_Count(); ++number)
        line += ' ' + quoted_argument(printable(Argument(number)));
    return line;
}

std::string printable(std::string_view argument) {
    const std::size_t option = argument.find_first_not_of("\" /-\\");
    if (option == std::string_view::npos || !argument.substr(option).starts_with("AP")) return std::string(argument);
    const std::size_t secret = option + 2;
    return std::string(argument.substr(0, secret)) + (secret < argument.size() ? "***" : "");
}

} // namespace nrcommand_line
