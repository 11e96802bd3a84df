// Lists of the objects that are connected with one object or refer to it.
//
// This program can read and write these messages, but does not act on them. The number in a field's name is its position in the
// message.
#pragma once

#include "messages/core/list.h"
#include "messages/m/roots.h"

namespace mess32 {

struct TINDIRECTITEM {
    std::array<global::TVALUEID, 2> ids_1;
    BOUNDED_64 object_name;
    BOUNDED_128 long_text;
    BOUNDED_12 short_text;
    std::uint8_t code_6 = 0;
    std::uint32_t word_7 = 0;
    std::int32_t number_8 = 0;
    std::uint32_t word_9 = 0;

    void fields(auto&& f) { f(ids_1, object_name, long_text, short_text, code_6, word_7, number_8, word_9); }
    bool operator==(const TINDIRECTITEM&) const = default;
};

} // namespace mess32

namespace m::o {

using namespace krvu::sbutf8;
using messages::List;

struct CCONNECTLISTREQ : CMESSAGE {
    std::uint32_t object_id = 0;
    List<BOUNDED_64> names;

    void leading(auto&& f) { f(names.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, names);
    }
    bool operator==(const CCONNECTLISTREQ&) const = default;
};

struct CCONNECTLIST : CMESSAGE {
    std::uint32_t object_id = 0;
    List<mess32::TOBJBASEINFO> active;
    List<mess32::TOBJBASEINFO> passive;

    void leading(auto&& f) { f(active.count(), passive.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, active, passive);
    }
    bool operator==(const CCONNECTLIST&) const = default;
};

struct CINDIRECTLISTREQ : CMESSAGE {
    std::uint32_t object_id = 0;
    List<global::TVALUEID> references;

    void leading(auto&& f) { f(references.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, references);
    }
    bool operator==(const CINDIRECTLISTREQ&) const = default;
};

struct CINDIRECTLIST : CMESSAGE {
    std::uint32_t object_id = 0;
    List<mess32::TINDIRECTITEM> items;

    void leading(auto&& f) { f(items.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, items);
    }
    bool operator==(const CINDIRECTLIST&) const = default;
};

struct CREFERENCELIST : CMESSAGE {
    std::uint32_t object_id = 0;
    List<std::uint32_t> first;
    List<std::uint32_t> second;

    void leading(auto&& f) { f(first.count(), second.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, first, second);
    }
    bool operator==(const CREFERENCELIST&) const = default;
};

void register_lists();

} // namespace m::o
