// Definitions for the system as a whole: calendars, topologies, jobs, operators' menus and masks, errors in templates.
//
// This program can read and write these definitions, but does not use their fields.
#pragma once

#include "messages/core/list.h"
#include "messages/m/roots.h"

namespace mess32 {

struct TTOPOLNODE {
    std::uint8_t code = 0;
    std::array<std::int32_t, 2> numbers{};
    std::uint32_t id = 0;
    BOUNDED_64 name;
    BOUNDED_128 description;
    std::uint32_t word = 0;
    IdText text;
    double real = 0.0;

    void fields(auto&& f) { f(code, numbers, id, name, description, word, text, real); }
    bool operator==(const TTOPOLNODE&) const = default;
};

struct TTOPOLLINK {
    std::uint32_t word_1 = 0;
    std::uint32_t id = 0;
    BOUNDED_64 name;
    BOUNDED_128 description;
    std::uint32_t word_5 = 0;
    IdText text;
    double real = 0.0;
    std::array<BOUNDED_64, 2> texts_8;

    void fields(auto&& f) { f(word_1, id, name, description, word_5, text, real, texts_8); }
    bool operator==(const TTOPOLLINK&) const = default;
};

} // namespace mess32

namespace sqlrec32 {

struct TOPIMENUITEM {
    BOUNDED_80 text;
    std::uint8_t code = 0;
    std::array<std::int32_t, 2> numbers_3{};
    std::uint32_t word = 0;
    std::int32_t number_6 = 0;

    void fields(auto&& f) { f(text, code, numbers_3, word, number_6); }
    bool operator==(const TOPIMENUITEM&) const = default;
};

struct TTCJOBITEM {
    std::array<std::int32_t, 2> numbers{};
    double real = 0.0;

    void fields(auto&& f) { f(numbers, real); }
    bool operator==(const TTCJOBITEM&) const = default;
};

} // namespace sqlrec32

namespace m::d {

using namespace krvu::sbutf8;
using messages::List;

struct CKALENDARMSG : COBJDESCRIPT {
    std::int32_t number = 0;
    std::array<std::array<std::uint8_t, 31>, 36> rows{};

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(number, rows);
    }
    bool operator==(const CKALENDARMSG&) const = default;
};

struct CDAYTYPEMSG : COBJDESCRIPT {
    std::int32_t number = 0;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(number);
    }
    bool operator==(const CDAYTYPEMSG&) const = default;
};

struct CTOPOLOGYMSG : COBJDESCRIPT {
    List<mess32::TTOPOLNODE> nodes;
    List<mess32::TTOPOLLINK> links;

    void leading(auto&& f) { f(nodes.natural_count(), links.natural_count()); }
    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(nodes, links);
    }
    bool operator==(const CTOPOLOGYMSG&) const = default;
};

struct COPIMENUMSG : COBJDESCRIPT {
    List<sqlrec32::TOPIMENUITEM> items;

    void leading(auto&& f) { f(items.natural_count()); }
    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(items);
    }
    bool operator==(const COPIMENUMSG&) const = default;
};

struct CSHOWMASKMSG : COBJDESCRIPT {
    BOUNDED_200 text;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(text);
    }
    bool operator==(const CSHOWMASKMSG&) const = default;
};

struct CTCJOBSMSG : COBJDESCRIPT {
    std::uint32_t word = 0;
    List<sqlrec32::TTCJOBITEM> jobs;

    void leading(auto&& f) { f(jobs.count()); }
    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(word, jobs);
    }
    bool operator==(const CTCJOBSMSG&) const = default;
};

struct TTPLERRITEM {
    std::uint32_t id = 0;
    BOUNDED_64 name;
    std::uint8_t code = 0;

    void fields(auto&& f) { f(id, name, code); }
    bool operator==(const TTPLERRITEM&) const = default;
};
struct CTPLERRLIST : CMESSAGE {
    std::uint32_t id = 0;
    BOUNDED_64 name;
    BOUNDED_128 description;
    List<TTPLERRITEM> errors;

    void leading(auto&& f) { f(errors.natural_count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(id, name, description, errors);
    }
    bool operator==(const CTPLERRLIST&) const = default;
};

void register_system();

} // namespace m::d
