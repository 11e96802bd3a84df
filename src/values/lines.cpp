#include "values/lines.h"

#include <atomic>
#include <cstdio>

namespace cono {

namespace {

void write_to_standard_error(std::string_view text, Line_Kind, bool, bool new_line_after, const LineOptions&) noexcept {
    std::fprintf(stderr, "%.*s%s", static_cast<int>(text.size()), text.data(), new_line_after ? "\n" : "");
}

std::atomic<LineWriter> line_writer = &write_to_standard_error;

} // namespace

void Put_Line(std::string_view text, Line_Kind kind, const LineOptions& options) {
    line_writer.load(std::memory_order_acquire)(text, kind, false, true, options);
}

void Put(std::string_view text, Line_Kind kind, const LineOptions& options) {
    line_writer.load(std::memory_order_acquire)(text, kind, false, false, options);
}

void set_line_writer(LineWriter writer) { line_writer.store(writer, std::memory_order_release); }

} // namespace cono
