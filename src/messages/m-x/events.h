// Events of operators' pictures and their scripts: definition, local variables, start, run-time errors.
//
// This program can read and write these messages, but does not act on them.
#pragma once

#include "messages/m-log/log.h"
#include "messages/m-o/notices.h"
#include "messages/m-o/objects.h"
#include "messages/m-o/values.h"
#include "messages/m-x/actions.h"

namespace m::x {

struct TEVENTDEF {
    std::uint32_t ObjID = 0;
    BOUNDED_64 name;
    std::string text1;
    std::string text2;

    void fields(auto&& f) { f(ObjID, name, text1, text2); }
    bool operator==(const TEVENTDEF&) const = default;
};

struct COPENEVENT : CMESSAGE {
    TEVENTDEF eventDef;
    bool flag = false;
    List<sqlrec32::TLOCVARDEF> locVars;
    List<mess32::TOBJBASEINFO> objects;

    void leading(auto&& f) { f(locVars.count(), objects.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(eventDef, flag, locVars, objects);
    }
    bool operator==(const COPENEVENT&) const = default;
};

struct TSTARTEVENTITEM {
    BOUNDED_64 name;
    std::uint32_t id = 0;
    bool flag = false;

    void fields(auto&& f) { f(name, id, flag); }
    bool operator==(const TSTARTEVENTITEM&) const = default;
};
struct TSTARTEVENTPARAM {
    std::uint32_t id = 0;
    std::int32_t number1 = 0;
    std::int32_t number2 = 0;
    std::string text;

    void fields(auto&& f) { f(id, number1, number2, text); }
    bool operator==(const TSTARTEVENTPARAM&) const = default;
};

// The counts have a different order than the lists.
struct CSTARTEVENT : CMESSAGE {
    std::int32_t extra = 0;
    BOUNDED_80 name;
    BOUNDED_80 name2;
    TEVENTDEF eventDef;
    double real1 = 0.0;
    List<TSTARTEVENTITEM> items;
    List<mess32::TOBJBASEINFO> objects;
    List<sqlrec32::TLOCVARDEF> locVars;
    List<TSTARTEVENTPARAM> params;
    std::uint32_t id1 = 0;
    std::int32_t number1 = 0;
    std::uint32_t id2 = 0;
    std::int32_t number2 = 0;
    std::uint32_t id3 = 0;
    std::int32_t number3 = 0;

    void leading(auto&& f) { f(objects.count(), locVars.count(), params.count(), items.count(), extra); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(name, name2, eventDef, real1, items, objects, locVars, params, id1, number1, id2, number2, id3, number3);
    }
    bool operator==(const CSTARTEVENT&) const = default;
};

struct CGETEVENTDEF : CMESSAGE {
    bool flag = false;
    TEVENTDEF eventDef;
    List<std::uint32_t> ids;

    void leading(auto&& f) { f(ids.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(flag, eventDef, ids);
    }
    bool operator==(const CGETEVENTDEF&) const = default;
};

struct CLOCVARNEWDEF : ObjectMessage {
    List<sqlrec32::TLOCVARDEF> locVars;

    void leading(auto&& f) { f(locVars.count()); }
    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(locVars);
    }
    bool operator==(const CLOCVARNEWDEF&) const = default;
};

struct CENTRYINFO : ObjectMessage {
    struct Entry {
        std::int32_t number = 0;
        std::uint16_t code = 0;

        void fields(auto&& f) { f(number, code); }
        bool operator==(const Entry&) const = default;
    };
    bool flag = false;
    List<Entry> entries;

    void leading(auto&& f) { f(entries.count(), flag); }
    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(entries);
    }
    bool operator==(const CENTRYINFO&) const = default;
};

// What a client does not support.
struct TUNSUPPORTEDITEM {
    std::int32_t number = 0;
    std::uint8_t code = 0;
    std::string text;

    void fields(auto&& f) { f(number, code, text); }
    bool operator==(const TUNSUPPORTEDITEM&) const = default;
};
struct CGETUNSUPPORTEDINTC : ObjectMessage {
    bool operator==(const CGETUNSUPPORTEDINTC&) const = default;
};
struct CUNSUPPORTEDINTC : ObjectMessage {
    List<TUNSUPPORTEDITEM> entries;

    void leading(auto&& f) { f(entries.count()); }
    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(entries);
    }
    bool operator==(const CUNSUPPORTEDINTC&) const = default;
};

struct CEDITEVENT : ObjectMessage {
    bool flag = false;

    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(flag);
    }
    bool operator==(const CEDITEVENT&) const = default;
};
struct CEDITACTION : ObjectMessage {
    std::uint16_t code = 0;
    std::int32_t number = 0;

    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(code, number);
    }
    bool operator==(const CEDITACTION&) const = default;
};
struct CRUNTIMEERROR : ObjectMessage {
    std::string text;

    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(text);
    }
    bool operator==(const CRUNTIMEERROR&) const = default;
};

struct COPENANDEDITEVENT : ObjectMessage {
    bool operator==(const COPENANDEDITEVENT&) const = default;
};
struct CEVENTWASCHANGED : ObjectMessage {
    bool operator==(const CEVENTWASCHANGED&) const = default;
};
struct CEVENTPARAMS : ObjectMessage {
    bool operator==(const CEVENTPARAMS&) const = default;
};
struct CEVENTOPENVAR : ObjectMessage {
    bool operator==(const CEVENTOPENVAR&) const = default;
};
struct CEVENTOPENPICT : ObjectMessage {
    bool operator==(const CEVENTOPENPICT&) const = default;
};
struct CEVENTOPENPICT_FORDEF : ObjectMessage {
    bool operator==(const CEVENTOPENPICT_FORDEF&) const = default;
};
struct CCLOSEEVENT : ObjectMessage {
    bool operator==(const CCLOSEEVENT&) const = default;
};

// The operations of a script on local variables and on objects of the system. They contain the messages of other packages, but
// have names of their own.
struct CLOCNV : o::RINV {
    std::int32_t extra = 0;
    bool local_flag = false;

    void leading(auto&& f) { f(extra); }
    void fields(auto&& f) {
        RINV::fields(f);
        f(local_flag);
    }
    bool operator==(const CLOCNV&) const = default;
};
struct CASSIGNLOCNRREC : o::CASSIGNNRREC {
    std::int32_t extra = 0;
    bool local_flag = false;

    void leading(auto&& f) { f(extra); }
    void fields(auto&& f) {
        CASSIGNNRREC::fields(f);
        f(local_flag);
    }
    bool operator==(const CASSIGNLOCNRREC&) const = default;
};
struct CEV_SNV : o::SNV {
    bool operator==(const CEV_SNV&) const = default;
};
struct CEV_RISNV : o::RISNV {
    bool operator==(const CEV_RISNV&) const = default;
};
struct CEV_CASSIGNNRREC : o::CASSIGNNRREC {
    bool operator==(const CEV_CASSIGNNRREC&) const = default;
};
struct CEV_REDIM : ObjectMessage {
    o::CREDIM redim; // with a header of its own

    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(redim);
    }
    bool operator==(const CEV_REDIM&) const = default;
};
struct CEV_CGETLOG : log::CGETLOG {
    std::int32_t number1 = 0;
    std::int32_t number2 = 0;
    bool flag = false;
    std::uint32_t id = 0;

    void fields(auto&& f) {
        CGETLOG::fields(f);
        f(number1, number2, flag, id);
    }
    bool operator==(const CEV_CGETLOG&) const = default;
};
struct COBJECTCLOSEFROMOPIS : o::COBJECTCLOSE {
    bool operator==(const COBJECTCLOSEFROMOPIS&) const = default;
};

} // namespace m::x
