#include "foundation/text/letters/encodings.h"

#include <array>
#include <atomic>

#include "base/errors.h"

namespace charencoding {

namespace {

using enum ENCODING;
using enum OUTPUT_ENCODING;
using enum BOM_KIND;

std::atomic<ENCODING> default_encoding = WINDOWS_1250;
std::atomic<std::uint8_t> replacement_byte = '?';

struct Output {
    ENCODING encoding;
    BOM_KIND mark;
};

constexpr std::array<Output, 12> outputs{{
    {UTF_8, OBUTF8},
    {UTF_8, OBNONE},
    {ISO_8859_1, OBNONE},
    {WINDOWS_1250, OBNONE},
    {WINDOWS_1251, OBNONE},
    {WINDOWS_1252, OBNONE},
    {KZ_1048, OBNONE},
    {UTF_16BE, OBUTF16BE},
    {UTF_16BE, OBNONE},
    {UTF_16LE, OBUTF16LE},
    {UTF_16LE, OBNONE},
    {BINARY, OBNONE},
}};

constexpr std::array without_mark{OCEUTF_8,   OCEISO_8859_1, OCEWINDOWS_1250, OCEWINDOWS_1251, OCEWINDOWS_1252,
                                  OCEKZ_1048, OCEUTF_16BE,   OCEUTF_16LE,     OCEBINARY};

constexpr std::array eight_bit{ISO_8859_1, WINDOWS_1250, WINDOWS_1251, WINDOWS_1252, KZ_1048};

constexpr int no_row = -1;
constexpr std::array rows{no_row, 0, 1, 2, 3, 4, no_row, no_row, 0};

template <class Table, class Source>
const auto& look_up(const Table& table, Source value) {
    const std::size_t index = enumeration::code(value);
    if (index >= table.size()) throw errors::RANGE_ERROR("unknown encoding");
    return table[index];
}

} // namespace

ENCODING Output_To_Encoding(OUTPUT_ENCODING output) { return look_up(outputs, output).encoding; }
OUTPUT_ENCODING Encoding_To_Output(ENCODING encoding) { return look_up(without_mark, encoding); }
ENCODING Eight_Bit_To_Encoding(EIGHT_BIT_ENCODING encoding) { return look_up(eight_bit, encoding); }
BOM_KIND Output_BOM(OUTPUT_ENCODING output) { return look_up(outputs, output).mark; }

int Table_Row(ENCODING encoding) {
    const int row = look_up(rows, encoding);
    if (row == no_row) throw errors::PROGRAM_ERROR("encoding without a code page");
    return row;
}

ENCODING Default_Encoding() { return default_encoding.load(std::memory_order_relaxed); }

bool Set_Default_Encoding(ENCODING encoding) {
    if (encoding > BINARY || encoding == UTF_16BE || encoding == UTF_16LE) return false;
    default_encoding.store(encoding, std::memory_order_relaxed);
    return true;
}

std::uint8_t Replacement_Byte() { return replacement_byte.load(std::memory_order_relaxed); }
void Set_Replacement_Byte(std::uint8_t byte) { replacement_byte.store(byte, std::memory_order_relaxed); }

} // namespace charencoding
