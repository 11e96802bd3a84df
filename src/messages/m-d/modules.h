// Application modules, external functions and the interfaces of scripts.
//
// This program can read and write these definitions, but does not use their fields.
#pragma once

#include <limits>

#include "messages/core/list.h"
#include "messages/m/roots.h"

namespace sqlrec32 {

struct TAPPMODULE {
    BOUNDED_32 name;
    BOUNDED_200 text_2;
    bool flag = false;
    BOUNDED_200 text_4;
    std::int32_t number = 0;
    std::uint8_t code = 5;
    std::int32_t lowest_number = std::numeric_limits<std::int32_t>::min();
    std::int32_t highest_number = std::numeric_limits<std::int32_t>::max();
    double lowest_real = -1.0e38;
    double highest_real = 1.0e38;
    std::array<double, 2> reals_11{};
    std::array<bool, 59> options{};

    void fields(auto&& f) {
        f(name, text_2, flag, text_4, number, code, lowest_number, highest_number, lowest_real, highest_real, reals_11,
          options);
    }
    bool operator==(const TAPPMODULE&) const = default;
};

struct TAPPENTRY {
    IdText id;
    std::int32_t number = 0;
    BOUNDED_128 description;

    void fields(auto&& f) { f(id, number, description); }
    bool operator==(const TAPPENTRY&) const = default;
};

} // namespace sqlrec32

namespace m::d {

using namespace krvu::sbutf8;

struct CAPPMODULEDATAMSG : COBJDESCRIPT {
    std::array<std::int32_t, 3> numbers_1{};
    double real = 0.0;
    std::int32_t number_5 = 0;
    std::string text;
    std::int32_t number_7 = 0;
    messages::List<sqlrec32::TAPPMODULE> modules;
    messages::List<sqlrec32::TAPPENTRY> entries;

    void leading(auto&& f) { f(modules.natural_count(), entries.natural_count()); }
    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(numbers_1, real, number_5, text, number_7, modules, entries);
    }
    bool operator==(const CAPPMODULEDATAMSG&) const = default;
};
struct CGETALLAPPMODULESDATA : CMESSAGE {
    bool operator==(const CGETALLAPPMODULESDATA&) const = default;
};

struct CQRLINTERFACEDATAMSG : COBJDESCRIPT {
    std::uint8_t code = 0;
    std::string text;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(code, text);
    }
    bool operator==(const CQRLINTERFACEDATAMSG&) const = default;
};

struct CEXTFNCTMSG : COBJDESCRIPT {
    BOUNDED_80 name;
    std::array<BOUNDED_32, 2> texts_2;
    bool flag_4 = false;
    std::array<BOUNDED_80, 2> texts_5;
    bool flag_7 = false;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(name, texts_2, flag_4, texts_5, flag_7);
    }
    bool operator==(const CEXTFNCTMSG&) const = default;
};
struct CGETEXTFNCTDATA : CMESSAGE {
    bool operator==(const CGETEXTFNCTDATA&) const = default;
};
struct CDISABLEEXTFNCT : CMESSAGE {
    std::uint32_t id = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(id);
    }
    bool operator==(const CDISABLEEXTFNCT&) const = default;
};

void register_modules();

} // namespace m::d
