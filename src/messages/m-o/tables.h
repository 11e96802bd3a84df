// Tables of the system's configuration: rules for names, texts of states, palettes.
//
// This program can read and write these messages, but does not act on them. The number in a field's name is its position in the
// message.
#pragma once

#include "base/enumeration.h"
#include "messages/core/list.h"
#include "messages/m/roots.h"

namespace mess32 {

// Two texts for each type of object.
struct TNAMERULES {
    std::array<std::array<BOUNDED_12, 2>, enumeration::code(global::TOBJECTTYPE::ALL_TYPES) + 1> rules;

    void fields(auto&& f) { f(rules); }
    bool operator==(const TNAMERULES&) const = default;
};

struct TSTATUSTEXTITEM {
    BOUNDED_80 text;
    std::array<std::uint32_t, 2> words_2{0x1FFFFFF, 0x1FFFFFF};

    void fields(auto&& f) { f(text, words_2); }
    bool operator==(const TSTATUSTEXTITEM&) const = default;
};

} // namespace mess32

namespace m::o {

using namespace krvu::sbutf8;

struct CGETNAMERULESTABLE : CMESSAGE {
    bool operator==(const CGETNAMERULESTABLE&) const = default;
};

struct CNAMERULESTABLE : CMESSAGE {
    mess32::TNAMERULES table;
    bool flag_2 = false;
    BOUNDED_64 text_3;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(table, flag_2, text_3);
    }
    bool operator==(const CNAMERULESTABLE&) const = default;
};

struct CNAMERULES_EDIT : CMESSAGE {
    bool flag = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(flag);
    }
    bool operator==(const CNAMERULES_EDIT&) const = default;
};

struct CSETNAMERULES_EDIT : CMESSAGE {
    mess32::TNAMERULES table;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(table);
    }
    bool operator==(const CSETNAMERULES_EDIT&) const = default;
};

struct CGETSTATUSTEXTS : CMESSAGE {
    bool operator==(const CGETSTATUSTEXTS&) const = default;
};

// The number before the header is not the number of the texts, but the index of the last one, from 0.
struct CSTATUSTEXTDATA : COBJDESCRIPT {
    std::uint8_t kind = 0;
    std::uint8_t code_1 = 0;
    std::array<double, 2> reals_2{1.0, 1.0};
    std::int32_t number_4 = 10;
    std::array<std::uint32_t, 2> words_5{0x1FFFFFF, 0x1FFFFFF};
    messages::List<mess32::TSTATUSTEXTITEM> texts{mess32::TSTATUSTEXTITEM()};

    void leading(auto&& f) {
        std::int32_t last = checked::subtract(texts.wire_count(), 1);
        f(last, kind);
        if (f.reading) texts.announce(checked::add(last, 1));
    }
    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(code_1, reals_2, number_4, words_5, texts);
    }
    bool operator==(const CSTATUSTEXTDATA&) const = default;
};

ENUMERATION(TSTATETEXTGROUP, std::uint8_t, T_BODE, T_DIDOUT, T_PROC, T_ALARM, T_STA, T_QX, T_PRAL, T_LIMIT, T_STATUS, T_ACTION,
            T_ALCTRL)

// The texts that are shown for the states of values, in one group for each kind of state. The index of a text is the state's
// code.
struct CSYSTEMSTTEXTDATA : CMESSAGE {
    std::array<BOUNDED_80, 3> T_BODE;
    std::array<BOUNDED_80, 3> T_DIDOUT;
    std::array<BOUNDED_80, 4> T_PROC;
    std::array<BOUNDED_80, 6> T_ALARM;
    std::array<BOUNDED_80, 6> T_STA;
    std::array<BOUNDED_80, 5> T_QX;
    std::array<BOUNDED_80, 32> T_PRAL;
    std::array<BOUNDED_80, 6> T_LIMIT;
    std::array<BOUNDED_80, 11> T_STATUS;
    std::array<BOUNDED_80, 3> T_ACTION;
    std::array<BOUNDED_80, 15> T_ALCTRL;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(T_BODE, T_DIDOUT, T_PROC, T_ALARM, T_STA, T_QX, T_PRAL, T_LIMIT, T_STATUS, T_ACTION, T_ALCTRL);
    }
    bool operator==(const CSYSTEMSTTEXTDATA&) const = default;
};

struct CEDITSYSTEMSTTEXTDATA : CMESSAGE {
    std::uint8_t code = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(code);
    }
    bool operator==(const CEDITSYSTEMSTTEXTDATA&) const = default;
};

struct CTRANSPALDATA : CMESSAGE {
    std::array<std::array<BOUNDED_32, 32>, 4> palettes;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(palettes);
    }
    bool operator==(const CTRANSPALDATA&) const = default;
};

struct CEDITTRANSPALDATA : CMESSAGE {
    std::uint8_t code = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(code);
    }
    bool operator==(const CEDITTRANSPALDATA&) const = default;
};

void register_tables();

} // namespace m::o
