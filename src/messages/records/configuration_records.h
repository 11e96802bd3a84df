// Records of the system's configuration that several message classes contain.
//
// Most of their fields contain the kernel's data about its objects: this program only receives, compares and sends them.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "foundation/text/bounded_text.h"
#include "foundation/text/unbounded_text.h"
#include "messages/core/id_text.h"
#include "values/global/value.h"

namespace sqlrec32 {

using namespace krvu::sbutf8;
using messages::IdText;

// The data that all configured objects have.
struct TOBJITEMDATA {
    std::uint32_t object_id = 0;
    BOUNDED_64 object_name;
    BOUNDED_128 long_text;
    global::TOBJECTTYPE object_type = global::TOBJECTTYPE::SYSTEM;
    std::uint32_t database_id = 0; // of a table
    std::uint8_t byte_a = 0;
    std::int32_t integer_a = 0;
    std::int32_t integer_b = 0;
    double real_a = 0.0;
    double real_b = 0.0;
    std::uint32_t word_b = 0;
    bool flag_a = false;
    BOUNDED_12 short_text;
    bool flag_b = false;
    double real_c = 100.0;
    double real_d = 100.0;
    double real_e = 0.0;
    double real_f = 0.0;
    std::array<global::TVALUEID, 4> ids;
    double real_g = 0.0;
    std::int32_t integer_c = 0;
    bool flag_c = false;
    IdText text_a;
    IdText text_b;
    std::uint32_t word_c = 0;
    std::uint8_t byte_b = 0;

    void fields(auto&& f) {
        f(object_id, object_name, long_text, object_type, database_id, byte_a, integer_a, integer_b, real_a, real_b, word_b,
          flag_a, short_text, flag_b, real_c, real_d, real_e, real_f, ids, real_g, integer_c, flag_c, text_a, text_b, word_c,
          byte_b);
    }
    bool operator==(const TOBJITEMDATA&) const = default;
};

struct TOBJDEFDATA {
    std::uint8_t byte_c = 0;
    double real_h = 0.0;
    BOUNDED_20 text_c;
    BOUNDED_50 text_d;
    BOUNDED_200 text_e;

    void fields(auto&& f) { f(byte_c, real_h, text_c, text_d, text_e); }
    bool operator==(const TOBJDEFDATA&) const = default;
};

// A table of a database whose rows have the columns of a structure.
struct TDBTABLEDATA {
    std::uint32_t structure_id = 0;
    std::uint8_t access_right = 0; // 0 none, 1 to read, 2 to read and write
    BOUNDED_64 table_name;         // in the database
    BOUNDED_32 key_columns;        // column numbers, like the next two lists
    std::int32_t DB_DeepCol = 0;   // the column with the time of a row, from 1; 0 for none
    std::int32_t time_depth = 0;   // in hours; older rows are deleted, 0 keeps them
    BOUNDED_1000 optional_columns;
    BOUNDED_1000 not_null_columns;
    bool flag = false;

    void fields(auto&& f) {
        f(structure_id, access_right, table_name, key_columns, DB_DeepCol, time_depth, optional_columns, not_null_columns,
          flag);
    }
    bool operator==(const TDBTABLEDATA&) const = default;
};

// The data for the connection to a database. Never print the password.
struct TDBCONNECTDATA {
    BOUNDED_32 user_name;
    BOUNDED_32 password;
    BOUNDED_32 data_source;
    bool times_in_utc = false;   // with a fixed offset instead of the rules of local time
    std::int32_t utc_offset = 1; // in hours
    BOUNDED_80 parameters;

    void fields(auto&& f) { f(user_name, password, data_source, times_in_utc, utc_offset, parameters); }
    bool operator==(const TDBCONNECTDATA&) const = default;
};

// A column of a structure.
struct TSTRUCTITEMDATA {
    std::int32_t number = 0;
    BOUNDED_32 column_name;
    BOUNDED_50 column_text;
    global::TCOLUMNKIND kind = global::TCOLUMNKIND::BOOL;
    std::array<bool, 3> marks{};
    std::uint32_t word = 0;
    std::int32_t value = 0;

    void fields(auto&& f) { f(number, column_name, column_text, kind, marks, word, value); }
    bool operator==(const TSTRUCTITEMDATA&) const = default;
};

struct TSTRUCTTEXTDATA {
    std::uint32_t word_1 = 0;
    std::uint32_t word_2 = 0;
    BOUNDED_200 text;

    void fields(auto&& f) { f(word_1, word_2, text); }
    bool operator==(const TSTRUCTTEXTDATA&) const = default;
};

struct TFLAGSDATA {
    std::uint32_t word_1 = 0;
    std::uint32_t word_2 = 0;
    std::array<std::array<bool, 32>, 4> sets{};
    std::int32_t integer = 0;
    std::array<bool, 5> flags{};
    std::array<std::uint32_t, 32> words{};

    void fields(auto&& f) { f(word_1, word_2, sets, integer, flags, words); }
    bool operator==(const TFLAGSDATA&) const = default;
};

struct TVALUEITEMDATA {
    std::uint8_t kind = 0;
    double real = 0.0;
    global::TVALUEID id;
    std::int32_t integer = 0;

    void fields(auto&& f) { f(kind, real, id, integer); }
    bool operator==(const TVALUEITEMDATA&) const = default;
};

struct TSTRUCTVALUEDATA {
    std::uint32_t word_1 = 0;
    std::uint32_t word_2 = 0;
    std::array<TVALUEITEMDATA, 4> items;
    double real = 0.0;

    void fields(auto&& f) { f(word_1, word_2, items, real); }
    bool operator==(const TSTRUCTVALUEDATA&) const = default;
};

// The definition of a local variable of a script.
struct TLOCVARDEF {
    BOUNDED_64 name;
    std::int32_t integer_a = 0;
    std::array<std::uint8_t, 3> bytes{};
    std::int32_t integer_b = 0;
    std::uint32_t word_a = 0;
    BOUNDED_128 text_a;
    global::TUNIVAL value;
    std::uint8_t byte_d = 0;
    std::uint32_t word_b = 0;
    std::int32_t integer_c = 0;
    std::uint32_t word_c = 0;
    std::string text_b;

    void fields(auto&& f) {
        f(name, integer_a, bytes, integer_b, word_a, text_a, value, byte_d, word_b, integer_c, word_c, text_b);
    }
    bool operator==(const TLOCVARDEF&) const = default;
};

} // namespace sqlrec32
