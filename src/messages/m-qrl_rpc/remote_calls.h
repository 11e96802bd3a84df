// Calls of script procedures and Java programs in other processes, and the services around them.
//
// This program can read and write these messages and print the call, but does not act on them.
#pragma once

#include <span>

#include "foundation/containers/blob.h"
#include "messages/core/list.h"
#include "messages/core/message.h"
#include "messages/records/event_definitions.h"
#include "messages/records/script_procedures.h"

namespace m::qrl_rpc {

using krvu::sbutf8::BOUNDED_64;
using messages::List;

ENUMERATION(TSCRIPTTYPE, std::uint8_t, SEQRL, SEJAVA)

// One caller in a chain of calls.
struct TRPCCALLLINK {
    TSCRIPTTYPE ScriptType = TSCRIPTTYPE::SEQRL;
    std::uint32_t idProc = 0;
    std::int32_t idInstance = 0; // for a Java program, its internal id

    // Returns, for example, "(ScriptType => SEQRL, idProc =>  7, idInstance =>  1)".
    std::string Image() const;
    void fields(auto&& f) { f(ScriptType, idProc, idInstance); }
    bool operator==(const TRPCCALLLINK&) const = default;
};

struct TRPCCALLCHAIN {
    List<TRPCCALLLINK> links;

    void fields(auto&& f) { f(links.natural_count(), links); }
    bool operator==(const TRPCCALLCHAIN&) const = default;
};

struct TCNTITEM {
    struct Pair {
        global::TUNIVAL first;
        global::TUNIVAL second;
        void fields(auto&& f) { f(first, second); }
        bool operator==(const Pair&) const = default;
    };
    std::int32_t item_number = 0;
    std::array<std::uint8_t, 2> codes{};
    std::array<bool, 2> flags{};
    List<Pair> values;
    std::array<std::string, 2> texts;
    std::int32_t closing_number = 0;

    void fields(auto&& f) { f(item_number, codes, flags, values.natural_count(), values, texts, closing_number); }
    bool operator==(const TCNTITEM&) const = default;
};

// The counters of a call.
struct TCNT {
    List<TCNTITEM> items;

    void fields(auto&& f) { f(items.natural_count(), items); }
    bool operator==(const TCNT&) const = default;
};

// Asks another process to execute a procedure.
struct CDOREMOTEPROC : CMESSAGE {
    struct Mark {
        std::int32_t number = 0;
        std::uint8_t code = 0;
        void fields(auto&& f) { f(number, code); }
        bool operator==(const Mark&) const = default;
    };
    struct Parameter {
        global::TUNIVAL value;
        Mark mark;
        bool operator==(const Parameter&) const = default;
    };
    bool bToJava = false;
    bool bBroadcast = false;
    std::uint32_t callerProcess = 0;
    BOUNDED_64 callerUserName;
    std::uint32_t callerObject = 0;
    bool callerIsJava = false;
    std::string caller_text;
    std::uint32_t toObj = 0; // the object whose procedure is called
    std::int32_t instanceId = 0;
    std::int32_t caller_currLngIdx = -1;
    BOUNDED_64 procName;
    std::uint32_t qrlInterfaceHOBJ = 0; // the interface that declares the procedure
    List<Parameter> parameters;
    TRPCCALLCHAIN chain;
    bool bSync = true;
    std::int32_t tail_number = 0;
    TCNT counters;
    BOUNDED_64 tail_name;

    std::string Image() const override;
    void leading(auto&& f) { f(parameters.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(bToJava, bBroadcast, callerProcess, callerUserName, callerObject, callerIsJava, caller_text, toObj, instanceId,
          caller_currLngIdx, procName, qrlInterfaceHOBJ);
        f(parameters.member(&Parameter::value), parameters.member(&Parameter::mark));
        f(chain, bSync, tail_number, counters, tail_name);
    }
    bool operator==(const CDOREMOTEPROC&) const = default;
};

// Ends a call and returns the parameters.
struct CENDREMOTEPROC : CMESSAGE {
    std::uint8_t end_code = 0;
    std::int32_t end_number = 0;
    std::string end_text;
    List<eventdefinition::TVALUEITEM> parameters;
    TCNT counters;

    void leading(auto&& f) { f(parameters.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(end_code, end_number, end_text, parameters, counters);
    }
    bool operator==(const CENDREMOTEPROC&) const = default;
};

// Asks whether a script procedure is available.
struct CCHECKRPCPRESENCE_RQ : CMESSAGE {
    struct Entry {
        std::uint8_t code = 0;
        std::uint32_t id = 0;
        bool flag = false;
        void fields(auto&& f) { f(code, id, flag); }
        bool operator==(const Entry&) const = default;
    };
    bool flag = false;
    std::uint32_t first_id = 0;
    std::int32_t number = 0;
    BOUNDED_64 name;
    std::uint32_t second_id = 0;
    List<Entry> entries;

    void leading(auto&& f) { f(entries.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(flag, first_id, number, name, second_id, entries);
    }
    bool operator==(const CCHECKRPCPRESENCE_RQ&) const = default;
};

// Asks whether a receiver of byte arrays is available.
struct CCHECKSBAPRESENCE_RQ : CMESSAGE {
    std::uint32_t id = 0;
    std::int32_t number = 0;
    BOUNDED_64 name;
    bool flag = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(id, number, name, flag);
    }
    bool operator==(const CCHECKSBAPRESENCE_RQ&) const = default;
};

struct CCHECKRPCPRESENCE_ANS : CMESSAGE {
    bool present = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(present);
    }
    bool operator==(const CCHECKRPCPRESENCE_ANS&) const = default;
};

struct CQRLRPCINFO : CMESSAGE {
    struct Entry {
        BOUNDED_64 name;
        std::uint32_t id = 0;
        bool flag = false;
        void fields(auto&& f) { f(name, id, flag); }
        bool operator==(const Entry&) const = default;
    };
    std::uint32_t info_id = 0;
    List<Entry> entries;

    void leading(auto&& f) { f(entries.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(info_id, entries);
    }
    bool operator==(const CQRLRPCINFO&) const = default;
};

struct CGETPROFILERDATA : CMESSAGE {
    BOUNDED_64 name;
    std::uint32_t id = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(name, id);
    }
    bool operator==(const CGETPROFILERDATA&) const = default;
};

struct CGETPROFILERDATA_ANS : CMESSAGE {
    struct Entry {
        std::int32_t number = 0;
        BOUNDED_64 name;
        std::array<std::string, 2> texts;
        void fields(auto&& f) { f(number, name, texts); }
        bool operator==(const Entry&) const = default;
    };
    std::int32_t number = 0;
    BOUNDED_64 name;
    List<Entry> entries;

    void leading(auto&& f) { f(entries.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(number, name, entries);
    }
    bool operator==(const CGETPROFILERDATA_ANS&) const = default;
};

struct CJAVARPC_SENDBYTEARRAYREQ : CMESSAGE {
    std::array<std::uint32_t, 2> ids{};
    std::int32_t number = 0;
    std::string text;
    controlledblob::CBLOB data;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(ids, number, text, data);
    }
    bool operator==(const CJAVARPC_SENDBYTEARRAYREQ&) const = default;
};

ENUMERATION(TSBARESULT, std::uint8_t, SBAENOERROR, SBAEOBJECTNOTRUNNING, SBAEPROCEDURENOTFOUND, SBAEEXCEPTIONTHROWN)

struct CJAVARPC_SENDBYTEARRAYANS : CMESSAGE {
    TSBARESULT result = TSBARESULT::SBAENOERROR;
    controlledblob::CBLOB data; // only for SBAENOERROR
    std::string exception_text; // only for SBAEEXCEPTIONTHROWN

    void leading(auto&& f) {
        f(result);
        enumeration::image(result); // throws for an unknown result
    }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        if (result == TSBARESULT::SBAENOERROR) f(data);
        if (result == TSBARESULT::SBAEEXCEPTIONTHROWN) f(exception_text);
    }
    bool operator==(const CJAVARPC_SENDBYTEARRAYANS&) const = default;
};

} // namespace m::qrl_rpc

namespace qrl::identifier::proc {

// Returns the names, objects and flags of the procedures. The caller must set the id of the result.
m::qrl_rpc::CQRLRPCINFO To_Info(std::span<const TPROC> procedures);

} // namespace qrl::identifier::proc
