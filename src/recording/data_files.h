// The files of a recording: one for each hour of local time, "QLN-SELF_2026_03_05_14.dat".
//
//     file = begin:f64 {item} end:f64
//     item = sent:f64 message with its class (messages/core/class_registry.h)
//
// Only its place tells the end time from an item's. The files of one recording form a chain: each ends when the next begins.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/errors.h"
#include "foundation/streams/memory_streams.h"
#include "messages/m-o/values.h"
#include "platform/files/byte_file.h"
#include "values/nrcalendar/clock.h"

namespace datarec {

using nrcalendar::TTIME;

inline constexpr std::string_view File_Time_Picture = "rrrr_mm_dd_hh";
inline constexpr std::string_view Log_Time_Picture = "dd-mm-rrrr hh:mi:ss.mss";

// As all lines and answers show a time.
std::string log_image(TTIME time);

struct DataDirectory {
    bool exists = false;
    std::string path; // separated by "/", which ends it, too

    std::string refusal() const { return "Access to dir '" + path + "' failed."; }
};
// Below the application's directory; one that would lead out of it does not exist. Only its last level is created.
DataDirectory Data_Directory(std::string_view application, std::string_view argument, bool create);

std::string File_Name_Prefix();

// The file was given up, and the error line that is its message has been written.
using RECORDING_INTERRUPTED = errors::Named<"DATAREC.RECORDING_INTERRUPTED">;

// Writes one file after the other. Whatever fails leaves the file closed behind its last whole item, and raises
// RECORDING_INTERRUPTED.
class DataFileWriter {
public:
    bool is_open() const { return file_.is_open(); }

    // Replaces a file of that hour.
    void Create_Data_File(const std::string& directory, TTIME begin);
    // In one system call, so that a process that is killed loses no whole item.
    void write_item(TTIME sent, const m::CMESSAGE& message);
    void Close_Data_File(TTIME end);

    // Closes the file as it is, and writes the text as an error line.
    void Report_Interrupt(std::string_view text);

private:
    void append(TTIME time, const m::CMESSAGE* message = nullptr);
    [[noreturn]] void give_up(const std::string& text);

    platform::ByteFile file_;
    std::uint64_t whole_length_ = 0;
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC item_;
};

struct CFILEELM {
    TTIME file_time = 0.0; // the hour in its name
    std::string file_name;
};

struct RecordedValue {
    TTIME time = 0.0;                  // when it was sent; without a message, up to when there are data
    std::unique_ptr<m::o::NV> message; // null at the end of the data
    bool continuous = true;            // False when they end because the next file does not follow on
};

// Reads the files of a directory as one series.
class DataFileReader {
public:
    // False, with an error line for each, when files of this process have no hour in their names, or when the directory
    // cannot be read to its end.
    bool List_Data_Files(const std::string& directory);
    const std::vector<CFILEELM>& files() const { return files_; } // by their times

    // Gives the file's begin time. Raises when it has none.
    TTIME Open_Data_File(std::size_t index);

    // Goes on into the next file. Where a file is damaged the data end, with its error line.
    RecordedValue Read_Next_Value();

    // That line, for the file that was opened last and the exception that is being handled.
    void report_unreadable() const;

private:
    RecordedValue read_item();

    std::vector<CFILEELM> files_;
    std::size_t cursor_ = 0;
    platform::ByteFile file_;
    TTIME reached_ = 0.0; // the last time that was read whole
};

} // namespace datarec
