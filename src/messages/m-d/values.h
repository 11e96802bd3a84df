// Definitions of computed and stored values: archives, calculated values, users' variables.
//
// This program can read and write these definitions, but does not use their fields. The number in a field's name is its
// position in the message; an array stands for as many consecutive fields.
#pragma once

#include "messages/core/list.h"
#include "messages/m/roots.h"

namespace m::d {

using namespace krvu::sbutf8;

struct CARCHIVMSG : COBJDESCRIPT {
    std::uint8_t code_1 = 0;
    global::TVALUEID id_2;
    std::array<bool, 2> flags_3{};
    std::array<std::uint8_t, 2> codes_5{};
    std::array<std::int32_t, 3> numbers_7{};
    std::array<double, 5> reals_10{};
    std::array<std::uint32_t, 2> words_15{};
    bool flag_17 = false;
    std::uint16_t short_18 = 0;
    std::uint8_t code_19 = 1;
    bool flag_20 = false;
    std::int32_t number_21 = 0;
    std::uint8_t code_22 = 0;
    bool flag_23 = false;
    std::uint8_t code_24 = 0;
    bool flag_25 = false;
    double real_26 = 0.0;
    std::int32_t number_27 = 0;
    bool flag_28 = false;
    std::int32_t number_29 = 1;
    std::uint8_t code_30 = 0;
    bool flag_31 = false;
    std::int32_t number_32 = 0;
    bool flag_33 = false;
    bool flag_34 = true;
    std::int32_t number_35 = 0;
    global::TVALUEID id_36;
    bool flag_37 = false;
    std::string text_38;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(code_1, id_2, flags_3, codes_5, numbers_7, reals_10, words_15, flag_17, short_18, code_19, flag_20, number_21,
          code_22, flag_23, code_24, flag_25, real_26, number_27, flag_28, number_29, code_30, flag_31, number_32, flag_33,
          flag_34, number_35, id_36, flag_37, text_38);
    }
    bool operator==(const CARCHIVMSG&) const = default;
};

struct CCALCMSG : COBJDESCRIPT {
    std::uint8_t code_1 = 0;
    std::array<std::int32_t, 2> numbers_2{};
    BOUNDED_20 text_4;
    global::TVALUEID id_5;
    std::uint8_t code_6 = 0;
    std::array<bool, 2> flags_7{};
    std::int32_t number_9 = 1;
    global::TVALUEID id_10;
    bool flag_11 = false;
    std::int32_t number_12 = 0;
    sqlrec32::TFLAGSDATA flag_block_13;
    std::string text_14;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(code_1, numbers_2, text_4, id_5, code_6, flags_7, number_9, id_10, flag_11, number_12, flag_block_13, text_14);
    }
    bool operator==(const CCALCMSG&) const = default;
};

struct COBJUSERVAR : COBJDESCRIPT {
    bool flag_1 = false;
    BOUNDED_20 text_2;
    global::TFLAGS flags;
    double real_4 = 0.0;
    std::array<bool, 2> flags_5{};
    messages::SizedText data;

    void leading(auto&& f) { f(data.count()); }
    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(flag_1, text_2, flags, real_4, flags_5, data);
    }
    bool operator==(const COBJUSERVAR&) const = default;
};

void register_values();

} // namespace m::d
