// Control of events, alarms and states, old values, transactions of the server, and the rights of users.
//
// This program can read and write these messages, but does not act on them. The number in a field's name is its position in the
// message.
#pragma once

#include "messages/core/list.h"
#include "messages/m/roots.h"

namespace m::o {

using namespace krvu::sbutf8;

// Asks to open an event, which is a script that belongs to an object.
struct COPENEVENTRQ : CMESSAGE {
    bool bLocal = false;
    std::uint32_t onProcess = 0;
    std::uint32_t objToOpen = 0;
    std::int32_t instanceToOpen = 0;
    std::int32_t TID = 0;
    bool bIsUnit = false;

    std::string Image() const override;
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(bLocal, onProcess, objToOpen, instanceToOpen, TID, bIsUnit);
    }
    bool operator==(const COPENEVENTRQ&) const = default;
};

struct COPENEVENT : CMESSAGE {
    std::uint32_t event_id = 0;
    std::int32_t instance = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(event_id, instance);
    }
    bool operator==(const COPENEVENT&) const = default;
};

struct COPENEVENTERR : CMESSAGE {
    std::uint8_t error = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(error);
    }
    bool operator==(const COPENEVENTERR&) const = default;
};

struct CSTARTEVENTMSG : CMESSAGE {
    std::uint32_t event_id = 0;
    std::uint32_t word_2 = 0;
    BOUNDED_20 short_name;
    BOUNDED_128 text;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(event_id, word_2, short_name, text);
    }
    bool operator==(const CSTARTEVENTMSG&) const = default;
};

struct CALARMCTRLMSG : CMESSAGE {
    std::uint32_t object_id = 0;
    std::uint8_t command = 0;
    std::int32_t number_3 = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, command, number_3);
    }
    bool operator==(const CALARMCTRLMSG&) const = default;
};

struct CCHANGEACK : ObjectMessage {
    bool operator==(const CCHANGEACK&) const = default;
};

struct CSTCTRLMSG : CMESSAGE {
    std::uint32_t object_id = 0;
    std::uint8_t command = 0;
    BOUNDED_64 text_3;
    std::array<double, 2> reals_4{};
    std::int32_t number_6 = 0;
    std::uint32_t word_7 = 0;
    bool flag_8 = true;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, command, text_3, reals_4, number_6, word_7, flag_8);
    }
    bool operator==(const CSTCTRLMSG&) const = default;
};

struct CSWITCHINPROGRESS : ObjectMessage {
    bool operator==(const CSWITCHINPROGRESS&) const = default;
};

struct CCREATETRANSRQ : CMESSAGE {
    std::int32_t number = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(number);
    }
    bool operator==(const CCREATETRANSRQ&) const = default;
};

struct CCREATETRANSANS : CMESSAGE {
    std::array<std::int32_t, 2> numbers{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(numbers);
    }
    bool operator==(const CCREATETRANSANS&) const = default;
};

struct COLDVALCOMMIT : CMESSAGE {
    std::uint32_t object_id = 0;
    std::int32_t number_2 = 0;
    std::array<double, 2> times{};
    bool flag_5 = true;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, number_2, times, flag_5);
    }
    bool operator==(const COLDVALCOMMIT&) const = default;
};

struct COLDVALCOMMITTRANS : CTRANSSTATUS {
    std::array<double, 2> times{};
    bool flag_3 = true;

    void fields(auto&& f) {
        CTRANSSTATUS::fields(f);
        f(times, flag_3);
    }
    bool operator==(const COLDVALCOMMITTRANS&) const = default;
};

struct CREMOBJ_GETOLDVAL : CMESSAGE {
    std::uint32_t object_id = 0;
    BOUNDED_64 object_name;
    std::array<double, 2> times{};
    std::int32_t number_5 = 0;
    std::uint32_t word_6 = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, object_name, times, number_5, word_6);
    }
    bool operator==(const CREMOBJ_GETOLDVAL&) const = default;
};

struct CGETACCESSLEVEL : CMESSAGE {
    std::uint32_t user_id = 0;
    std::uint32_t object_id = 0;
    std::uint8_t access_level = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(user_id, object_id, access_level);
    }
    bool operator==(const CGETACCESSLEVEL&) const = default;
};

struct CISGUARDEDBYUSER : CMESSAGE {
    std::array<std::uint32_t, 2> ids{};
    BOUNDED_64 text_3;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(ids, text_3);
    }
    bool operator==(const CISGUARDEDBYUSER&) const = default;
};

struct CGETGROUPSMEMEBERSHIP : CMESSAGE {
    messages::List<std::uint32_t> groups;

    void leading(auto&& f) { f(groups.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(groups);
    }
    bool operator==(const CGETGROUPSMEMEBERSHIP&) const = default;
};

struct CANONYMIZEUSER : CMESSAGE {
    std::uint32_t user_id = 0;
    BOUNDED_64 user_name;
    double time = 0.0;
    std::string text_4;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(user_id, user_name, time, text_4);
    }
    bool operator==(const CANONYMIZEUSER&) const = default;
};

struct CANONYMIZEUSER_INFO : CMESSAGE {
    std::uint8_t code_1 = 0;
    std::array<std::string, 2> texts;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(code_1, texts);
    }
    bool operator==(const CANONYMIZEUSER_INFO&) const = default;
};

void register_control();

} // namespace m::o
