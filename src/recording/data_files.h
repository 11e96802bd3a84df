// The files of a recording. There is one file for each hour of local time, for example "QLN-SELF_2026_03_05_14.dat".
//
//     file = begin:f64 {item} end:f64
//     item = sent:f64 message with its class (messages/core/class_registry.h)
//
// The end time has the same form as the first part of an item. A reader recognises it because nothing follows it. The files of
// one recording form a chain: each file ends at the time at which the next one begins.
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

// The text of a time in all console lines and command answers.
std::string log_image(TTIME time);

struct DataDirectory {
    bool exists = false;
    std::string path; // with "/" as separator and at the end

    std::string refusal() const { return "Access to dir '" + path + "' failed."; }
};
// Returns the directory `argument` inside the application's directory. A path that would lead out of that directory counts as
// one that does not exist. With `create`, the last level of the path is created if it is missing.
DataDirectory Data_Directory(std::string_view application, std::string_view argument, bool create);

std::string File_Name_Prefix();

// Thrown when a file cannot be written any more. The message of the exception has already been written to the console as an
// error line.
using RECORDING_INTERRUPTED = errors::Named<"DATAREC.RECORDING_INTERRUPTED">;

// Writes the files of a recording, one after the other. If an operation fails, it closes the file after the last complete item
// and throws RECORDING_INTERRUPTED.
class DataFileWriter {
public:
    bool is_open() const { return file_.is_open(); }

    // Replaces an existing file of the same hour.
    void Create_Data_File(const std::string& directory, TTIME begin);
    // Writes the item in one system call, so that no complete item is lost if the process is killed.
    void write_item(TTIME sent, const m::CMESSAGE& message);
    void Close_Data_File(TTIME end);

    // Closes the file without an end time, and writes the text as an error line.
    void Report_Interrupt(std::string_view text);

private:
    void append(TTIME time, const m::CMESSAGE* message = nullptr);
    [[noreturn]] void give_up(const std::string& text);

    platform::ByteFile file_;
    std::uint64_t whole_length_ = 0;
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC item_;
};

struct CFILEELM {
    TTIME file_time = 0.0; // the hour in the name of the file
    std::string file_name;
};

struct RecordedValue {
    TTIME time = 0.0;                  // when it was sent; without a message: the end of the data
    std::unique_ptr<m::o::NV> message; // null at the end of the data
    bool continuous = true;            // false if the data end because the next file begins at another time
};

// Reads all files of a directory, one after the other, like one long file.
class DataFileReader {
public:
    // Returns false if the directory cannot be read completely, or if the name of one of this process's files contains no valid
    // hour. Each of these faults writes an error line.
    bool List_Data_Files(const std::string& directory);
    const std::vector<CFILEELM>& files() const { return files_; } // sorted by time

    // Returns the begin time of the file. Throws if the file has none.
    TTIME Open_Data_File(std::size_t index);

    // Continues with the next file at the end of a file. If a file is damaged, the data end there, and an error line is
    // written.
    RecordedValue Read_Next_Value();

    // Writes this error line for the file that was opened last and the exception that is being handled.
    void report_unreadable() const;

private:
    RecordedValue read_item();

    std::vector<CFILEELM> files_;
    std::size_t cursor_ = 0;
    platform::ByteFile file_;
    TTIME reached_ = 0.0; // the last time that was read completely
};

} // namespace datarec
