// The pings of other processes. The answer returns the data of the ping.
#pragma once

#include <cstdint>

#include "foundation/text/bounded_text.h"
#include "messages/core/list.h"
#include "messages/core/message.h"
#include "values/global/value.h"

namespace m::ping {

struct TPINGDATA {
    krvu::sbutf8::BOUNDED_64 text;
    std::uint32_t replyTo = 0;
    std::int32_t value32 = 0;
    std::int64_t value64 = 0;

    void fields(auto&& f) { f(text, replyTo, value32, value64); }
    bool operator==(const TPINGDATA&) const = default;
};

struct CPING : CMESSAGE {
    TPINGDATA ping;
    messages::SizedBytes data;

    void leading(auto&& f) { f(data.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(ping, data);
    }
    bool operator==(const CPING&) const = default;
};

struct CPINGUNI : CMESSAGE {
    TPINGDATA ping;
    messages::List<global::TUNIVAL> values;

    void leading(auto&& f) { f(values.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(ping, values);
    }
    bool operator==(const CPINGUNI&) const = default;
};

} // namespace m::ping
