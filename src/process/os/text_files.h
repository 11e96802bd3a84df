// Text files in all encodings of the system; the program sees UTF-8.
//
// A file's byte-order mark says how its text is encoded; where there is none, the caller does. A read line ends at LF, CR LF or
// a lone CR; a written one ends with CR LF. What is no valid UTF-8 or UTF-16 is read as 8-bit text in the default encoding, so
// reading never fails on what a file holds.
//
// Files that cannot be opened, read or written raise the errors of platform/files/byte_file.h: a written file shows a full disk
// at `Close` at the latest. An operation on a file that is not open is a range error. A file belongs to one thread at a time.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/text/letters/encodings.h"
#include "platform/files/byte_file.h"

namespace txtfiles {

// An open file, or none.
struct TFILE {
    platform::ByteFile bytes;
    charencoding::ENCODING encoding{};
};

// --- opening; names are UTF-8

// A new file, which begins with the mark of its encoding. A file that exists loses its content.
TFILE Create(std::string_view name, charencoding::OUTPUT_ENCODING encoding);

// Without a mark the file has the default encoding. In BINARY no mark counts, and each byte is a character.
TFILE Open_Read(std::string_view name, charencoding::ENCODING default_encoding);

// Appends to an existing file. One that has a mark keeps its encoding, whatever the caller asks; an empty one gets a mark.
TFILE Open_Append(std::string_view name, charencoding::OUTPUT_ENCODING encoding);
// The same, but the old content goes; its mark still counts, and is not written again.
TFILE Open_Rewrite(std::string_view name, charencoding::OUTPUT_ENCODING encoding);
// Appends, to a new file where there is none.
TFILE Open_Or_Create(std::string_view name, charencoding::OUTPUT_ENCODING encoding);

// The file is closed also when this fails.
void Close(TFILE& file);
bool Is_Open(const TFILE& file);

// Back to the beginning.
void Reset(TFILE& file);

// --- reading

// True when there is no further line.
bool End_Of_File(TFILE& file);
// The next line without its end, and without a mark at its beginning; in BINARY the whole rest. END_ERROR behind the last line.
std::string Get_Line(TFILE& file);
// As `Get_Line` moves on, but in BINARY by one line.
void Skip_Line(TFILE& file);
// The rest of the file, each line with CR LF, also a last one that has no end; in BINARY the characters as they are.
std::string Read_All(TFILE& file);

// --- writing; a character that the file's encoding lacks becomes the replacement byte

// A UTF-8 file takes the bytes unchecked. In other encodings invalid UTF-8 fails as decoding does, with what stands before it
// written.
void Put(TFILE& file, std::string_view text);
void Put_Char(TFILE& file, char32_t code_point);
void Put_UTF32(TFILE& file, std::u32string_view text);
void New_Line(TFILE& file);
void Put_Line(TFILE& file, std::string_view text);
void Put_Line_UTF32(TFILE& file, std::u32string_view text);

// --- files by name; what cannot be opened or read has no mark and is not empty

bool Is_Empty(std::string_view name);
charencoding::BOM_KIND Detect_BOM(std::string_view name);

constexpr std::uint32_t Swap_Bytes(std::uint32_t word) { return __builtin_bswap32(word); }

} // namespace txtfiles
