#include "console/hub/screen.h"

#include <utility>

#include "base/errors.h"
#include "console/hub/screen_device.h"
#include "platform/terminal/terminal.h"
#include "process/diagnostics/debug_categories.h"

namespace cono {

std::string Screen::begin_of(const Line& line) const {
    std::string begin;
    if (debuginfo::Is_On(categories.screen_timeinfo)) begin = Time_Stamp_Image(line.time, true) + ' ';
    if (debuginfo::Is_On(categories.screen_lead)) begin += '%' + sender + '-' + letter(line.kind) + '-';
    return begin;
}

void Screen::put(const Line& line) {
    if (!enabled || line.kind == Line_Kind::P) return;
    if (!std::exchange(header_shown_, true)) cono_platform::Put(header_.block(), Line_Kind::I);
    bool& inside = inside_line_[static_cast<std::size_t>(line.kind)];
    if (line.New_Line_Before) {
        cono_platform::New_Line();
        inside = false;
    }
    if (line.text.empty() && !line.New_Line_After) return;
    const std::string shown = (inside ? std::string() : begin_of(line)).append(line.text);
    inside = !line.New_Line_After;
    (inside ? cono_platform::Put : cono_platform::Put_Line)(shown, line.kind);
}

void Screen::warn(std::string_view text) const {
    if (enabled) return cono_platform::Put_Line(text, Line_Kind::E);
    const auto [warning, is_new] = warnings_.emplace(text);
    if (is_new) platform::write_output(platform::standard_error, *warning + "\n");
}

void Screen::warn_of_exception(std::string_view text) const {
    const errors::Description failure = errors::describe_current();
    warn(std::string(text).append(failure.name).append(" ").append(failure.message));
}

} // namespace cono
