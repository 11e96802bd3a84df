// Reads and writes text files in all encodings of the system. In the program, the text is always UTF-8.
//
// The byte-order mark of a file determines its encoding; if there is none, the caller selects the encoding. When a file is
// read, a line ends with LF, CR LF or a single CR. Written lines end with CR LF. Text that is not valid UTF-8 or UTF-16 is read
// as 8-bit text in the default encoding. So reading never fails because of the contents of a file.
//
// If a file cannot be opened, read or written, the functions throw the errors that platform/files/byte_file.h describes. A full
// disk is reported at the latest by `Close`. If the file is not open, they throw a range error. Only one thread at a time can
// use a file.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/text/letters/encodings.h"
#include "platform/files/byte_file.h"

namespace txtfiles {

// An open or closed file.
struct TFILE {
    platform::ByteFile bytes;
    charencoding::ENCODING encoding{};
};

// --- opening; names are UTF-8

// Creates a file, which begins with the byte-order mark of its encoding. If the file exists, its contents are lost.
TFILE Create(std::string_view name, charencoding::OUTPUT_ENCODING encoding);

// A file without a byte-order mark is read in the default encoding. With BINARY, byte-order marks are ignored, and each byte is
// a character.
TFILE Open_Read(std::string_view name, charencoding::ENCODING default_encoding);

// Opens an existing file to append to it. If it has a byte-order mark, its encoding is kept, whatever the caller selects. An
// empty file gets a byte-order mark.
TFILE Open_Append(std::string_view name, charencoding::OUTPUT_ENCODING encoding);
// Like `Open_Append`, but deletes the old contents. The old byte-order mark still determines the encoding, but it is not
// written again.
TFILE Open_Rewrite(std::string_view name, charencoding::OUTPUT_ENCODING encoding);
// Like `Open_Append`, but creates the file if it does not exist.
TFILE Open_Or_Create(std::string_view name, charencoding::OUTPUT_ENCODING encoding);

// The file is closed even if this function throws.
void Close(TFILE& file);
bool Is_Open(const TFILE& file);

// Goes back to the start of the file.
void Reset(TFILE& file);

// --- reading

// Returns true if there are no more lines.
bool End_Of_File(TFILE& file);
// Returns the next line without its line end, and without the byte-order mark. With BINARY, returns the whole rest of the file.
// Throws END_ERROR after the last line.
std::string Get_Line(TFILE& file);
// Skips the next line, also with BINARY.
void Skip_Line(TFILE& file);
// Returns the rest of the file. Each line ends with CR LF, also the last one if it has no line end in the file. With BINARY,
// the characters are returned unchanged.
std::string Read_All(TFILE& file);

// --- writing; a character that does not exist in the encoding of the file is replaced by a replacement byte

// To a UTF-8 file, the bytes are written without a check. With other encodings, invalid UTF-8 throws the error of the decoder,
// after the text before it has been written.
void Put(TFILE& file, std::string_view text);
void Put_Char(TFILE& file, char32_t code_point);
void Put_UTF32(TFILE& file, std::u32string_view text);
void New_Line(TFILE& file);
void Put_Line(TFILE& file, std::string_view text);
void Put_Line_UTF32(TFILE& file, std::u32string_view text);

// --- files by name; a file that cannot be read counts as not empty and without a byte-order mark

bool Is_Empty(std::string_view name);
charencoding::BOM_KIND Detect_BOM(std::string_view name);

constexpr std::uint32_t Swap_Bytes(std::uint32_t word) { return __builtin_bswap32(word); }

} // namespace txtfiles
