#include "console/hub/screen_device.h"

#include <array>
#include <chrono>
#include <exception>
#include <thread>
#include <utility>

#include "console/hub/line.h"
#include "foundation/text/letters/code_pages.h"
#include "foundation/text/letters/utf8.h"
#include "platform/files/byte_file.h"
#include "platform/terminal/terminal.h"

namespace cono_platform {

namespace {

using cono::line_end;
using platform::ByteFile;

std::string whole_line(std::string_view text) { return std::string(text).append(line_end); }

// Information lines have no colour, the other kinds have bright colours.
std::string_view colour(Line_Kind kind) {
    static constexpr std::array<std::string_view, 5> colours{"", "\033[93m", "\033[91m", "\033[92m", "\033[94m"};
    return colours[static_cast<std::size_t>(kind)];
}

ByteFile& redirect_file() {
    static ByteFile& file = *new ByteFile; // lines may still be written while the process ends
    return file;
}

// Before the file is closed, a line in it says where the output goes from now on. An error while writing this line is ignored.
void Close_Redirection(std::string_view target) {
    ByteFile closing = std::exchange(redirect_file(), ByteFile());
    closing.write(whole_line(std::string("Closing output, redirecting to ").append(target)));
}

void write(std::string_view text, Line_Kind kind) {
    if (!redirect_file().is_open()) return Write_Console(text, kind);
    try {
        redirect_file().write(text);
        redirect_file().flush();
    } catch (const std::exception&) {
        Restore_Output("original output");
        platform::write_output(platform::standard_output, text);
    }
}

} // namespace

void Put_Line(std::string_view text, Line_Kind kind) { write(whole_line(text), kind); }

void Put(std::string_view text, Line_Kind kind) { write(text, kind); }

void New_Line() { write(line_end, Line_Kind::I); }

void Flush() {
    if (redirect_file().is_open()) write({}, Line_Kind::I);
}

void Redirect_Output(std::string_view file_name) {
    if (redirect_file().is_open()) Close_Redirection(file_name);
    try {
        redirect_file() = ByteFile(file_name, ByteFile::Mode::REWRITE);
    } catch (const std::exception&) {
        redirect_file() = ByteFile(file_name, ByteFile::Mode::CREATE);
    }
}

bool Restore_Output(std::string_view reason) {
    const bool redirected = redirect_file().is_open();
    if (redirected) Close_Redirection(reason);
    return redirected;
}

void Write_Console(std::string_view text, Line_Kind kind) {
    const std::string_view begin = colour(kind);
    if (begin.empty() || !platform::is_terminal(platform::standard_output)) {
        return platform::write_output(platform::standard_output, text);
    }
    platform::write_output(platform::standard_output, std::string(begin).append(text).append("\033[0m"));
}

void Console_Put_Line(std::string_view text, Line_Kind kind) { Write_Console(whole_line(text), kind); }

void Console_New_Line() { Write_Console(line_end, Line_Kind::I); }

std::string Read_Console() {
    static std::string& waiting = *new std::string; // input that was read but not yet returned
    if (waiting.empty()) waiting = platform::read_input(platform::standard_input, 4096);
    if (waiting.empty()) {
        std::this_thread::sleep_for(std::chrono::seconds(1));
        return {};
    }
    const std::size_t end = waiting.find('\n');
    const std::string line = waiting.substr(0, end == std::string::npos ? end : end + 1);
    waiting.erase(0, line.size());
    return krvu::sfutf8::Is_Valid(line) ? line : krvu::sfutf8::From_Encoded(line, charencoding::Default_Encoding());
}

} // namespace cono_platform
