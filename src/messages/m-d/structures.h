// Structure types, which define the columns of tables and records, and the objects that have these types.
#pragma once

#include "messages/core/list.h"
#include "messages/m/roots.h"

namespace sqlrec32 {

struct TRECORDITEMDATA {
    std::array<std::uint32_t, 2> words_1{};
    std::array<std::uint8_t, 6> codes_3{0, 0, 0, 1, 1, 1};

    void fields(auto&& f) { f(words_1, codes_3); }
    bool operator==(const TRECORDITEMDATA&) const = default;
};

struct TRECORDTEXTDATA {
    std::int32_t number = 0;
    BOUNDED_50 text;

    void fields(auto&& f) { f(number, text); }
    bool operator==(const TRECORDTEXTDATA&) const = default;
};

} // namespace sqlrec32

namespace m::d {

using messages::List;

struct CSTRUCTMSG : COBJDESCRIPT {
    List<sqlrec32::TSTRUCTITEMDATA> columns; // in their order
    List<sqlrec32::TSTRUCTTEXTDATA> texts;
    List<sqlrec32::TFLAGSDATA> flag_blocks;
    List<sqlrec32::TSTRUCTVALUEDATA> value_blocks;
    std::array<std::uint8_t, 16> trailing{};

    void leading(auto&& f) {
        f(columns.natural_count(), texts.natural_count(), flag_blocks.natural_count(), value_blocks.natural_count());
    }
    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(columns, texts, flag_blocks, value_blocks, trailing);
    }
    bool operator==(const CSTRUCTMSG&) const = default;
};

// Asks the kernel for all structure types.
struct CGETSTRUCTSDEFDATA : CMESSAGE {
    bool operator==(const CGETSTRUCTSDEFDATA&) const = default;
};
// Ends the kernel's answer.
struct CSTRUCTSDEFDATAEND : CMESSAGE {
    bool operator==(const CSTRUCTSDEFDATAEND&) const = default;
};

struct CGETSTRUCTSDEFJAVADATA : CMESSAGE {
    List<std::uint32_t> structure_ids;

    void leading(auto&& f) { f(structure_ids.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(structure_ids);
    }
    bool operator==(const CGETSTRUCTSDEFJAVADATA&) const = default;
};

struct CRECORDMSG : COBJDESCRIPT {
    std::uint32_t word_1 = 0;
    std::array<bool, 3> flags_2{};
    std::int32_t number_5 = 0;
    List<sqlrec32::TRECORDITEMDATA> entries;
    List<sqlrec32::TSTRUCTTEXTDATA> texts;
    List<sqlrec32::TFLAGSDATA> flag_blocks;
    List<sqlrec32::TSTRUCTVALUEDATA> value_blocks;
    List<sqlrec32::TRECORDTEXTDATA> named_entries;

    void leading(auto&& f) {
        f(entries.natural_count(), texts.natural_count(), flag_blocks.natural_count(), value_blocks.natural_count(),
          named_entries.natural_count());
    }
    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(word_1, flags_2, number_5, entries, texts, flag_blocks, value_blocks, named_entries);
    }
    bool operator==(const CRECORDMSG&) const = default;
};

struct CARRAYMSG : COBJDESCRIPT {
    global::TVALUEID id_1;
    std::int32_t number_2 = 0;
    std::uint32_t word_3 = 0;
    bool flag_4 = true;
    std::int32_t number_5 = 0;
    std::uint32_t word_6 = 0;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(id_1, number_2, word_3, flag_4, number_5, word_6);
    }
    bool operator==(const CARRAYMSG&) const = default;
};

void register_structures();

} // namespace m::d
