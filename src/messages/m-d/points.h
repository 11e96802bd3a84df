// The points of the plant, the stations, lines and processes that deliver their values, and switches.
//
// This program can read and write these definitions, but does not use their fields. The number in a field's name is its
// position in the message; an array stands for as many consecutive fields.
#pragma once

#include "messages/m/roots.h"

namespace m::d {

using namespace krvu::sbutf8;

struct CPOINTMSG : COBJDESCRIPT {
    bool flag_1 = false;
    std::uint8_t code_2 = 0;
    std::array<double, 4> reals_3{};
    std::uint8_t code_7 = 0;
    std::array<double, 5> reals_8{};
    bool flag_13 = false;
    global::TVALUEID id_14;
    bool flag_15 = false;
    BOUNDED_200 text_16;
    bool flag_17 = false;
    std::int32_t number_18 = 0;
    std::array<bool, 4> flags_19{};
    global::TVALUEID id_23;
    BOUNDED_200 text_24;
    bool flag_25 = false;
    double real_26 = 0.0;
    std::array<BOUNDED_200, 2> texts_27;
    std::array<std::int32_t, 2> numbers_29{};
    std::array<double, 2> reals_31{};
    bool flag_33 = false;
    std::array<bool, 32> flag_set_34{};
    std::int32_t number_35 = 0;
    std::array<bool, 5> flags_36{};
    std::array<std::uint32_t, 2> words_41{};
    BOUNDED_12 text_43;
    std::int32_t number_44 = 0;
    bool flag_45 = false;
    global::TVALUEID id_46;
    sqlrec32::TFLAGSDATA flag_block_47;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(flag_1, code_2, reals_3, code_7, reals_8, flag_13, id_14, flag_15, text_16, flag_17, number_18, flags_19, id_23,
          text_24, flag_25, real_26, texts_27, numbers_29, reals_31, flag_33, flag_set_34, number_35, flags_36, words_41,
          text_43, number_44, flag_45, id_46, flag_block_47);
    }
    bool operator==(const CPOINTMSG&) const = default;
};

struct CSTATIONMSG : COBJDESCRIPT {
    std::int32_t number_1 = 0;
    std::uint8_t code_2 = 0;
    bool flag_3 = false;
    std::array<std::int32_t, 2> numbers_4{};
    bool flag_6 = false;
    std::uint32_t word_7 = 0;
    bool flag_8 = false;
    std::uint8_t code_9 = 0;
    std::array<std::int32_t, 4> numbers_10{};
    BOUNDED_200 text_14;
    BOUNDED_1000 text_15;
    std::array<bool, 2> flags_16{};
    std::int32_t number_18 = 1;
    bool flag_19 = false;
    std::array<std::int32_t, 2> numbers_20{};

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(number_1, code_2, flag_3, numbers_4, flag_6, word_7, flag_8, code_9, numbers_10, text_14, text_15, flags_16,
          number_18, flag_19, numbers_20);
    }
    bool operator==(const CSTATIONMSG&) const = default;
};

struct TLINESLOT {
    std::array<std::int32_t, 3> numbers_1{};
    std::uint8_t code_4 = 0;
    std::array<std::int32_t, 4> numbers_5{};
    std::array<bool, 2> flags_9{};
    std::uint8_t code_11 = 0;
    std::array<bool, 2> flags_12{};
    std::uint8_t code_14 = 0;
    std::array<bool, 2> flags_15{};

    void fields(auto&& f) { f(numbers_1, code_4, numbers_5, flags_9, code_11, flags_12, code_14, flags_15); }
    bool operator==(const TLINESLOT&) const = default;
};

struct CLINEMSG : COBJDESCRIPT {
    struct NumberAndText {
        std::int32_t number = 0;
        BOUNDED_80 text;
        void fields(auto&& f) { f(number, text); }
        bool operator==(const NumberAndText&) const = default;
    };
    std::array<BOUNDED_200, 4> texts_1;
    std::array<std::uint8_t, 2> codes_5{};
    std::array<std::int32_t, 3> numbers_7{};
    std::array<BOUNDED_80, 4> texts_10;
    std::array<NumberAndText, 7> pairs_14;
    std::int32_t number_28 = 0;
    std::array<bool, 4> flags_29{};
    std::array<std::int32_t, 4> numbers_33{};
    BOUNDED_80 text_37;
    bool flag_38 = false;
    std::array<BOUNDED_80, 7> texts_39;
    std::uint8_t code_46 = 0;
    std::array<std::int32_t, 8> numbers_47{};
    BOUNDED_80 text_55;
    std::array<BOUNDED_200, 2> texts_56;
    std::array<BOUNDED_80, 3> texts_58;
    bool flag_61 = false;
    std::array<BOUNDED_80, 2> texts_62;
    BOUNDED_1000 text_64;
    std::int32_t number_65 = 0;
    std::array<BOUNDED_200, 2> texts_66;
    std::array<BOUNDED_80, 3> texts_68;
    std::int32_t number_71 = 0;
    BOUNDED_200 text_72;
    std::int32_t number_73 = 0;
    BOUNDED_200 text_74;
    std::int32_t number_75 = 1;
    std::array<TLINESLOT, 4> slots_76;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(texts_1, codes_5, numbers_7, texts_10, pairs_14, number_28, flags_29, numbers_33, text_37, flag_38, texts_39, code_46,
          numbers_47, text_55, texts_56, texts_58, flag_61, texts_62, text_64, number_65, texts_66, texts_68, number_71,
          text_72, number_73, text_74, number_75, slots_76);
    }
    bool operator==(const CLINEMSG&) const = default;
};

struct CPROCESMSG : COBJDESCRIPT {
    bool flag_1 = false;
    BOUNDED_80 text_2;
    BOUNDED_1000 text_3;
    BOUNDED_80 text_4;
    bool flag_5 = false;
    std::array<std::int32_t, 2> numbers_6{};
    BOUNDED_80 text_8;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(flag_1, text_2, text_3, text_4, flag_5, numbers_6, text_8);
    }
    bool operator==(const CPROCESMSG&) const = default;
};

struct CREMOBJMSG : COBJDESCRIPT {
    BOUNDED_200 text_1;
    global::TVALUEID id_2;
    std::uint8_t code_3 = 0;
    global::TVALUEID id_4;
    BOUNDED_20 name;
    bool flag_6 = true;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(text_1, id_2, code_3, id_4, name, flag_6);
    }
    bool operator==(const CREMOBJMSG&) const = default;
};

struct CSWITCHMSG : COBJDESCRIPT {
    std::array<std::uint32_t, 3> words_1{};
    std::array<bool, 2> flags_4{};
    std::int32_t number_6 = 0;
    std::array<std::uint32_t, 3> words_7{};
    std::array<bool, 3> flags_10{};
    global::TFLAGS flags;
    std::array<bool, 2> flags_14{};
    std::uint8_t code_16 = 0;
    sqlrec32::TFLAGSDATA flag_block_17;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(words_1, flags_4, number_6, words_7, flags_10, flags, flags_14, code_16, flag_block_17);
    }
    bool operator==(const CSWITCHMSG&) const = default;
};

// Asks for the protocols of lines.
struct CGETVALIDPROTMSG : CMESSAGE {
    bool operator==(const CGETVALIDPROTMSG&) const = default;
};
struct CVALIDPROTMSG : CMESSAGE {
    std::array<bool, 256> valid{};
    std::array<BOUNDED_80, 16> names;
    std::array<BOUNDED_32, 16> short_names;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(valid, names, short_names);
    }
    bool operator==(const CVALIDPROTMSG&) const = default;
};

void register_points();

} // namespace m::d
