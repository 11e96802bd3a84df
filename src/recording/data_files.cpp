#include "recording/data_files.h"

#include <algorithm>
#include <cmath>
#include <exception>
#include <optional>

#include "console/hub/files.h"
#include "foundation/streams/file_stream.h"
#include "messages/core/class_registry.h"
#include "process/os/files_and_process.h"
#include "process/os/paths.h"
#include "process/settings/settings.h"
#include "values/lines.h"
#include "values/nrcalendar/parsing.h"
#include "values/nrcalendar/pictures.h"

namespace datarec {

using cono::Line_Kind;
using platform::ByteFile;
using stream_buf::FileInput;

namespace {

constexpr std::string_view extension = ".dat";

// When summer time ends, one hour occurs twice. The names of its two files contain the letter A or B.
bool is_data_file(std::string_view name, std::string_view prefix) {
    if (!name.starts_with(prefix) || name.size() < prefix.size() + extension.size()) return false;
    return name.find_first_not_of("_0123456789AB", prefix.size()) >= name.size() - extension.size();
}

std::optional<TTIME> time_of_stamp(std::string_view stamp) {
    try {
        return nrcalendar::Value(stamp, File_Time_Picture, nrcalendar::Local_Offset());
    } catch (const errors::Failure&) {
        return std::nullopt;
    }
}

TTIME read_time(ByteFile& file) {
    FileInput input(file);
    TTIME time = 0.0;
    root_stream::get(input, time);
    if (!std::isfinite(time)) throw errors::RANGE_ERROR("a time that is no number");
    return time;
}

} // namespace

std::string log_image(TTIME time) { return nrcalendar::Image(time, Log_Time_Picture, nrcalendar::Local_Offset()); }

DataDirectory Data_Directory(std::string_view application, std::string_view argument, bool create) {
    const std::string applications = registrykey::Get_Appl_Dir();
    const std::string below = std::string(application) + '\\' + std::string(argument);
    DataDirectory directory{false, filenameutils::To_Slashes(applications + '/' + below + '/')};
    if (applications.empty() || filenameutils::leads_upwards(below)) return directory;
    if (create) os_services::Try_Make_Directory(directory.path);
    directory.exists = os_services::Directory_Exists(directory.path);
    return directory;
}

std::string File_Name_Prefix() { return cono::own_file_stem() + "_"; }

// --- writing

void DataFileWriter::append(TTIME time, const m::CMESSAGE* message) {
    item_.Reset();
    root_stream::put(item_, time);
    if (message) messages::write_with_class(item_, *message);
    try {
        file_.write({reinterpret_cast<const char*>(item_.Data().data()), item_.Length()});
        file_.flush();
    } catch (const std::exception&) {
        file_.cut_to(whole_length_);
        throw;
    }
    whole_length_ += item_.Length();
}

void DataFileWriter::Report_Interrupt(std::string_view text) {
    file_ = {};
    cono::Put_Line(text, Line_Kind::E);
}

void DataFileWriter::give_up(const std::string& text) {
    Report_Interrupt(text);
    throw RECORDING_INTERRUPTED(text);
}

void DataFileWriter::Create_Data_File(const std::string& directory, TTIME begin) {
    const std::string name = directory + File_Name_Prefix() +
                             nrcalendar::Image(begin, File_Time_Picture, nrcalendar::Local_Offset()) + std::string(extension);
    if (is_open()) {
        return Report_Interrupt("ReC@: Creating file '" + name +
                                "' failed because another file is opened. Internal error. Recording interrupt.");
    }
    try {
        file_ = ByteFile(name, ByteFile::Mode::CREATE);
        whole_length_ = 0;
        append(begin);
    } catch (const std::exception&) {
        give_up("ReC@: Creating file or writing to file " + name + " failed. Exception detected. Recording interrupt.");
    }
    cono::Put_Line("ReC@: " + log_image(begin) + " - BEGIN TIME of created file " + name, Line_Kind::I);
}

void DataFileWriter::write_item(TTIME sent, const m::CMESSAGE& message) {
    try {
        append(sent, &message);
    } catch (const std::exception&) {
        try {
            append(sent); // becomes the end time of the file
        } catch (const std::exception&) {
            // The file then has no end time. A replay still reads it up to the last item.
        }
        give_up("ReC@: Writing to file failed. Recording interrupt.");
    }
}

void DataFileWriter::Close_Data_File(TTIME end) {
    if (!is_open()) {
        return Report_Interrupt("ReC@: Closing file failed because no file is opened. Internal error. Recording interrupt.");
    }
    try {
        append(end);
        file_.close();
    } catch (const std::exception&) {
        give_up("ReC@: Closing file or writing to file failed. Exception detected. Recording interrupt.");
    }
    cono::Put_Line("ReC@: " + log_image(end) + " - END TIME of closed file", Line_Kind::I);
}

// --- reading

bool DataFileReader::List_Data_Files(const std::string& directory) {
    files_.clear();
    const std::string prefix = File_Name_Prefix();
    bool ok = true;
    const bool whole = os_services::Find_Files(directory, ".*dat", [&](std::string_view path, std::int32_t, bool&) {
        const std::string name = filenameutils::Simple_Name(path);
        if (!is_data_file(name, prefix)) return;
        std::string_view stamp = path.substr(directory.size() + prefix.size());
        stamp.remove_suffix(extension.size());
        const bool in_subdirectory = path.size() > directory.size() + name.size();
        if (const auto time = in_subdirectory ? std::nullopt : time_of_stamp(stamp)) {
            return files_.push_back({*time, std::string(path)});
        }
        ok = false;
        cono::Put_Line("ReP@: Data file name time stamp " + std::string(stamp) + " hasn't correct syntax " +
                           std::string(File_Time_Picture) + " or datetime is invalid.",
                       Line_Kind::E);
    });
    if (!whole) cono::Put_Line("ReP@: Data directory " + directory + " cannot be read.", Line_Kind::E);
    std::ranges::stable_sort(files_, nrcalendar::Less, &CFILEELM::file_time);
    return ok && whole;
}

TTIME DataFileReader::Open_Data_File(std::size_t index) {
    cursor_ = index;
    file_ = ByteFile(files_.at(index).file_name, ByteFile::Mode::READ);
    return reached_ = read_time(file_);
}

RecordedValue DataFileReader::read_item() {
    TTIME time = read_time(file_);
    for (; file_.ahead().empty(); time = read_time(file_)) { // nothing follows: `time` is the end time of the file
        reached_ = time;
        if (cursor_ + 1 == files_.size()) {
            cono::Put_Line("ReP@: [" + log_image(time) + "] - last valid data time of recorded data", Line_Kind::I);
            return {time, nullptr};
        }
        if (!nrcalendar::Equal(Open_Data_File(cursor_ + 1), time)) {
            cono::Put_Line("ReP@: Data file " + files_[cursor_].file_name +
                               " is with begin time different from previous data file end time.",
                           Line_Kind::E);
            return {time, nullptr, false};
        }
    }
    FileInput input(file_);
    auto message = messages::read_with_class<m::o::NV>(input);
    return {reached_ = time, std::move(message)};
}

RecordedValue DataFileReader::Read_Next_Value() {
    try {
        return read_item();
    } catch (const errors::Failure&) {
        report_unreadable();
        return {reached_, nullptr};
    }
}

void DataFileReader::report_unreadable() const {
    const errors::Description failure = errors::describe_current();
    cono::Put_Line("ReP@: Data file " + files_.at(cursor_).file_name + " cannot be read: " + failure.name + " " +
                       failure.message,
                   Line_Kind::E);
}

} // namespace datarec
