#include "values/global/enumerations.h"

#include <array>
#include <string>

#include "base/errors.h"

namespace global {

namespace {

template <class To, std::size_t N, class From>
To mapped(const std::array<To, N>& table, From from) {
    const auto code = static_cast<std::size_t>(enumeration::code(from));
    if (code >= N) throw errors::RANGE_ERROR("no type has the code " + std::to_string(code));
    return table[code];
}

} // namespace

TUNIVALKIND Kind_Of(TOBJVALUETYPE type) {
    using enum TUNIVALKIND;
    static constexpr std::array table{NAN_, BO, INT, RE,  BO,  BO,  BO,  RE,  RE,  RE,  INT, INT,  INT, ST,  BO,
                                      AL,   PR, TMA, TMR, TMA, TMA, TMR, TMR, TXT, ARR, QX,  NAN_, TXT, TXT, REC};
    return mapped(table, type);
}

TUNIVALKIND Kind_Of(TBASICTYPE type) {
    using enum TUNIVALKIND;
    static constexpr std::array table{NAN_, BO, INT, RE, TMA, TMR, TXT, INT};
    return mapped(table, type);
}

TUNIVALKIND Kind_Of(TCOLUMNKIND kind) {
    using enum TUNIVALKIND;
    static constexpr std::array table{BO, INT, RE, TMA, TMR, TXT, NAN_};
    return mapped(table, kind);
}

TOBJVALUETYPE Object_Value_Type_Of(TUNIVALKIND kind) {
    using enum TOBJVALUETYPE;
    static constexpr std::array table{NAN_, BO, INT, RE, ST, AL, PR, TMA, TMR, TXT, ARR, QI, REC};
    return mapped(table, kind);
}

TOBJVALUETYPE Object_Value_Type_Of(TCOLUMNKIND kind) {
    using enum TOBJVALUETYPE;
    static constexpr std::array table{BO, INT, RE, TMA, TMR, TXT, NAN_};
    return mapped(table, kind);
}

TBASICTYPE Basic_Type_Of(TUNIVALKIND kind) {
    using enum TBASICTYPE;
    static constexpr std::array table{NONE, BOOL, INT, REAL, INT, INT, INT, TIMA, TIMR, TEXT, NONE, INT, NONE};
    return mapped(table, kind);
}

TBASICTYPE Basic_Type_Of(TOBJVALUETYPE type) { return Basic_Type_Of(Kind_Of(type)); }

} // namespace global
