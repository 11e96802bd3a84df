// The data that is dragged from one window of an operator client to another.
#pragma once

#include <string>

#include "foundation/text/unbounded_text.h"
#include "messages/core/list.h"
#include "values/global/value.h"

namespace dnd_tdata {

struct TDND_PAIR {
    global::TUNIVAL Value_1;
    global::TUNIVAL Value_2;

    void fields(auto&& f) { f(Value_1, Value_2); }
    bool operator==(const TDND_PAIR&) const = default;
};

// The message that contains this record writes the numbers of texts and pairs before its header.
struct TDND_DATA {
    bool Flag = false;
    std::string Text;
    messages::List<std::string> Texts;
    messages::List<TDND_PAIR> Pairs;

    void fields(auto&& f) { f(Flag, Text, Texts, Pairs); }
    bool operator==(const TDND_DATA&) const = default;
};

} // namespace dnd_tdata
