// Events, alarms, the scripts of events, and what the log contains about them.
//
// This program can read and write these definitions, but does not use their fields. The number in a field's name is its
// position in the message; an array stands for as many consecutive fields.
#pragma once

#include "messages/core/list.h"
#include "messages/m/roots.h"

namespace sqlrec32 {

struct TLOGDEFDATA {
    std::uint8_t code_1 = 0;
    bool flag_2 = true;
    std::int32_t period = 7 * 24 * 60 * 60; // in seconds
    bool flag_4 = false;
    BOUNDED_200 text_5;

    void fields(auto&& f) { f(code_1, flag_2, period, flag_4, text_5); }
    bool operator==(const TLOGDEFDATA&) const = default;
};

} // namespace sqlrec32

namespace m::d {

using namespace krvu::sbutf8;

struct CEVENTMSG : COBJDESCRIPT {
    global::TVALUEID id_1;
    std::array<std::int32_t, 2> numbers_2{};
    std::uint8_t code_4 = 0;
    std::array<bool, 4> flags_5{};
    std::uint8_t code_9 = 0;
    std::array<std::string, 2> texts_10;
    std::uint32_t word_12 = 0;
    std::int32_t number_13 = 0;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(id_1, numbers_2, code_4, flags_5, code_9, texts_10, word_12, number_13);
    }
    bool operator==(const CEVENTMSG&) const = default;
};

struct CALARMMSG : COBJDESCRIPT {
    std::array<global::TVALUEID, 2> ids_1;
    std::int32_t number_3 = 0;
    std::array<bool, 2> flags_4{};
    std::uint32_t word_6 = 0;
    std::int32_t number_7 = 0;
    std::array<std::uint8_t, 2> codes_8{};
    bool flag_10 = false;
    std::uint8_t code_11 = 0;
    std::array<bool, 4> flags_12{};

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(ids_1, number_3, flags_4, word_6, number_7, codes_8, flag_10, code_11, flags_12);
    }
    bool operator==(const CALARMMSG&) const = default;
};

struct CEVENTENDMSG : CMESSAGE {
    std::uint32_t word_1 = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word_1);
    }
    bool operator==(const CEVENTENDMSG&) const = default;
};

struct CGETEVENTSCRIPT_FINDTODO : CMESSAGE {
    messages::List<std::uint32_t> ids;

    void leading(auto&& f) { f(ids.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(ids);
    }
    bool operator==(const CGETEVENTSCRIPT_FINDTODO&) const = default;
};

struct CPOSTEVENTSCRIPT_FINDTODO : CMESSAGE {
    std::uint32_t id = 0;
    BOUNDED_64 name;
    std::array<std::string, 2> texts_3;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(id, name, texts_3);
    }
    bool operator==(const CPOSTEVENTSCRIPT_FINDTODO&) const = default;
};

struct CLOGGROUPMSG : COBJDESCRIPT {
    std::array<bool, 2> flags_1{};
    std::array<std::uint32_t, 2> words_3{0x1FF'FFFF, 0x1FF'FFFF};

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(flags_1, words_3);
    }
    bool operator==(const CLOGGROUPMSG&) const = default;
};

struct CLOGGROUPCHANGEMSG : CMESSAGE {
    std::array<std::uint32_t, 2> words_1{};
    double real_3 = 0.0;
    std::uint8_t code_4 = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(words_1, real_3, code_4);
    }
    bool operator==(const CLOGGROUPCHANGEMSG&) const = default;
};

struct CLOGDEFDATA : CMESSAGE {
    std::array<sqlrec32::TLOGDEFDATA, 10> logs;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(logs);
    }
    bool operator==(const CLOGDEFDATA&) const = default;
};

struct CEDITLOGDEFDATA : CMESSAGE {
    bool flag = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(flag);
    }
    bool operator==(const CEDITLOGDEFDATA&) const = default;
};

void register_events();

} // namespace m::d
