// The dictionary, which contains the system's texts in several languages.
//
// This program can read and write these messages, but does not act on them. The number in a field's name is its position in the
// message.
#pragma once

#include "messages/core/list.h"
#include "messages/m/roots.h"

namespace mess32 {

ENUMERATION(TDICTCOMMAND, std::uint8_t, DICTINSERT, DICTUPDATE, DICTDELETE)
ENUMERATION(TLANGUAGECOMMAND, std::uint8_t, NEWLNG, DELETELNG, RENAMELNG, CHANGEICOLNG)

struct TDICTENTRY {
    BOUNDED_32 key;
    std::int32_t lngIdx = 0; // the language
    std::array<double, 2> reals_3{};
    BOUNDED_64 text_5;

    void fields(auto&& f) { f(key, lngIdx, reals_3, text_5); }
    bool operator==(const TDICTENTRY&) const = default;
};

} // namespace mess32

namespace m::o {

using namespace krvu::sbutf8;

struct CSINGLEDICTCOMMAND : CMESSAGE {
    mess32::TDICTCOMMAND cmd = mess32::TDICTCOMMAND::DICTINSERT;
    mess32::TDICTENTRY entry;
    std::string text;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(cmd, entry, text);
    }
    bool operator==(const CSINGLEDICTCOMMAND&) const = default;
};

// A block of entries to insert or update. The message contains first all entries, and then the text of each entry.
struct CINSERTUPDATEDICT : CMESSAGE {
    struct Row {
        mess32::TDICTENTRY entry;
        std::string text;
        bool operator==(const Row&) const = default;
    };

    messages::List<Row> rows;

    void leading(auto&& f) { f(rows.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(rows.member(&Row::entry), rows.member(&Row::text));
    }
    bool operator==(const CINSERTUPDATEDICT&) const = default;
};

struct CGETDICTUSEDKEYS : CMESSAGE {
    double real = 0.0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(real);
    }
    bool operator==(const CGETDICTUSEDKEYS&) const = default;
};

struct CDICTUSEDKEYS : CMESSAGE {
    struct Key {
        BOUNDED_32 key;
        std::int32_t number = 0;

        void fields(auto&& f) { f(key, number); }
        bool operator==(const Key&) const = default;
    };

    bool flag_1 = false;
    messages::List<Key> keys;

    void leading(auto&& f) { f(keys.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(flag_1, keys);
    }
    bool operator==(const CDICTUSEDKEYS&) const = default;
};

struct CRENAMEDICTKEY : CMESSAGE {
    BOUNDED_32 key;
    BOUNDED_32 new_key;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(key, new_key);
    }
    bool operator==(const CRENAMEDICTKEY&) const = default;
};

struct CDELETEALLDICTKEY : CMESSAGE {
    bool operator==(const CDELETEALLDICTKEY&) const = default;
};

struct CLANGUAGEDEFCOMMAND : CMESSAGE {
    mess32::TLANGUAGECOMMAND cmd = mess32::TLANGUAGECOMMAND::NEWLNG;
    std::int32_t lng = 0;
    BOUNDED_32 name;
    BOUNDED_64 ico;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(cmd, lng, name, ico);
    }
    bool operator==(const CLANGUAGEDEFCOMMAND&) const = default;
};

void register_dictionary();

} // namespace m::o
