// The encodings of texts from outside the process, and two settings for them.
//
// Inside the process, all text is UTF-8. 8-bit text from files, databases and peers either names its encoding or has the
// default encoding, which the kernel sets for the whole system.
#pragma once

#include <cstdint>

#include "base/enumeration.h"

namespace charencoding {

ENUMERATION(ENCODING, std::uint8_t, UTF_8, ISO_8859_1, WINDOWS_1250, WINDOWS_1251, WINDOWS_1252, KZ_1048, UTF_16BE, UTF_16LE,
            BINARY)

// The encoding of an output file, including whether the file begins with a byte-order mark (BOM).
ENUMERATION(OUTPUT_ENCODING, std::uint8_t, OCEUTF_8_WITH_BOM, OCEUTF_8, OCEISO_8859_1, OCEWINDOWS_1250, OCEWINDOWS_1251,
            OCEWINDOWS_1252, OCEKZ_1048, OCEUTF_16BE_WITH_BOM, OCEUTF_16BE, OCEUTF_16LE_WITH_BOM, OCEUTF_16LE, OCEBINARY)

ENUMERATION(EIGHT_BIT_ENCODING, std::uint8_t, EA_ISO_8859_1, EA_WINDOWS_1250, EA_WINDOWS_1251, EA_WINDOWS_1252, EA_KZ_1048)

ENUMERATION(BOM_KIND, std::uint8_t, OBNONE, OBUTF8, OBUTF16BE, OBUTF16LE)

// Convert between these enumerations. Throw a range error for a number that the enumeration does not have.
ENCODING Output_To_Encoding(OUTPUT_ENCODING output);
OUTPUT_ENCODING Encoding_To_Output(ENCODING encoding); // the form without a BOM
ENCODING Eight_Bit_To_Encoding(EIGHT_BIT_ENCODING encoding);
BOM_KIND Output_BOM(OUTPUT_ENCODING output);

// Returns the row of the encoding in the code page tables of `charenc_conv`. Throws a program error for UTF_8, UTF_16BE and
// UTF_16LE, which have no row.
int Table_Row(ENCODING encoding);

// The encoding of 8-bit text that does not name its encoding. It is WINDOWS_1250 until the kernel sets another one. The setter
// returns False and changes nothing for an encoding that 8-bit text cannot have: UTF_16BE, UTF_16LE and unknown numbers.
ENCODING Default_Encoding();
[[nodiscard]] bool Set_Default_Encoding(ENCODING encoding);

// The byte that replaces a character that a code page does not have. It is "?" unless it is set.
std::uint8_t Replacement_Byte();
void Set_Replacement_Byte(std::uint8_t byte);

} // namespace charencoding

namespace ansi_codepage {

// The encoding of the operating system's 8-bit text.
constexpr charencoding::ENCODING System_Encoding() { return charencoding::ENCODING::UTF_8; }

} // namespace ansi_codepage
