// The actions on pictures and their objects that operator clients request.
//
// This program can read and write these messages, but does not act on them.
#pragma once

#include "messages/core/list.h"
#include "messages/m-x/action_codes.h"
#include "messages/m/roots.h"

namespace m::x {

using namespace krvu::sbutf8;
using messages::List;

// Sets something without waiting; reads something; sets something and waits.
ENUMERATION(TACTIONKIND, std::uint8_t, ACTION_SET_ASYNC, ACTION_GET, ACTION_SET_SYNC)

struct TVALUEINFO {
    std::uint8_t infoCode = 0;
    std::int32_t infoNumber = 0;

    void fields(auto&& f) { f(infoCode, infoNumber); }
    bool operator==(const TVALUEINFO&) const = default;
};

struct CDOACTION : ObjectMessage {
    struct Value {
        global::TUNIVAL value;
        TVALUEINFO info;
        bool operator==(const Value&) const = default;
    };

    std::int32_t extra = 0;
    std::uint32_t param = 0;
    TACTIONCODE action = TACTIONCODE::A_ONINIT;
    TACTIONKIND kind = TACTIONKIND::ACTION_SET_ASYNC;
    List<Value> values;
    bool flag = false;

    // Returns the header's text, followed by all fields up to the first value, `kind` and `flag`, each after a ";".
    std::string Image() const override;
    void leading(auto&& f) { f(values.count(), extra); }
    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(param, action, kind, values.member(&Value::value), values.member(&Value::info), flag);
    }
    bool operator==(const CDOACTION&) const = default;
};

} // namespace m::x
