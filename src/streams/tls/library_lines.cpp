#include "streams/tls/library_lines.h"

#include <string>

#include "foundation/text/letters/code_pages.h"
#include "values/lines.h"

namespace ssl {

namespace {

std::string utf8(std::string_view text) { return krvu::sfutf8::From_Encoded(text, charencoding::Default_Encoding()); }

} // namespace

void put_error(std::string_view text) { cono::Put_Line("SSL Error:" + utf8(text), cono::Line_Kind::E); }

void put_information(std::string_view text) {
    if (trace) cono::Put_Line(utf8(text), cono::Line_Kind::I);
}

} // namespace ssl
