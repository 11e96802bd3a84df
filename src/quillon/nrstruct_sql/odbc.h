// The functions of ODBC, and texts in the form that they take.
//
// This layer includes ODBC only through this header: its own headers define BOOL as a macro, which is a name of ours.
#pragma once

#include <odbcinst.h>
#include <sql.h>
#include <sqlext.h>
#include <sqlucode.h>
#undef BOOL

#include <algorithm>
#include <cstddef>
#include <string>
#include <string_view>

#include "foundation/text/letters/utf16.h"

namespace nrstruct_sql {

// The units that a driver which `miscounts_wide_texts` takes for the first of two.
constexpr bool is_miscounted(char16_t unit) { return (unit & 0xFC) == 0xD8; }

// A text as the wide functions take it: UTF-16 with a NUL behind it. They ask for texts that they could change, but don't
// change them. A text that is no UTF-8 is an INVALID_UTFENCODING.
class WideText {
public:
    explicit WideText(std::string_view text) : units_(krvu::sfutf16::From_UTF8(text)), length_(units_.size()) {
        units_.append(miscounted(), u'\0'); // so far a driver may read beyond the end
    }

    SQLWCHAR* data() const { return reinterpret_cast<SQLWCHAR*>(const_cast<char16_t*>(units_.data())); }
    std::size_t length() const { return length_; } // units, without the NUL
    std::size_t miscounted() const { return static_cast<std::size_t>(std::ranges::count_if(units_, is_miscounted)); }

private:
    std::u16string units_;
    std::size_t length_;
};

// The same for the 8-bit functions.
inline SQLCHAR* narrow_text(const std::string& text) { return reinterpret_cast<SQLCHAR*>(const_cast<char*>(text.c_str())); }

// A text that ODBC has written: the units before the first NUL, at most `length`.
inline std::string utf8(const SQLWCHAR* units, std::size_t length) {
    return krvu::sfutf16::To_UTF8_Until_NUL({reinterpret_cast<const char16_t*>(units), length});
}

} // namespace nrstruct_sql
