// The messages between operator clients and the kernel: passwords, questions, focus, dialogs, reports, settings.
//
// This program can read and write these messages, but does not act on them. Never print a password.
#pragma once

#include "base/enumeration.h"
#include "messages/core/list.h"
#include "messages/m/roots.h"

namespace m::opi {

using namespace krvu::sbutf8;

ENUMERATION(TCHANGEKIND, std::uint8_t, CHPASSWORD, CHRFID)

// A new password, or, for any other kind, a new RFID identifier. The unused fields are zero.
struct CCHANGEPASSWORD : CMESSAGE {
    TCHANGEKIND changeKind = TCHANGEKIND::CHPASSWORD;
    double real1 = 0.0;
    std::array<std::uint8_t, 21> password{}; // characters
    std::array<std::uint8_t, 12> rfid{};

    void leading(auto&& f) { f(changeKind); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(real1);
        if (changeKind == TCHANGEKIND::CHPASSWORD)
            f(password);
        else
            f(rfid);
    }
    bool operator==(const CCHANGEPASSWORD&) const = default;
};
struct CCHANGEPASSWORDONSBS : CCHANGEPASSWORD {
    std::uint32_t word1 = 0;
    std::uint32_t word2 = 0;

    void fields(auto&& f) {
        CCHANGEPASSWORD::fields(f);
        f(word1, word2);
    }
    bool operator==(const CCHANGEPASSWORDONSBS&) const = default;
};

// The result of a password change. After CP_OK come the reasons for a refusal: too short, too few digits, too little changed,
// the object is being edited, another error, too few characters that are not digits, too many consecutive characters, too few
// special characters, too few lower-case letters, too few upper-case letters.
ENUMERATION(TCHANGEPASSWORDSTATUS, std::uint8_t, CP_OK, CP_KRATKEHESLO, CP_MALOCISLIC, CP_MALOZMENENE, CP_OBJEKTJEEDITOVANY,
            CP_INACHYBA, CP_MALONECISLIC, CP_VELACONSECUTIVECHAR, CP_MALOSPECIALS, CP_MINLOWERCASELETTERS_ERR,
            CP_MINUPPERCASELETTERS_ERR)

struct CCHANGEPASSWORDSTATUS : CMESSAGE {
    TCHANGEPASSWORDSTATUS status = TCHANGEPASSWORDSTATUS::CP_OK;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(status);
    }
    bool operator==(const CCHANGEPASSWORDSTATUS&) const = default;
};

ENUMERATION(TQUERYKIND, std::uint8_t, Q_QUERY, Q_MESSAGE)
ENUMERATION(TQUERYANSWER, std::uint8_t, AQ_YES, AQ_NO, AQ_TIMEOUT, AQ_NEVIEM) // the last: the operator does not know

// A question to the operator, and the answer.
struct CQUERYMSG : CMESSAGE {
    std::uint32_t word1 = 0;
    std::uint32_t word2 = 0;
    BOUNDED_200 text;
    std::int32_t number1 = 0;
    TQUERYKIND queryKind = TQUERYKIND::Q_QUERY;
    std::uint32_t word3 = 0;
    bool flag = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word1, word2, text, number1, queryKind, word3, flag);
    }
    bool operator==(const CQUERYMSG&) const = default;
};
struct CANSQUERYMSG : CMESSAGE {
    std::uint32_t word1 = 0;
    TQUERYANSWER answer = TQUERYANSWER::AQ_YES;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word1, answer);
    }
    bool operator==(const CANSQUERYMSG&) const = default;
};

struct CCHANGEUSERSETTINGS : CMESSAGE {
    std::uint32_t word1 = 0;
    std::string settings;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word1, settings);
    }
    bool operator==(const CCHANGEUSERSETTINGS&) const = default;
};

struct CCHANGEMACROS : CMESSAGE {
    std::array<std::uint32_t, 11> macros{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(macros);
    }
    bool operator==(const CCHANGEMACROS&) const = default;
};

struct CSTARTTIMEOUTMSG : CMESSAGE {
    std::uint32_t word1 = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word1);
    }
    bool operator==(const CSTARTTIMEOUTMSG&) const = default;
};

// Brings an object's window to the front.
struct CSETFOCUS : CMESSAGE {
    mess32::TOBJOPENSPEC object;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object);
    }
    bool operator==(const CSETFOCUS&) const = default;
};

// The definition of a graphic report.
struct CGRREPORTDATA : COBJDESCRIPT {
    mess32::TOPENPARAMS graphicRef;
    std::uint8_t code1 = 0;
    std::array<bool, 3> flags{};
    BOUNDED_32 report_text;
    std::uint8_t code2 = 0;
    messages::SizedBytes data;

    void leading(auto&& f) { f(data.count()); }
    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(graphicRef, code1, flags, report_text, code2, data);
    }
    bool operator==(const CGRREPORTDATA&) const = default;
};

ENUMERATION(TDIALOGCOMMAND, std::uint8_t, MANUAL, AUTO, DEFAULTMANUAL, DEFAULTAUTO, FLAGS, COMANDOUTPUT, SWCMDON, SWCMDOFF,
            SWCMDZALOFF, PRALARM, SWBLOKADAA)

struct TDIALOGITEM {
    BOUNDED_50 itemText;
    BOUNDED_128 itemDescription;

    void fields(auto&& f) { f(itemText, itemDescription); }
    bool operator==(const TDIALOGITEM&) const = default;
};

// One object in an operator's dialog.
struct CDIALOGMSG : CMESSAGE {
    std::uint32_t word1 = 0;
    sqlrec32::TOBJITEMDATA object;
    global::TUNIVAL value1;
    global::TVALUEID valueId1;
    global::TUNIVAL value2;
    global::TVALUEID valueId2;
    global::TUNIVAL value3;
    global::TUNIVAL value4;
    std::uint8_t code1 = 0;
    std::uint8_t code2 = 0;
    std::array<bool, 11> commands{}; // by TDIALOGCOMMAND
    std::uint8_t code3 = 2;
    std::int32_t number1 = 0;
    std::uint32_t word2 = 0;
    std::int32_t number2 = 0;
    std::int32_t number3 = 0;
    messages::List<TDIALOGITEM> items;

    void leading(auto&& f) { f(items.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word1, object, value1, valueId1, value2, valueId2, value3, value4, code1, code2, commands, code3, number1, word2,
          number2, number3, items);
    }
    bool operator==(const CDIALOGMSG&) const = default;
};

} // namespace m::opi
