#include "process/os/files_and_process.h"

#include <filesystem>
#include <system_error>

#include "platform/files/file_system.h"
#include "platform/files/path.h"
#include "values/nrcalendar/file_times.h"

namespace os_services {

namespace {

namespace fs = std::filesystem;
using platform::ByteFile;
using platform::DEVICE_ERROR;
using platform::native_path;

// Executes an operation on a file. Returns false if the operating system refuses any part of it.
bool succeeds(const auto& operation) {
    try {
        operation();
        return true;
    } catch (const NAME_ERROR&) {
        return false;
    } catch (const DEVICE_ERROR&) {
        return false;
    }
}

// Reads the whole file and passes it to `take` piece by piece. Returns false if reading fails.
bool read_file(std::string_view name, const auto& take) {
    return succeeds([&] {
        ByteFile file(name, ByteFile::Mode::READ);
        for (std::string_view piece = file.ahead(); !piece.empty(); piece = file.ahead()) {
            take(piece);
            file.skip(piece.size());
        }
    });
}

} // namespace

bool File_Exists(std::string_view name) {
    std::error_code error;
    return fs::is_regular_file(native_path(name), error);
}

bool Can_Create_File(std::string_view name) { return Write_File(name, {}); }

std::optional<std::vector<std::uint8_t>> Read_File_To_Bytes(std::string_view name) {
    std::vector<std::uint8_t> bytes;
    const auto append = [&](std::string_view piece) { bytes.insert(bytes.end(), piece.begin(), piece.end()); };
    if (!read_file(name, append)) return std::nullopt;
    return bytes;
}

std::string Read_File_To_String(std::string_view name) {
    std::string text;
    if (!read_file(name, [&](std::string_view piece) { text += piece; })) {
        throw NAME_ERROR("cannot read " + std::string(name));
    }
    return text;
}

std::int64_t Count_File_Bytes(std::string_view name) {
    std::int64_t count = 0;
    return read_file(name, [&](std::string_view piece) { count += std::ssize(piece); }) ? count : -1;
}

bool Write_File(std::string_view name, std::string_view bytes) {
    return succeeds([&] {
        ByteFile file(name, ByteFile::Mode::CREATE);
        file.write(bytes);
        file.close();
    });
}

bool File_Equals(std::string_view name, std::string_view bytes) {
    std::string_view left = bytes;
    bool equal = true;
    const auto compare = [&](std::string_view piece) {
        equal = equal && left.starts_with(piece);
        if (equal) left.remove_prefix(piece.size());
    };
    if (!read_file(name, compare)) throw errors::RANGE_ERROR("cannot read " + std::string(name));
    return equal && left.empty();
}

bool Copy_File(std::string_view source, std::string_view target, bool fail_if_exists, bool preserve_attributes) {
    return platform::copy_file(source, target, {fail_if_exists, preserve_attributes});
}

bool Rename_File(std::string_view old_name, std::string_view new_name) {
    const fs::path old_path = native_path(old_name);
    const fs::path new_path = native_path(new_name);
    std::error_code error;
    if (fs::exists(fs::symlink_status(new_path, error))) return false;
    fs::rename(old_path, new_path, error);
    if (error != std::errc::cross_device_link) return !error;
    return Copy_File(old_name, new_name, true, true) && Delete_File(old_name);
}

bool Delete_File(std::string_view name) {
    const fs::path path = native_path(name);
    std::error_code error;
    return !fs::is_directory(fs::symlink_status(path, error)) && fs::remove(path, error);
}

bool Clear_File_Attributes(std::string_view name) { return Set_Read_Only_Flag(name, false); }

bool Set_Read_Only_Flag(std::string_view name, bool read_only) {
    const fs::path path = native_path(name);
    std::error_code error;
    if (!fs::exists(path, error)) return false;
    if (Is_Writable_File_Flag(name) == !read_only) return true;
    fs::permissions(path, fs::perms::owner_write, read_only ? fs::perm_options::remove : fs::perm_options::add, error);
    return !error;
}

bool Is_Writable_File_Flag(std::string_view name) {
    std::error_code error;
    const fs::file_status status = fs::status(native_path(name), error);
    return fs::exists(status) && (status.permissions() & fs::perms::owner_write) != fs::perms::none;
}

double Get_File_Size(std::string_view name) {
    const fs::path path = native_path(name);
    std::error_code error;
    if (fs::is_directory(path, error)) return 0.0;
    const std::uintmax_t size = fs::file_size(path, error);
    return error ? -1.0 : static_cast<double>(size) / 1024;
}

TFILE_STAMP Get_File_Time_Stamp(std::string_view name) {
    const platform::Descriptor file = platform::open_file(name, platform::FileAccess::READ);
    if (!file) return {};
    const auto facts = platform::file_facts(file);
    if (!facts) return {};
    try {
        return {facts->size, nrcalendar::os::From_OS_Time(facts->written / 1'000'000'000), true};
    } catch (const errors::RANGE_ERROR&) {
        return {}; // the year is outside the calendar
    }
}

} // namespace os_services
