// Lists of objects, which the kernel sends in blocks.
//
// This program can read and write these messages, but does not act on them. The number in a field's name is its position in the
// message.
#pragma once

#include "messages/core/list.h"
#include "messages/m/roots.h"

namespace mess32 {

ENUMERATION(TLISTTYPE, std::uint8_t, SELECTLIST, FULLLIST, ALARMLIST, SELECTLISTWITHGROUPS, ICQ_LIST, ALLALARMLIST,
            SELECTLISTPLUS, DICTIONARYLIST)

struct TLISTDATAITEM {
    TOBJBASEINFO object;
    std::uint32_t word_2 = 0;
    std::array<bool, 3> flags_3{};
    std::uint8_t code_6 = 0;
    double real_7 = 0.0;

    void fields(auto&& f) { f(object, word_2, flags_3, code_6, real_7); }
    bool operator==(const TLISTDATAITEM&) const = default;
};

struct TLISTITEMPLUS {
    std::array<bool, 2> flags_1{};
    std::array<std::uint8_t, 2> codes_3{2, 0};
    std::array<bool, 11> flags_5{false, false, false, false, false, true, true};
    double real_16 = 0.0;
    std::uint32_t word_17 = 0;
    bool flag_18 = false;

    void fields(auto&& f) { f(flags_1, codes_3, flags_5, real_16, word_17, flag_18); }
    bool operator==(const TLISTITEMPLUS&) const = default;
};

struct TICQITEM {
    std::uint32_t word_1 = 0;
    BOUNDED_128 text_2;
    BOUNDED_64 text_3;
    BOUNDED_80 text_4;
    BOUNDED_64 text_5;

    void fields(auto&& f) { f(word_1, text_2, text_3, text_4, text_5); }
    bool operator==(const TICQITEM&) const = default;
};

} // namespace mess32

namespace m::l {

using namespace krvu::sbutf8;
using messages::List;

// Asks for a list.
struct CGETLISTMSG : CMESSAGE {
    std::int32_t number_1 = 0;
    std::int32_t number_2 = 20;
    std::uint32_t word_3 = 0;
    BOUNDED_64 text_4;
    std::uint8_t code_5 = 0;
    global::TOBJECTTYPE ObjType = global::TOBJECTTYPE::ALL_TYPES;
    bool flag_7 = false;
    BOUNDED_80 mask = "*";
    global::TACCESS AccessType = global::TACCESS::READ;
    mess32::TLISTTYPE ListType = mess32::TLISTTYPE::SELECTLIST;
    std::uint32_t word_11 = 0;
    std::uint8_t code_12 = 0;
    std::string text_13;
    bool flag_14 = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(number_1, number_2, word_3, text_4, code_5, ObjType, flag_7, mask, AccessType, ListType, word_11, code_12, text_13,
          flag_14);
    }
    bool operator==(const CGETLISTMSG&) const = default;
};

struct CLISTHEADER : CMESSAGE {
    std::int32_t numItems = 0;
    std::array<std::int32_t, 2> numbers_2{};
    std::uint32_t ListId = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(numItems, numbers_2, ListId);
    }
    bool operator==(const CLISTHEADER&) const = default;
};

// A block of rows.
struct CLISTDATA : CMESSAGE {
    std::array<std::int32_t, 4> numbers_1{};
    std::uint32_t ListId = 0;
    List<mess32::TLISTDATAITEM> rows;

    void leading(auto&& f) { f(rows.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(numbers_1, ListId, rows);
    }
    bool operator==(const CLISTDATA&) const = default;
};

// Like CLISTDATA, but with an addition to each row. Writing throws a range error unless there are as many additions as rows.
struct CLISTDATAPLUS : CLISTDATA {
    List<mess32::TLISTITEMPLUS> additions;

    void leading(auto&& f) {
        if (!f.reading && additions.size() != rows.size()) throw errors::RANGE_ERROR("additions to the rows of a list");
        CLISTDATA::leading(f);
    }
    void fields(auto&& f) {
        CLISTDATA::fields(f);
        if (f.reading) additions.announce(rows.wire_count());
        f(additions);
    }
    bool operator==(const CLISTDATAPLUS&) const = default;
};

// A command on an open list.
struct CLISTCONTROLMSG : CMESSAGE {
    std::int32_t number_1 = 0;
    std::uint32_t ListId = 0;
    mess32::TLISTCOMMAND ListCommand = mess32::TLISTCOMMAND::PREVLST;
    std::int32_t number_4 = 0;
    BOUNDED_80 text_5;
    std::uint32_t word_6 = 0;
    std::uint8_t code_7 = 0;
    std::array<std::string, 2> texts_8;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(number_1, ListId, ListCommand, number_4, text_5, word_6, code_7, texts_8);
    }
    bool operator==(const CLISTCONTROLMSG&) const = default;
};

struct CALARMLIST : CMESSAGE {
    std::uint32_t word_1 = 0;
    mess32::TOBJBASEINFO object;
    BOUNDED_200 text_3;
    bool flag_4 = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word_1, object, text_3, flag_4);
    }
    bool operator==(const CALARMLIST&) const = default;
};

struct CICQ_LIST : CMESSAGE {
    std::array<std::int32_t, 4> numbers_1{};
    std::uint32_t word_5 = 0;
    List<mess32::TICQITEM> items;

    void leading(auto&& f) { f(items.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(numbers_1, word_5, items);
    }
    bool operator==(const CICQ_LIST&) const = default;
};

} // namespace m::l
