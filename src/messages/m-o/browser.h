// The requests of a browser, which shows the rows of a table page by page and edits them.
//
// The answer to CGETDBP is COBJOPENRESP, followed by a page as DBNV. The answer to CDBPCTRL is also a page as DBNV. An edit is
// sent as DBSNV.
#pragma once

#include "messages/core/list.h"
#include "messages/m/roots.h"

namespace m::o {

using mess32::TLISTCOMMAND;
using messages::List;

struct CGETDBP : CMESSAGE {
    std::uint32_t User = 0; // gets the answers
    std::uint32_t TableId = 0;
    std::int32_t PageSize = 100; // rows
    std::string Condition;
    std::string OrderBy;
    std::uint8_t access_mode = 1; // above 1: the rows are to be edited
    bool browse_option = true;
    std::int32_t TransactId = 0;
    std::string Comment;
    List<global::TUNIVAL> values; // parameters of the condition

    void leading(auto&& f) { f(values.natural_count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(User, TableId, PageSize, Condition, OrderBy, access_mode, browse_option, TransactId, Comment, values);
    }
    bool operator==(const CGETDBP&) const = default;
};

struct CDBPCTRL : CMESSAGE {
    std::uint32_t User = 0;
    std::uint32_t TableId = 0;
    std::int32_t ConnectId = 0;
    TLISTCOMMAND Control = TLISTCOMMAND::PREVLST;
    std::int32_t PageNr = 1; // for PAGELST
    std::int32_t PageSize = 0;
    std::string Condition;
    std::string OrderBy;
    bool flag = false;
    List<global::TUNIVAL> values;

    void leading(auto&& f) { f(values.natural_count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(User, TableId, ConnectId, Control, PageNr, PageSize, Condition, OrderBy, flag, values);
    }
    bool operator==(const CDBPCTRL&) const = default;
};

struct CCHANGEBROWSERAUTOREFRESH : CMESSAGE {
    std::uint32_t word_1 = 0;
    std::uint32_t word_2 = 0;
    bool auto_refresh = true;
    std::int32_t ConnectId = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word_1, word_2, auto_refresh, ConnectId);
    }
    bool operator==(const CCHANGEBROWSERAUTOREFRESH&) const = default;
};

void register_browser();

} // namespace m::o
