// Includes the functions of ODBC, and converts texts to and from the form that they need.
//
// This layer includes ODBC only through this header, because ODBC's own headers define a macro BOOL, and that is also one of
// the system's names.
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

// Whether a driver that `miscounts_wide_texts` counts this UTF-16 unit as two.
constexpr bool is_miscounted(char16_t unit) { return (unit & 0xFC) == 0xD8; }

// A text for the wide-character functions of ODBC: UTF-16 with a NUL after it. The parameters of these functions are not
// `const`, but the functions don't change the text. Throws an INVALID_UTFENCODING for a text that is no valid UTF-8.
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

// A text for the 8-bit functions of ODBC.
inline SQLCHAR* narrow_text(const std::string& text) { return reinterpret_cast<SQLCHAR*>(const_cast<char*>(text.c_str())); }

// A text that ODBC has written: the units before the first NUL, at most `length`.
inline std::string utf8(const SQLWCHAR* units, std::size_t length) {
    return krvu::sfutf16::To_UTF8_Until_NUL({reinterpret_cast<const char16_t*>(units), length});
}

} // namespace nrstruct_sql
