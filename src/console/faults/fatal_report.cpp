#include "console/faults/fatal_report.h"

#include <atomic>
#include <chrono>
#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <utility>

#include "console/hub/hub.h"
#include "console/texts/version.h"
#include "foundation/memory/debug_heap_slots.h"
#include "foundation/text/command_line.h"
#include "foundation/text/numbers/image.h"
#include "platform/faults/code_places.h"
#include "platform/faults/crash_signals.h"
#include "platform/files/byte_file.h"
#include "platform/files/path.h"
#include "platform/thread.h"
#include "process/diagnostics/assertions.h"
#include "process/diagnostics/figures.h"
#include "process/identity/process_kind.h"
#include "process/locks/locks.h"
#include "process/os/files_and_process.h"
#include "process/os/paths.h"
#include "process/settings/expand_environment.h"
#include "process/settings/settings.h"
#include "process/texts/text_fields.h"
#include "process/threads/forced_end.h"
#include "values/lines.h"
#include "values/nrcalendar/pictures.h"

using assertutils::Occurrence;
using namespace std::chrono_literals;

namespace errortolog {

namespace {

constexpr auto longest_report = 15s;
constexpr std::size_t reserve_size = std::size_t{1} << 20;
constexpr std::string_view stars = "*******************************************************************\n";

std::string local_image(nrcalendar::TTIME time, std::string_view mask) {
    return nrcalendar::Image(time, mask, nrcalendar::Local_Offset());
}

std::string emergency_file_name() {
    const std::string directory = registrykey::Read_String(registrykey::Base_Key() + "Log_Dir", "");
    return filenameutils::With_Trailing_Backslash(argset::Expand_Environment(directory)) + "SimpleWrite_ERROR";
}

// Data for the report that are collected at the start of the program. They are never destroyed.
struct State {
    const nrcalendar::TTIME start = nrcalendar::Raw_Clock();
    const std::string executable = os_services::Get_Self_File_Name();
    const std::string command_line = nrcommand_line::Command_Line();
    const os_services::TFILE_STAMP stamp = os_services::Get_File_Time_Stamp(executable);
    const std::string emergency_file = emergency_file_name();

    // Protects the members below, and ensures that only one report is written at a time.
    synchro::TCRITICALSECTION lock{platform::LockPlace::none};
    // This memory is freed before a report is made, so that the report works even when the process has no memory left.
    std::unique_ptr<std::byte[]> reserve = std::make_unique_for_overwrite<std::byte[]>(reserve_size);
    std::string adjust_exception;
};
State& state() {
    static auto& own = *new State;
    return own;
}

void free_reserve() {
    const synchro::Guard guard(state().lock);
    state().reserve.reset();
}

bool is_storage_error(const Occurrence& raised) {
    return raised.name == "STORAGE_ERROR" || raised.message.find("STORAGE_ERROR") != std::string::npos;
}

std::string eight_digits(std::uint64_t address) { return std::string(platform::AddressImage(address)).substr(1); }

// The lines of the header that do not change while the process runs.
std::string description() {
    const State& own = state();
    const auto of_file = [&](const std::string& text) { return own.stamp.Exists ? text : "???"; };
    const os_services::TSELF_BASE base = os_services::Get_Self_Base_Address();
    const std::pair<std::string_view, std::string> lines[] = {
        {"Process: ", prockind::Own_Kind_Name()},
        {"Command Line: ", own.command_line},
        {"Version: ", std::string(version_info::Version()) + "-" + std::string(version_info::Release_Word())},
        {"Release: ", std::string(version_info::Release())},
        {"Platform: ", "Windows 32bit"},
        {"ComputerName: ", os_services::Get_Local_Host_Name(false)},
        {"Module name: ", own.executable},
        {"Module date: ", of_file(local_image(own.stamp.Time, "dd-mm-rrrr"))},
        {"Module time: ", of_file(local_image(own.stamp.Time, "hh:mi:ss"))},
        {"Module size:", of_file(number::image(own.stamp.Size))},
        {"Module loadedAddress: ", eight_digits(base.Load_Base)},
        {"Module preferredAddress: ", eight_digits(base.Image_Base)},
    };
    std::string text = std::string(stars) + std::string(stars);
    for (const auto& [label, value] : lines) text.append("** ").append(label).append(value).append("\n");
    return text;
}

// " 2 days, 05:07"
std::string uptime() {
    const std::int32_t seconds = nrcalendar::Diff_Seconds(nrcalendar::Raw_Clock(), state().start);
    if (seconds < 0) return "-";
    const std::int32_t days = seconds / 86'400;
    return number::image(days) + (days == 1 ? " day, " : " days, ") +
           strutils::Decimal_Image_Padded(seconds / 3600 % 24, 2, '0') + ":" +
           strutils::Decimal_Image_Padded(seconds / 60 % 60, 2, '0');
}

// Writes the parts of a report to the emergency file, and then to the console. A part goes to the console even if the file
// cannot be written.
class Report {
public:
    void put(const std::string& part) {
        write(part);
        show(part);
    }
    void write(const std::string& part) {
        try {
            Simple_Write(part);
        } catch (const std::exception& refused) {
            if (complete_) refusal_ = "The emergency file is not written: " + std::string(refused.what());
            complete_ = false;
        }
    }
    void show(const std::string& part) {
        if (!refusal_.empty()) cono::Put_Line(std::exchange(refusal_, {}), cono::Line_Kind::E);
        cono::Put_Line(part, cono::Line_Kind::E);
    }
    bool complete() const { return complete_; }

private:
    bool complete_ = true;
    std::string refusal_; // the error of the file, until it has been shown
};

std::string exception_part(const Occurrence& raised, std::string_view where) {
    std::string text = "\n" + Process_Header() + "\n--- Exception information ---\n\n";
    text.append("Error message: ").append(where).append("\n");
    text += "Exception name: " + raised.name + "\nMessage: " + raised.message + "\n";
    if (const std::string& met = state().adjust_exception; !met.empty()) text += met + "\n";
    return text + "Call stack traceback locations: \n" + assertutils::addresses_image(raised.chain) + "\n";
}

// Returns true if the emergency file also contains the complete report.
bool write_report(const Occurrence& raised, std::string_view where) {
    const synchro::Guard guard(state().lock);
    Report report;
    const std::string first = exception_part(raised, where);
    // This part is written to the file before the console is used: another thread may hold the lock of the console for ever.
    report.write(first);
    cono::enable_missing_outputs();
    cono::Put_Line(Program_Name() + " is about to terminate.", cono::Line_Kind::I);
    report.show(first);
    report.put(processsysinfo::Extra_Info_Text());
    report.put("--- Process system info ---\n\n" + processsysinfo::Info_Text() + "\n");
    report.put("--- Symbolic traceback ---\n\n" + assertutils::symbolic_image(raised.chain) + "\n" + std::string(stars));
    return report.complete();
}

// Called when writing the report has failed. If this also fails, nothing more can be done.
void note_failed_report(std::string_view where) noexcept {
    try {
        const std::string note = std::string(where) + "\n!!! An exception inside ERRORTOLOG.ERROR_TO_LOG kept the system's "
                                                      "exception from being reported. !!!";
        cono::Put_Line(note, cono::Line_Kind::E);
        Simple_Write(note);
    } catch (...) {
    }
}

void report_escaped(std::string_view place) noexcept { Task_Crash(ERROR_KIND::THREAD_CRASH, std::current_exception(), place); }

// The handler of `std::terminate`. If there is no exception, it calls `abort`, whose report contains the call chain.
[[noreturn]] void end_unhandled() {
    const std::exception_ptr error = std::current_exception();
    if (!error) std::abort();
    std::string information;
    try {
        information = assertutils::information(assertutils::occurrence(error));
        Last_Chance_Handler(error);
    } catch (...) { // the information still goes to the standard error output
    }
    std::fputs(information.c_str(), stderr);
    os_services::Terminate_Self(enumeration::code(ERROR_KIND::MAIN_THREAD_CRASH));
}

} // namespace

void Initialize() {
    platform::install_crash_signals("\n" + description(), platform::native_path(state().emergency_file));
    platform::set_escape_handler(&report_escaped);
    std::set_terminate(&end_unhandled);
}

void ERROR_TO_LOG(ERROR_KIND kind, const std::exception_ptr& error, std::string_view where) noexcept {
    gptask::Request(longest_report);
    auto exit_code = ERROR_KIND::MAIN_THREAD_CRASH;
    try {
        free_reserve();
        const Occurrence raised = assertutils::occurrence(error);
        if (write_report(raised, where)) exit_code = is_storage_error(raised) ? ERROR_KIND::STORAGE_ERROR : kind;
    } catch (...) {
        note_failed_report(where);
    }
    os_services::Terminate_Self(enumeration::code(exit_code));
}

void Task_Crash(ERROR_KIND kind, const std::exception_ptr& error, std::string_view where) noexcept {
    krnmp_checkOverWrite(true);
    ERROR_TO_LOG(kind, error, where);
}

void Last_Chance_Handler(const std::exception_ptr& error) {
    static std::atomic<bool> called = false;
    gptask::Request(longest_report);
    if (called.exchange(true)) return;
    const Occurrence raised = assertutils::occurrence(error);
    Simple_Write("Clock: " + local_image(nrcalendar::Clock(), nrcalendar::Mask_Ms) +
                 "\r\nCommand Line: " + state().command_line + "\r\n::Exception Last Chance Handler::\r\n" +
                 state().executable + "\r\n" + assertutils::information(raised));
    if (is_storage_error(raised)) os_services::Terminate_Self(enumeration::code(ERROR_KIND::STORAGE_ERROR));
}

void Simple_Write(std::string_view text) {
    platform::ByteFile file(state().emergency_file, platform::ByteFile::Mode::APPEND_OR_CREATE);
    file.write(std::string(text) + "\r\n");
    file.close();
}

std::string Process_Header() {
    return description() + "** Uptime:" + uptime() + "\n** Clock: " + local_image(nrcalendar::Clock(), nrcalendar::Mask_Ms) +
           "\n";
}

std::string Error_Kind_Image(std::int32_t code) {
    if (code == 0) return {};
    const auto kind = static_cast<ERROR_KIND>(code);
    return enumeration::is_listed(kind) ? std::string(enumeration::image(kind)) : number::image(code);
}

std::string Exit_Error_Text(std::int32_t code) {
    if (code == 0) return {};
    return "Error " + number::image(code) + " (" + Error_Kind_Image(code) + ")";
}

void Put_Exit_Error(std::int32_t code) {
    if (code != 0) cono::Put_Line(Exit_Error_Text(code), cono::Line_Kind::E);
}

void Record_Adjust_Exception(std::string_view where, const std::exception_ptr& error) {
    free_reserve();
    const Occurrence raised = assertutils::occurrence(error);
    std::string record = "ExceptionInAdjustOccured: " + std::string(where) + ";" + raised.name + ";" + raised.message;
    const synchro::Guard guard(state().lock);
    state().adjust_exception = std::move(record);
}

std::string Program_Name() { return nrcommand_line::Command_Name(); }

} // namespace errortolog
