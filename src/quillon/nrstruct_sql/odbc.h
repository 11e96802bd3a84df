// The functions of ODBC, and texts in the form that they take.
//
// This layer includes ODBC only through this header: its own headers define BOOL as a macro, which is a name of ours.
#pragma once

#include <sql.h>
#include <sqlext.h>
#include <sqlucode.h>
#undef BOOL

#include <cstddef>
#include <string>
#include <string_view>

#include "foundation/text/sfutf16.h"

namespace nrstruct_sql {

// A text as the wide functions take it: UTF-16 with a NUL behind it. They ask for texts that they could change, but don't
// change them. A text that is no UTF-8 is an INVALID_UTFENCODING.
class WideText {
public:
    explicit WideText(std::string_view text) : units_(krvu::sfutf16::From_UTF8(text)) {}

    SQLWCHAR* data() { return reinterpret_cast<SQLWCHAR*>(units_.data()); }
    std::size_t length() const { return units_.size(); } // units, without the NUL

private:
    std::u16string units_;
};

// A text that ODBC has written: the units before the first NUL, at most `length`.
inline std::string utf8(const SQLWCHAR* units, std::size_t length) {
    return krvu::sfutf16::To_UTF8_Until_NUL({reinterpret_cast<const char16_t*>(units), length});
}

} // namespace nrstruct_sql
