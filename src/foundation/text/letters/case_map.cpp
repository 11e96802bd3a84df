#include "foundation/text/letters/case_map.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "foundation/text/letters/code_pages.h"
#include "foundation/text/letters/utf8.h"

namespace krvu::sfutf8::utils {

namespace {

// Every `step`-th character from `first` to `last` has a partner. The code of the partner is greater by `offset`.
struct Range {
    std::int32_t first, last, offset, step;
};

// The pairs of upper-case and lower-case letters that Unicode 3.2 maps one to one in both directions. The table has the Latin,
// Greek, Cyrillic, Armenian and Georgian blocks, the circled and fullwidth letters, Deseret and the tag letters. For U+018E,
// Georgian and the tag letters, the partners differ from Unicode.
constexpr std::array<Range, 90> lower_case{{
    {0x0041, 0x005A, 32, 1},   {0x00C0, 0x00D6, 32, 1},   {0x00D8, 0x00DE, 32, 1},   {0x0100, 0x012E, 1, 2},
    {0x0132, 0x0136, 1, 2},    {0x0139, 0x0147, 1, 2},    {0x014A, 0x0176, 1, 2},    {0x0178, 0x0178, -121, 1},
    {0x0179, 0x017D, 1, 2},    {0x0181, 0x0181, 210, 1},  {0x0182, 0x0184, 1, 2},    {0x0186, 0x0186, 206, 1},
    {0x0187, 0x0187, 1, 1},    {0x0189, 0x018A, 205, 1},  {0x018B, 0x018B, 1, 1},    {0x018E, 0x018F, 202, 1},
    {0x0190, 0x0190, 203, 1},  {0x0191, 0x0191, 1, 1},    {0x0193, 0x0193, 205, 1},  {0x0194, 0x0194, 207, 1},
    {0x0196, 0x0196, 211, 1},  {0x0197, 0x0197, 209, 1},  {0x0198, 0x0198, 1, 1},    {0x019C, 0x019C, 211, 1},
    {0x019D, 0x019D, 213, 1},  {0x019F, 0x019F, 214, 1},  {0x01A0, 0x01A4, 1, 2},    {0x01A6, 0x01A6, 218, 1},
    {0x01A7, 0x01A7, 1, 1},    {0x01A9, 0x01A9, 218, 1},  {0x01AC, 0x01AC, 1, 1},    {0x01AE, 0x01AE, 218, 1},
    {0x01AF, 0x01AF, 1, 1},    {0x01B1, 0x01B2, 217, 1},  {0x01B3, 0x01B5, 1, 2},    {0x01B7, 0x01B7, 219, 1},
    {0x01B8, 0x01B8, 1, 1},    {0x01BC, 0x01BC, 1, 1},    {0x01C4, 0x01C4, 2, 1},    {0x01C7, 0x01C7, 2, 1},
    {0x01CA, 0x01CA, 2, 1},    {0x01CD, 0x01DB, 1, 2},    {0x01DE, 0x01EE, 1, 2},    {0x01F1, 0x01F1, 2, 1},
    {0x01F4, 0x01F4, 1, 1},    {0x01F6, 0x01F6, -97, 1},  {0x01F7, 0x01F7, -56, 1},  {0x01F8, 0x021E, 1, 2},
    {0x0220, 0x0220, -130, 1}, {0x0222, 0x0232, 1, 2},    {0x0386, 0x0386, 38, 1},   {0x0388, 0x038A, 37, 1},
    {0x038C, 0x038C, 64, 1},   {0x038E, 0x038F, 63, 1},   {0x0391, 0x03A1, 32, 1},   {0x03A3, 0x03AB, 32, 1},
    {0x03D8, 0x03EE, 1, 2},    {0x0400, 0x040F, 80, 1},   {0x0410, 0x042F, 32, 1},   {0x0460, 0x0480, 1, 2},
    {0x048A, 0x04BE, 1, 2},    {0x04C1, 0x04CD, 1, 2},    {0x04D0, 0x04F4, 1, 2},    {0x04F8, 0x04F8, 1, 1},
    {0x0500, 0x050E, 1, 2},    {0x0531, 0x0556, 48, 1},   {0x10A0, 0x10C5, 48, 1},   {0x1E00, 0x1E94, 1, 2},
    {0x1EA0, 0x1EF8, 1, 2},    {0x1F08, 0x1F0F, -8, 1},   {0x1F18, 0x1F1D, -8, 1},   {0x1F28, 0x1F2F, -8, 1},
    {0x1F38, 0x1F3F, -8, 1},   {0x1F48, 0x1F4D, -8, 1},   {0x1F59, 0x1F5F, -8, 2},   {0x1F68, 0x1F6F, -8, 1},
    {0x1FB8, 0x1FB9, -8, 1},   {0x1FBA, 0x1FBB, -74, 1},  {0x1FC8, 0x1FCB, -86, 1},  {0x1FD8, 0x1FD9, -8, 1},
    {0x1FDA, 0x1FDB, -100, 1}, {0x1FE8, 0x1FE9, -8, 1},   {0x1FEA, 0x1FEB, -112, 1}, {0x1FEC, 0x1FEC, -7, 1},
    {0x1FF8, 0x1FF9, -128, 1}, {0x1FFA, 0x1FFB, -126, 1}, {0x24B6, 0x24CF, 26, 1},   {0xFF21, 0xFF3A, 32, 1},
    {0x10400, 0x10427, 40, 1}, {0xE0041, 0xE005A, 32, 1},
}};

constexpr auto upper_case = [] {
    auto ranges = lower_case;
    for (Range& range : ranges) {
        range = {range.first + range.offset, range.last + range.offset, -range.offset, range.step};
    }
    std::ranges::sort(ranges, {}, &Range::first);
    return ranges;
}();

using Ranges = std::array<Range, lower_case.size()>;

char32_t map(const Ranges& ranges, char32_t code_point) {
    const auto value = static_cast<std::int32_t>(code_point);
    // In both tables, the first range contains all ASCII letters.
    const auto range = value < 0x80 ? ranges.begin() : std::ranges::lower_bound(ranges, value, {}, &Range::last);
    const bool inside = range != ranges.end() && range->first <= value && value <= range->last;
    if (!inside || (value - range->first) % range->step != 0) return code_point;
    return static_cast<char32_t>(value + range->offset);
}

std::string map(const Ranges& ranges, std::string_view text) {
    std::string result;
    result.reserve(text.size());
    for (std::size_t offset = 0; offset < text.size();) {
        const Decoded decoded = decode_at(text, offset);
        Encode_Char(map(ranges, decoded.code_point), result);
        offset = decoded.next;
    }
    return result;
}

} // namespace

std::string To_Upper(std::string_view text) { return map(upper_case, text); }
std::string To_Lower(std::string_view text) { return map(lower_case, text); }
char32_t To_Upper(char32_t code_point) { return map(upper_case, code_point); }
char32_t To_Lower(char32_t code_point) { return map(lower_case, code_point); }

bool Equal_Ignore_Case(std::string_view left, std::string_view right) { return To_Upper(left) == To_Upper(right); }

std::optional<std::string> Check_Valid(std::optional<std::string> text) {
    if (text && !Is_Valid(*text, Error_Hook())) throw INVALID_UTFENCODING("krvu-sfutf8-utils:60");
    return text;
}

Text Skip_BOM(const Text& text) {
    constexpr std::string_view mark = "\xEF\xBB\xBF";
    if (!text.bytes().starts_with(mark)) return text;
    return Text(text.bytes().substr(mark.size()), text.first() + static_cast<std::int32_t>(mark.size()));
}

std::string From_C_Array(std::string_view buffer) {
    const std::string text = From_C_String(buffer);
    const charencoding::ENCODING encoding = charencoding::Default_Encoding();
    // If the default encoding is UTF_8, this function does everything. The code below would check and report an invalid text a
    // second time.
    if (encoding == charencoding::ENCODING::UTF_8) return From_UTF8_Or_Default(text);
    return Is_Valid(text, Error_Hook()) ? text : From_Encoded(text, encoding);
}

} // namespace krvu::sfutf8::utils
