// Requests to the system's archives, and their answers.
//
// This program can read and write these messages, but does not act on them. The number in a field's name is its position in the
// message.
#pragma once

#include "messages/core/list.h"
#include "messages/m/roots.h"
#include "messages/records/archive_value.h"

namespace m::ar {

using namespace krvu::sbutf8;
using namespace global::archivtyp;
using global::TVALUEID;
using messages::List;

struct CABORTTRANSACTION : CMESSAGE {
    std::uint32_t word_1 = 0;
    std::int32_t transID = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word_1, transID);
    }
    bool operator==(const CABORTTRANSACTION&) const = default;
};

// Asks for the samples of an interval. The answer is CBROWSEDATA.
struct CBROWSERQ : CMESSAGE {
    std::uint32_t word_1 = 0;
    std::uint32_t DiagramId = 0;
    std::int32_t number_3 = 0;
    bool flag_4 = false;
    TVALUEID rqDataId;
    BOUNDED_64 text_6;
    bool flag_7 = false;
    double begin = 0.0;
    double end = 0.0;
    std::int32_t number_10 = 0;
    std::int32_t transID = 0;
    TVALUEID id_12;
    bool flag_13 = false;
    std::int32_t number_14 = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word_1, DiagramId, number_3, flag_4, rqDataId, text_6, flag_7, begin, end, number_10, transID, id_12, flag_13,
          number_14);
    }
    bool operator==(const CBROWSERQ&) const = default;
};

struct CBROWSEDATA : CMESSAGE {
    TDATASTATE infoType = TDATASTATE::DATA;
    std::uint32_t word_2 = 0;
    TVALUEID id_3;
    BOUNDED_64 text_4;
    BOUNDED_128 text_5;
    BOUNDED_12 text_6;
    std::array<std::uint8_t, 2> codes_7{};
    bool flag_9 = false;
    std::uint8_t code_10 = 1;
    std::int32_t number_11 = 0;
    std::uint32_t DiagramId = 0;
    std::int32_t lineNr = 0;
    std::int32_t number_14 = 0;
    std::uint32_t word_15 = 0;
    std::int32_t transID = 0;
    TVALUEID rqDataId;
    TVALUEID id_18;
    std::int32_t number_19 = 0;
    bool flag_20 = false;
    std::int32_t counter = 0;
    List<TARCHVALUE> values;
    std::int32_t number_23 = 0;

    void leading(auto&& f) { f(values.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(infoType, word_2, id_3, text_4, text_5, text_6, codes_7, flag_9, code_10, number_11, DiagramId, lineNr, number_14,
          word_15, transID, rqDataId, id_18, number_19, flag_20, counter, Blocks{values}, number_23);
    }
    bool operator==(const CBROWSEDATA&) const = default;
};

struct CINSERTVALUES : CMESSAGE {
    TVALUEID id;
    BOUNDED_64 text_2;
    List<TARCHVALUE> values;
    std::int32_t number_4 = 0;
    bool flag_5 = false;
    std::int32_t number_6 = 0;

    void leading(auto&& f) { f(values.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(id, text_2, Blocks{values}, number_4, flag_5, number_6);
    }
    bool operator==(const CINSERTVALUES&) const = default;
};

struct CDELETEDATA : CMESSAGE {
    TVALUEID id;
    BOUNDED_64 text_2;
    std::array<double, 2> reals_3{};
    std::int32_t number_5 = 0;
    bool flag_6 = false;
    std::int32_t number_7 = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(id, text_2, reals_3, number_5, flag_6, number_7);
    }
    bool operator==(const CDELETEDATA&) const = default;
};

// A manual change of an archived value.
struct CHANDMADEVALUE : CMESSAGE {
    TVALUEID id;
    TMANARCHOP operation = TMANARCHOP::MANARCHCHANGE;
    std::array<TARCHVALUE, 2> values;
    std::array<bool, 2> flags_5{true, true};
    std::array<std::int32_t, 2> numbers_7{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(id, operation, values, flags_5, numbers_7);
    }
    bool operator==(const CHANDMADEVALUE&) const = default;
};

struct CGETARCHOBJID : CMESSAGE {
    std::uint32_t word_1 = 0;
    List<TVALUEID> ids;

    void leading(auto&& f) { f(ids.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word_1, ids);
    }
    bool operator==(const CGETARCHOBJID&) const = default;
};

// These two messages ask to calculate an expression or a statistic of archived values.
struct CCALCARCHEXPRRQ : CMESSAGE {
    std::array<double, 2> reals_1{};
    std::int32_t number_3 = 0;
    std::string expression;
    List<mess32::TOBJBASEINFO> objects;
    std::array<bool, 2> flags_6{};
    std::array<std::int32_t, 2> numbers_8{};

    void leading(auto&& f) { f(objects.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(reals_1, number_3, expression, objects, flags_6, numbers_8);
    }
    bool operator==(const CCALCARCHEXPRRQ&) const = default;
};

struct CCALCSTATFUNCTIONRQ : CMESSAGE {
    TVALUEID id;
    std::array<double, 2> reals_2{};
    bool flag_4 = false;
    std::array<std::int32_t, 2> numbers_5{};
    std::uint8_t code_7 = 0;
    std::int32_t number_8 = 0;
    std::uint8_t code_9 = 0;
    double real_10 = 0.0;
    std::array<std::int32_t, 2> numbers_11{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(id, reals_2, flag_4, numbers_5, code_7, number_8, code_9, real_10, numbers_11);
    }
    bool operator==(const CCALCSTATFUNCTIONRQ&) const = default;
};

struct CCALCSTATONDEMANDRQ : CMESSAGE {
    TVALUEID id;
    std::array<double, 2> reals_2{};
    bool flag_4 = false;
    std::array<std::int32_t, 2> numbers_5{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(id, reals_2, flag_4, numbers_5);
    }
    bool operator==(const CCALCSTATONDEMANDRQ&) const = default;
};

} // namespace m::ar
