// The parameter texts of databases and connections: "PRE=2;MAX=8;debug".
//
// Items are separated by ";". One with "=" has a value, one without is a switch, and each key is known in one of the two forms
// only. Keys are compared without regard to letter case, unknown ones are ignored, and the last of several equal ones counts. A
// number that cannot be read is 0.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/text/bounded_text.h"

namespace utility {

inline constexpr std::int32_t default_row_limit = 10'000;

// How a database, or an independent connection, is used.
struct TDB_PARAMS {
    std::int32_t PRE = 0;                // permanent connections, opened ahead and never closed for idleness
    std::int32_t MAX = 0;                // the most connections; 0: no limit
    std::int32_t CLOSE = 0;              // idle seconds after which any other connection is closed; negative: never
    std::int32_t MR = default_row_limit; // the most rows that one read returns
    std::int32_t LS = 0;                 // MiB of the database's own text log; 0: none
    std::int32_t EO = 0;                 // idle minutes after which a connection is kept alive by a statement; 0: never
    std::int32_t LO = 0;                 // seconds from which on a request is logged as a long one; 0: never
    bool DEBUG = false;
    bool OFF = false;     // the database is switched off
    std::int32_t NTC = 0; // connections for work outside database transactions
    std::int32_t BRC = 0; // connections for browsers
    std::int32_t WDC = 0; // watchdog time-outs in a row that end the process; 0 or less: none do

    bool operator==(const TDB_PARAMS&) const = default;
};

// Reads the parameter text in a database's definition. A key or value is cut after 30 bytes. `DEBUG` is always on while the
// debug category DBG.QUILLON.SQL_CONNECT is on. `NTC` is derived from `MAX` if the text does not contain it.
TDB_PARAMS Parse_Db_Params(std::string_view text);

// The login of an ODBC connection. Never print the password.
struct TLOGIN {
    krvu::sbutf8::BOUNDED_32 data_source;
    krvu::sbutf8::BOUNDED_32 user;
    krvu::sbutf8::BOUNDED_32 password;

    bool operator==(const TLOGIN&) const = default;
};

// The settings of a connection that a script opens with a connect string.
struct TCONNECT_OPTIONS {
    TLOGIN login = {};          // "DSN", "UID" and "PWD"
    bool AutoCommit = true;     // off by "ACD"
    std::int32_t TIM = 0;       // seconds of the login and of each query; 0: no limit
    TDB_PARAMS parameters = {}; // "CLOSE", "MR", "EO", "LO", "DEBUG" and "OFF"; the rest does not apply

    bool operator==(const TCONNECT_OPTIONS&) const = default;
};

// Reads a connect string. Throws a LENGTH_ERROR for a key or value of more than 32 bytes.
TCONNECT_OPTIONS Parse_Connect_String(std::string_view text);

// The connect string as people may see it, with asterisks in place of the password.
std::string Masked_Connect_String(std::string_view text);

} // namespace utility
