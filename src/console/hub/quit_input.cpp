#include "console/hub/quit_input.h"

#include <chrono>
#include <exception>
#include <string>
#include <thread>

#include "console/hub/screen_device.h"

namespace coni {

namespace {

bool End_Reported = false;

} // namespace

void Wait_For_Quit() {
    // A long line is read in several parts. Only the first part is checked for the "Q".
    for (bool line_begins = true;;) {
        try {
            const std::string text = cono_platform::Read_Console();
            if (line_begins && text.starts_with('Q')) break;
            if (!text.empty()) line_begins = text.ends_with('\n');
        } catch (const std::exception&) {
            std::this_thread::sleep_for(std::chrono::seconds(5));
        }
    }
    if (!End_Reported) cono::Put_Line("SYS$INPUT-EOF", cono::Line_Kind::W);
    End_Reported = true;
}

} // namespace coni
