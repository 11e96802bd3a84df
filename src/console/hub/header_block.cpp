#include "console/hub/header_block.h"

#include <algorithm>

#include "console/hub/line.h"
#include "console/texts/version.h"
#include "foundation/text/command_line.h"
#include "foundation/text/letters/code_pages.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/numbers/image.h"
#include "process/identity/process_kind.h"
#include "process/os/files_and_process.h"
#include "values/nrcalendar/pictures.h"

namespace cono {

namespace {

constexpr std::size_t field_width = 112;
constexpr std::size_t command_line_width = 96;
constexpr std::size_t custom_width = 110;

std::string border() { return std::string(field_width + 8, '#').append(line_end); }

// All widths are numbers of characters, not bytes.
std::string box_line(std::u32string field) {
    field.resize(field_width, U' ');
    return ("####" + krvu::sfutf8::From_UTF32(field) + "####").append(line_end);
}

// Converts the text to characters, even if it is not valid UTF-8.
std::u32string characters(std::string_view text) { return krvu::sfutf8::To_UTF32(krvu::sfutf8::From_UTF8_Or_Default(text)); }

std::string box_line(std::string_view field) { return box_line(characters(field)); }

std::string command_lines() {
    const std::u32string line = characters(nrcommand_line::Command_Line());
    std::string lines = box_line(U" Command Line: " + line.substr(0, command_line_width));
    if (line.size() > command_line_width) lines += box_line(U" Command Line+: " + line.substr(command_line_width));
    return lines;
}

std::string module_lines() {
    const std::string path = os_services::Get_Self_File_Name();
    const os_services::TFILE_STAMP file = os_services::Get_File_Time_Stamp(path);
    const auto time = [&](std::string_view mask) {
        return file.Exists ? nrcalendar::Image(file.Time, mask, nrcalendar::Local_Offset()) : "???";
    };
    return box_line(" Module name: " + path + " ") + box_line(" Module date: " + time("rrrr-mm-dd") + " ") +
           box_line(" Module time: " + time("hh:mi:ss") + " ") +
           box_line(" Module size: " + (file.Exists ? number::decimal(file.Size) : "???") + " ");
}

} // namespace

std::string process_lines(nrcalendar::TTIME started) {
    const std::string kind = prockind::Own_Kind_Name();
    const std::string release(version_info::Release());
    return box_line(" " + kind + " started " + Time_Stamp_Image(started, false)) +
           box_line(" " + std::string(version_info::Version()) + " " + kind + " (" + release + ") [s" +
                    number::decimal(version_info::Version_Record.protocol) + "]") +
           box_line("") + box_line((" Release: " + release + " - ").append(version_info::Release_Word())) +
           box_line(" Platform: Windows 32bit") + command_lines() +
           box_line(" Computer name: " + os_services::Get_Local_Host_Name(true) + " ") + module_lines();
}

std::string custom_lines(std::string_view text) {
    if (text.empty()) return {};
    std::string lines = box_line("");
    std::u32string rest = characters(text) + U'\n';
    while (!rest.empty()) {
        const std::size_t length = std::min(rest.find(U'\n'), custom_width);
        lines += box_line(U" " + rest.substr(0, length));
        rest.erase(0, rest[length] == U'\n' ? length + 1 : length);
    }
    return lines;
}

std::string Header::block() const {
    return std::string(line_end).append(border()) + process + custom + border().append(line_end);
}

} // namespace cono
