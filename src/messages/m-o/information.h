// Requests for information on configured objects, and the answers.
//
// This program can read and write these messages, but does not act on them. The number in a field's name is its position in the
// message.
#pragma once

#include <limits>

#include "messages/core/list.h"
#include "messages/m-o/objects.h"
#include "messages/m/roots.h"

namespace m::o {

using namespace krvu::sbutf8;

struct CGETBASOBJINFO : ObjectMessage {
    bool operator==(const CGETBASOBJINFO&) const = default;
};

struct CSENDBASOBJINFO : CMESSAGE {
    mess32::TOBJBASEINFO object;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object);
    }
    bool operator==(const CSENDBASOBJINFO&) const = default;
};

struct CGETOBJINFO : CMESSAGE {
    mess32::TOBJREQUEST object;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object);
    }
    bool operator==(const CGETOBJINFO&) const = default;
};

struct COBJECTINFO : CMESSAGE {
    static constexpr double largest = std::numeric_limits<double>::max();

    mess32::TOBJBASEINFO object;
    std::array<double, 4> extents{largest, largest, -largest, -largest}; // no extent: the minimum is above the maximum
    std::array<global::TVALUEID, 4> ids;
    std::array<bool, 4> flags{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object, extents, ids, flags);
    }
    bool operator==(const COBJECTINFO&) const = default;
};

struct CCHANGESVGEOMETRY : CMESSAGE {
    std::uint32_t object_id = 0;
    mess32::TOBJBASEINFO object;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, object);
    }
    bool operator==(const CCHANGESVGEOMETRY&) const = default;
};

struct CGET_TOBJITEMDATA : CMESSAGE {
    std::uint32_t object_id = 0;
    BOUNDED_64 object_name;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, object_name);
    }
    bool operator==(const CGET_TOBJITEMDATA&) const = default;
};

struct CGET_TOBJITEMDATA_ANS : CMESSAGE {
    sqlrec32::TOBJITEMDATA item;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(item);
    }
    bool operator==(const CGET_TOBJITEMDATA_ANS&) const = default;
};

struct CISOBJECTUSED : ObjectMessage {
    bool operator==(const CISOBJECTUSED&) const = default;
};

struct COBJECTUSE : CMESSAGE {
    std::array<std::int32_t, 2> numbers{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(numbers);
    }
    bool operator==(const COBJECTUSE&) const = default;
};

struct CGETPOINTADRRQ : ObjectMessage {
    bool operator==(const CGETPOINTADRRQ&) const = default;
};

struct CGETPOINTADRANS : CMESSAGE {
    std::uint8_t code_1 = 0;
    std::array<BOUNDED_200, 2> addresses;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(code_1, addresses);
    }
    bool operator==(const CGETPOINTADRANS&) const = default;
};

struct CGETROWDESCRIPT : CMESSAGE {
    std::uint32_t object_id = 0;
    std::int32_t row = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, row);
    }
    bool operator==(const CGETROWDESCRIPT&) const = default;
};

struct CGETROWDESCRIPT_ANS : CMESSAGE {
    struct Column {
        std::int32_t number = 0;
        BOUNDED_50 text;

        void fields(auto&& f) { f(number, text); }
        bool operator==(const Column&) const = default;
    };

    std::uint8_t code_1 = 0;
    messages::List<Column> columns;

    void leading(auto&& f) { f(columns.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(code_1, columns);
    }
    bool operator==(const CGETROWDESCRIPT_ANS&) const = default;
};

struct COPENCLOSEROW : CMESSAGE {
    std::array<std::uint32_t, 2> ids{};
    std::array<std::int32_t, 3> numbers{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(ids, numbers);
    }
    bool operator==(const COPENCLOSEROW&) const = default;
};

// Creates or releases a text that the server holds.
struct CCREATERELEASESTRING : CMESSAGE {
    bool create = false;
    std::int32_t number_2 = 0;
    std::array<std::string, 2> texts_3;
    std::uint32_t word_5 = 0;
    std::array<std::int32_t, 2> numbers_6{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(create, number_2, texts_3, word_5, numbers_6);
    }
    bool operator==(const CCREATERELEASESTRING&) const = default;
};

void register_information();

} // namespace m::o
