#include "process/diagnostics/memory_dumps.h"

#include <array>

#include "foundation/text/numbers/image.h"
#include "platform/process_figures.h"
#include "process/diagnostics/assertions.h"
#include "process/os/files_and_process.h"
#include "process/os/paths.h"
#include "process/os/programs.h"
#include "process/settings/settings.h"
#include "values/lines.h"

namespace processdumper {

namespace {

using cono::Line_Kind;

void put_line(const std::string& text, Line_Kind kind) { cono::Put_Line("ProcessDumper: " + text, kind); }

std::string_view kind_switch(DumpKind kind) {
    constexpr std::array<std::string_view, 3> switches = {"", "-mp", "-ma"};
    const auto index = static_cast<std::size_t>(kind);
    if (index >= switches.size()) throw errors::RANGE_ERROR("unknown kind of dump");
    return switches[index];
}

bool start_tool(DumpKind kind, std::string_view switches, bool new_console) {
    using filenameutils::To_Slashes, filenameutils::With_Trailing_Backslash;
    const std::string tool = To_Slashes(With_Trailing_Backslash(registrykey::Get_Bin_Dir())) + "procdump.exe";
    const std::string directory = To_Slashes(With_Trailing_Backslash(registrykey::Get_Install_Dir())) + "LOG/dumps";
    const std::string arguments =
        With_Blank(switches) + With_Blank(kind_switch(kind)) + With_Blank(number::decimal(platform::own_id()));
    if (!os_services::File_Exists(tool)) {
        put_line("no procdump found in " + tool, Line_Kind::E);
        return false;
    }
    if (!os_services::Directory_Exists(directory)) {
        put_line("creating dump directory", Line_Kind::I);
        os_services::Make_Directory(directory);
    }
    put_line("starting procdump [" + tool + arguments + "]", Line_Kind::I);
    // The path is quoted because it can contain blanks.
    const std::int32_t id = os_services_exec::Execute({.Command_Line = '"' + tool + '"' + arguments,
                                                       .New_Console = new_console,
                                                       .Directory = directory,
                                                       .Return_Process_Id = true});
    put_line("end with process id: " + number::image(id), Line_Kind::I);
    return id > 0;
}

} // namespace

void Start_Watch(DumpKind kind) {
    if (!Make_Dump(kind, "-e -l -accepteula", false)) put_line("cannot make dump", Line_Kind::E);
}

bool Make_Dump(DumpKind kind, std::string_view switches, bool new_console) {
    try {
        return start_tool(kind, switches, new_console);
    } catch (const std::exception&) {
        const assertutils::Occurrence error = assertutils::occurrence();
        put_line("Error: " + error.name + ": " + error.message + ": " + assertutils::information(error), Line_Kind::E);
        return false;
    }
}

std::string With_Blank(std::string_view text) {
    return text.empty() || text.starts_with(' ') ? std::string(text) : ' ' + std::string(text);
}

} // namespace processdumper
