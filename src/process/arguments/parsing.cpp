#include "process/arguments/parsing.h"

#include <exception>
#include <mutex>
#include <optional>
#include <string>

#include "base/errors.h"
#include "foundation/text/command_line.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/line_parser.h"
#include "foundation/text/numbers/integer_literal.h"
#include "process/arguments/arguments.h"
#include "process/arguments/options.h"
#include "process/os/text_files.h"
#include "process/settings/property_files.h"
#include "process/settings/settings.h"
#include "values/lines.h"

namespace argset {

namespace {

using cono::Line_Kind;

void parse_argument_file(bool Accept_Application_Option) {
    std::string line;
    try {
        txtfiles::TFILE file = txtfiles::Open_Read("default.arg", charencoding::ENCODING::UTF_8);
        line = txtfiles::Get_Line(file);
    } catch (const std::exception&) {
        return; // this file is optional
    }
    Parse_Line(line, Accept_Application_Option);
}

bool names_application(std::string_view argument) { return argument.size() > 1 && argument.starts_with('@'); }

void find_application_name() {
    for (std::int32_t number = 1; number <= nrcommand_line::Argument_Count(); ++number) {
        const std::string argument = nrcommand_line::Argument(number);
        if (!names_application(argument)) continue;
        arguments::Application_Name = std::string_view(argument).substr(1);
        return;
    }
}

void parse_client_properties() {
    const std::string application = arguments::Application_Name;
    if (application.empty()) return;
    const auto properties =
        propio2::Read_File_Or_Empty(registrykey::Get_Appl_Dir() + "\\" + application + "\\client.properties");
    Parse_Line(propdata2::Find(properties, "connect_params").value_or(""), false);
}

void parse_all(bool Accept_Application_Option) {
    parse_argument_file(Accept_Application_Option);
    find_application_name();
    if (!Accept_Application_Option) parse_client_properties();
    for (std::int32_t number = 1; number <= nrcommand_line::Argument_Count(); ++number) {
        Parse_Argument(nrcommand_line::Argument(number), Accept_Application_Option);
    }
    arguments::Application_Name_At_Start = arguments::Application_Name.get();
    if (!arguments::Redundancy_Group.get().empty() && !arguments::Server_Name.get().empty()) {
        arguments::Redundancy_Group = "";
        cono::Put_Line("Cannot use parameter /S together with /RD. /RD ignored.", Line_Kind::W);
    }
}

} // namespace

void Parse_Command_Line(bool Accept_Application_Option) {
    static std::once_flag parsed;
    std::call_once(parsed, parse_all, Accept_Application_Option);
}

void Parse_Line(std::string_view line, bool Accept_Application_Option) {
    for (const std::string& argument : line_parser::Parse(line)) Parse_Argument(argument, Accept_Application_Option);
}

void Parse_Argument(std::string_view argument, bool Accept_Application_Option) {
    if (!argument.empty() && std::string_view("/-\\@").find(argument.front()) == std::string_view::npos) {
        cono::Put_Line("invalid command line argument: " + nrcommand_line::printable(argument) +
                           "(missing one of the following characters: \\,-,/,@ )",
                       Line_Kind::E);
        return;
    }
    if (names_application(argument)) return; // already handled by `find_application_name`
    try {
        // This check is necessary because the error report for an invalid text would show its bytes, and the argument can be a
        // password.
        if (!krvu::sfutf8::Is_Valid(argument)) throw errors::RANGE_ERROR("no valid text");
        if (krvu::sfutf8::Char_Count(argument) < 2) throw errors::RANGE_ERROR("an argument without an option");
        apply_option(argument, Accept_Application_Option);
    } catch (const std::exception&) {
        cono::Put_Line("Parameter Error : " + nrcommand_line::printable(argument), Line_Kind::W);
    }
}

std::int32_t Get_Integer(std::string_view text) {
    const std::optional<std::int32_t> value = integer_literal::at_start(text);
    if (!value) throw errors::RANGE_ERROR("no integer");
    return *value;
}

} // namespace argset
