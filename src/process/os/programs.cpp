#include "process/os/programs.h"

#include <system_error>

#include "platform/child_process.h"
#include "platform/process_figures.h"

namespace os_services_exec {

namespace {

using platform::ChildProcess;
using platform::ProgramStart;

ProgramStart program_start(const std::string& command_line, const std::string& directory, bool new_console) {
    ProgramStart start;
    start.words = platform::split_command_line(command_line);
    start.directory = directory;
    start.own_session = new_console;
    return start;
}

platform::OutputSink sink(controlledblob::CBLOB* blob) {
    if (!blob) return {};
    blob->Data.emplace();
    return [blob](std::span<const std::uint8_t> bytes) { controlledblob::Append(*blob, bytes); };
}

} // namespace

std::int32_t Execute(const TEXECUTE_PARAMETERS& parameters) {
    ProgramStart start = program_start(parameters.Command_Line, parameters.Directory, parameters.New_Console);
    if (parameters.Wait && (parameters.Output || parameters.Errors)) {
        start.streams[0] = ProgramStart::nowhere;
        start.sinks = {sink(parameters.Output), sink(parameters.Errors)};
    }
    const auto failure = [&](std::int32_t error) { return parameters.Return_Process_Id ? 0 : error; };
    ChildProcess program(std::move(start));
    if (program.error() != 0) return failure(program.error());
    if (!parameters.Wait) return parameters.Return_Process_Id ? program.id() : 0;
    try {
        return *program.wait(std::nullopt);
    } catch (const std::system_error& error) {
        return failure(error.code().value());
    }
}

TEXECUTE_RESULT Execute_With_Timeout(const std::string& command_line, bool new_console, const std::string& directory,
                                     bool /*hidden*/, std::int32_t timeout, bool terminate) {
    using enum EXEC_STATUS;
    if (timeout < 0) throw errors::RANGE_ERROR("negative time-out");
    ChildProcess program(program_start(command_line, directory, new_console));
    if (program.error() != 0) return {EXEC_NOT_STARTED, program.error()};
    try {
        std::optional<std::chrono::milliseconds> limit;
        if (timeout > 0) limit = std::chrono::milliseconds(timeout);
        if (const auto code = program.wait(limit)) return {EXEC_FINISHED, *code};
        if (!terminate) return {EXEC_TIMED_OUT, program.id()};
        if (const int error = program.kill(); error != 0) return {EXEC_TERMINATE_FAILED, error};
        // A killed program ends immediately, unless it is blocked in the operating system.
        program.wait(std::chrono::seconds(1));
        return {EXEC_TIMED_OUT, -1};
    } catch (const std::system_error& error) {
        return {EXEC_WAIT_FAILED, error.code().value()};
    }
}

std::uint32_t Get_Handle_Count(std::int32_t process_id) { return platform::descriptor_count(process_id); }

} // namespace os_services_exec
