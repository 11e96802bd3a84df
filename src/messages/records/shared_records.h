// Records that message classes of several packages contain.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "base/enumeration.h"
#include "console/texts/result_codes.h"
#include "foundation/text/bounded_text.h"
#include "foundation/text/unbounded_text.h"
#include "messages/core/id_text.h"
#include "messages/records/configuration_records.h"
#include "values/global/value.h"

namespace mess32 {

using namespace krvu::sbutf8;
using messages::IdText;
using result_codes::TANSCONNECTRESULT;
using result_codes::TRESULTCODE;
using result_codes::TTRANSSTATUS;

// The outcome of a request, in every answer.
struct TTRANSSTATUSDATA {
    std::int32_t TID = 0; // the transaction id that the requester chose
    TTRANSSTATUS status = TTRANSSTATUS::TR_SUCCESS;
    TRESULTCODE result = TRESULTCODE::OK;
    std::int32_t ExtErrorCode = 0;
    std::string text; // for the user

    void fields(auto&& f) { f(TID, status, result, ExtErrorCode, text); }
    bool operator==(const TTRANSSTATUSDATA&) const = default;
};

// The state of a kernel in its redundancy group: the hot server, the standby server, others.
ENUMERATION(TRDSTATE, std::uint8_t, RS_HS, RS_SBS, RS_CS, RS_SS, RS_FS, RS_TS)

// The data that the kernel sends at the start of a connection: about the connection itself, and for the start of the process.
struct TCONNECTINFO {
    static constexpr std::uint8_t refused = 8;

    std::uint8_t outcome = 0; // `refused`; any other value means that the connection is accepted
    std::uint32_t client_id = 0;
    std::uint32_t process_word = 0;
    BOUNDED_64 connection_name;
    TANSCONNECTRESULT reason = TANSCONNECTRESULT::ACROK;
    BOUNDED_80 text_6;
    BOUNDED_64 text_7;
    BOUNDED_32 process_name;
    double server_time = 0.0;
    TRDSTATE redundancy_state = TRDSTATE::RS_HS;
    std::uint32_t server_address = 0;
    std::uint32_t word_12 = 0;
    std::uint32_t connection_word = 0;
    double time_14 = 0.0;
    std::uint8_t text_encoding = 0; // the system's default encoding of 8-bit text
    std::string application_data;   // XML
    std::array<std::uint8_t, 12> bytes_17{};
    std::string properties;

    void fields(auto&& f) {
        f(outcome, client_id, process_word, connection_name, reason, text_6, text_7, process_name, server_time,
          redundancy_state, server_address, word_12, connection_word, time_14, text_encoding, application_data, bytes_17,
          properties);
    }
    bool operator==(const TCONNECTINFO&) const = default;
};

// The basic information on one object of the system.
struct TOBJBASEINFO {
    std::uint32_t object_id = 0;
    BOUNDED_64 object_name;
    BOUNDED_128 long_text;
    BOUNDED_12 short_text;
    global::TOBJECTTYPE object_type = global::TOBJECTTYPE::SYSTEM;
    global::TUNIVAL value;
    std::uint32_t word_1 = 0;
    std::int32_t word_2 = 0;
    std::uint8_t byte_1 = 0;
    std::uint32_t word_3 = 0;
    std::uint8_t byte_2 = 0;
    std::int32_t element_count = 0;
    std::int32_t element_kind = 0;
    std::uint32_t structure_reference = 0;
    IdText third_text;
    std::uint32_t word_4 = 0;

    void fields(auto&& f) {
        f(object_id, object_name, long_text, short_text, object_type, value, word_1, word_2, byte_1, word_3, byte_2,
          element_count, element_kind, structure_reference, third_text, word_4);
    }
    bool operator==(const TOBJBASEINFO&) const = default;
};

// The number of index dimensions of an object's value: 0, 1 or 2.
int Value_Dimensions(const TOBJBASEINFO& object);

// The common description of a configured object.
struct TOBJDESCRIPTION {
    sqlrec32::TOBJITEMDATA item;
    sqlrec32::TOBJDEFDATA definition;
    TOBJBASEINFO info;
    bool flag = false;

    void fields(auto&& f) { f(item, definition, info, flag); }
    bool operator==(const TOBJDESCRIPTION&) const = default;
};

// A value that is sent to or from an object.
struct TVALUEDATA {
    std::uint32_t id = 0; // the object
    std::uint32_t idClient = 0;
    global::TUNIVAL value;

    void fields(auto&& f) { f(id, idClient, value); }
    bool operator==(const TVALUEDATA&) const = default;
};

// Where and how an object's window is opened.
struct TOPENPARAMS {
    std::int32_t integer_1 = -1;
    std::array<std::int32_t, 5> integers_2{};
    std::uint8_t byte_7 = 0;
    std::uint8_t byte_8 = 2;
    std::array<std::uint32_t, 2> words_9{};
    std::array<std::int32_t, 4> integers_11{};
    std::uint32_t word_15 = 0;
    std::int32_t integer_16 = 0;
    std::int32_t integer_17 = -1;
    std::int32_t integer_18 = 0;
    std::uint8_t byte_19 = 0;

    void fields(auto&& f) {
        f(integer_1, integers_2, byte_7, byte_8, words_9, integers_11, word_15, integer_16, integer_17, integer_18, byte_19);
    }
    bool operator==(const TOPENPARAMS&) const = default;
};

// An object to open, with its place.
struct TOBJOPENSPEC {
    std::uint32_t object_id = 0;
    std::uint32_t word_2 = 0;
    global::TOBJECTTYPE object_type = global::TOBJECTTYPE::ALL_TYPES;
    std::array<double, 3> reals_4{};
    TOPENPARAMS place;
    BOUNDED_64 text_26;
    std::uint8_t byte_27 = 0;

    void fields(auto&& f) { f(object_id, word_2, object_type, reals_4, place, text_26, byte_27); }
    bool operator==(const TOBJOPENSPEC&) const = default;
};

// The command for an open list, or for the page of a table.
ENUMERATION(TLISTCOMMAND, std::uint8_t, PREVLST, NEXTLST, CLOSELST, TOPLST, ENDLST, PAGELST, REFRESHLST, REFRESHALLLST)

} // namespace mess32
