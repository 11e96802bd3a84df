// Operator clients: their pictures and graphs, drag and drop, users, and the editors that they open.
//
// This program can read and write these messages, but does not act on them.
#pragma once

#include "messages/m-x/actions.h"
#include "messages/records/dragged_data.h"

namespace m::x {

struct CSAVEPICTURE : ObjectMessage {
    bool operator==(const CSAVEPICTURE&) const = default;
};
struct CPICTURESAVEAS : ObjectMessage {
    std::uint32_t param = 0;
    BOUNDED_64 name;

    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(param, name);
    }
    bool operator==(const CPICTURESAVEAS&) const = default;
};
struct CPICTUREOPENED : ObjectMessage {
    std::int32_t number = 0;

    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(number);
    }
    bool operator==(const CPICTUREOPENED&) const = default;
};
struct CPICTURECLOSED : ObjectMessage {
    std::int32_t number = 0;

    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(number);
    }
    bool operator==(const CPICTURECLOSED&) const = default;
};

// The tree of a picture's parts.
struct CGETPICTTREEINFO : ObjectMessage {
    std::uint32_t param = 0;

    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(param);
    }
    bool operator==(const CGETPICTTREEINFO&) const = default;
};
struct TPICTTREEITEM {
    std::uint32_t id1 = 0;
    std::uint32_t id2 = 0;
    std::string text1;
    std::array<bool, 3> flags{};
    std::string text2;

    void fields(auto&& f) { f(id1, id2, text1, flags, text2); }
    bool operator==(const TPICTTREEITEM&) const = default;
};
struct CPICTTREEINFO : CMESSAGE {
    List<TPICTTREEITEM> entries;

    void leading(auto&& f) { f(entries.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(entries);
    }
    bool operator==(const CPICTTREEINFO&) const = default;
};

// Shows another object on a graph's line.
struct COPI_SETNEWOBJTOLINE : CMESSAGE {
    std::uint32_t id = 0;
    std::int32_t graphRefId = 0;
    std::int32_t lineNr = 0;
    std::int32_t number = -1;
    global::TVALUEID objId;
    bool bSilent = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(id, graphRefId, lineNr, number, objId, bSilent);
    }
    bool operator==(const COPI_SETNEWOBJTOLINE&) const = default;
};
struct COPI_GETGRAPHLINEDATA : CMESSAGE {
    std::uint32_t id = 0;
    std::array<std::int32_t, 3> numbers{};
    double real1 = 0.0;
    double real2 = 0.0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(id, numbers, real1, real2);
    }
    bool operator==(const COPI_GETGRAPHLINEDATA&) const = default;
};

struct CQUERYINDIRECT : ObjectMessage {
    std::int32_t number = 0;
    global::TVALUEID valueId;

    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(number, valueId);
    }
    bool operator==(const CQUERYINDIRECT&) const = default;
};
struct TQUERYINDIRECTITEM {
    global::TVALUEID id1;
    global::TVALUEID id2;

    void fields(auto&& f) { f(id1, id2); }
    bool operator==(const TQUERYINDIRECTITEM&) const = default;
};
struct CQUERYINDIRECTS : ObjectMessage {
    List<TQUERYINDIRECTITEM> entries;

    void leading(auto&& f) { f(entries.count()); }
    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(entries);
    }
    bool operator==(const CQUERYINDIRECTS&) const = default;
};

struct CDND_DATA : CMESSAGE {
    dnd_tdata::TDND_DATA dndData;

    void leading(auto&& f) { f(dndData.Texts.count(), dndData.Pairs.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(dndData);
    }
    bool operator==(const CDND_DATA&) const = default;
};
struct CDND_WINCTRL_KIND : CMESSAGE {
    std::uint8_t kind = 0;
    std::array<global::TUNIVAL, 4> values;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(kind, values);
    }
    bool operator==(const CDND_WINCTRL_KIND&) const = default;
};

struct CLOGONUSER : CMESSAGE {
    BOUNDED_64 userName;
    BOUNDED_20 userText;
    std::uint8_t kind = 0;
    std::array<std::uint8_t, 12> rawData{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(userName, userText, kind, rawData);
    }
    bool operator==(const CLOGONUSER&) const = default;
};
struct CLOGOFFUSER : CMESSAGE {
    bool operator==(const CLOGOFFUSER&) const = default;
};
struct CCHANGEDEFAULTLNG : CMESSAGE {
    std::uint8_t kind = 0;
    std::int32_t lngIdx = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(kind, lngIdx);
    }
    bool operator==(const CCHANGEDEFAULTLNG&) const = default;
};

// The connection to the kernel is lost.
struct CKNLDISCONNECTNOTIFICATION : CMESSAGE {
    bool operator==(const CKNLDISCONNECTNOTIFICATION&) const = default;
};
struct CNRINPROCINITMSG : ObjectMessage {
    bool operator==(const CNRINPROCINITMSG&) const = default;
};

// Mail that a client is to send.
struct CMAPISENDMEIL : ObjectMessage {
    std::array<std::string, 6> texts;
    char ch = '\0';

    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(texts, ch);
    }
    bool operator==(const CMAPISENDMEIL&) const = default;
};
struct CMAPISENDMEIL_RES : ObjectMessage {
    std::int32_t result = 0;

    void fields(auto&& f) {
        ObjectMessage::fields(f);
        f(result);
    }
    bool operator==(const CMAPISENDMEIL_RES&) const = default;
};

// Opens or closes an editor or a palette.
struct CEDITOBJECT_CMD : ObjectMessage {
    bool operator==(const CEDITOBJECT_CMD&) const = default;
};
struct COPENTRANSPALLETE_CMD : ObjectMessage {
    bool operator==(const COPENTRANSPALLETE_CMD&) const = default;
};
struct COPENLOGDEF_CMD : ObjectMessage {
    bool operator==(const COPENLOGDEF_CMD&) const = default;
};
struct CSYSTEMTXT_CMD : ObjectMessage {
    bool operator==(const CSYSTEMTXT_CMD&) const = default;
};
struct CCLOSEOBJECT_CMD : ObjectMessage {
    bool operator==(const CCLOSEOBJECT_CMD&) const = default;
};
struct CCREATEOBJECT_CMD : CMESSAGE {
    std::uint8_t kind = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(kind);
    }
    bool operator==(const CCREATEOBJECT_CMD&) const = default;
};

} // namespace m::x
