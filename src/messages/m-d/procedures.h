// The procedures that scripts call in other processes: the sets of procedures that a process has, and the requests for them.
#pragma once

#include "messages/core/list.h"
#include "messages/core/message.h"
#include "messages/records/script_procedures.h"

namespace m::d {

using krvu::sbutf8::BOUNDED_64;
using messages::List;

// A procedure with its implementation. It is not a message itself.
struct CQRLRPCPROCIMPLEMENTATION {
    qrl::identifier::proc::TPROC procedure;
    std::string text;

    void fields(auto&& f) { f(procedure, text); }
    bool operator==(const CQRLRPCPROCIMPLEMENTATION&) const = default;
};

// The only message whose header comes last.
struct CQRLRPCPROCEDURES : CMESSAGE {
    std::uint32_t set_id = 0;
    BOUNDED_64 set_name;
    List<CQRLRPCPROCIMPLEMENTATION> procedures;
    security::crypt::md5::TDIGEST digest{}; // as `qrl::identifier::proc::Digest` computes it
    bool set_flag = false;

    void fields(auto&& f) {
        f(procedures.natural_count(), set_id, set_name, procedures, digest, set_flag);
        CMESSAGE::fields(f);
    }
    bool operator==(const CQRLRPCPROCEDURES&) const = default;
};

struct CQRLINTERFACEIMPLEMENTATION : CMESSAGE {
    std::uint32_t interface_id = 0;
    BOUNDED_64 interface_name;
    List<std::uint32_t> ids;

    void leading(auto&& f) { f(ids.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(interface_id, interface_name, ids);
    }
    bool operator==(const CQRLINTERFACEIMPLEMENTATION&) const = default;
};

struct CGETQRLRPCPROC_BASE : CMESSAGE {
    bool flag = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(flag);
    }
    bool operator==(const CGETQRLRPCPROC_BASE&) const = default;
};

struct CGETQRLRPCPROC_FPS : CGETQRLRPCPROC_BASE {
    bool operator==(const CGETQRLRPCPROC_FPS&) const = default;
};

struct CGETQRLRPCPROC : CGETQRLRPCPROC_BASE {
    List<std::uint32_t> first_ids;
    List<std::uint32_t> second_ids;

    void leading(auto&& f) { f(first_ids.count(), second_ids.count()); }
    void fields(auto&& f) {
        CGETQRLRPCPROC_BASE::fields(f);
        f(first_ids, second_ids);
    }
    bool operator==(const CGETQRLRPCPROC&) const = default;
};

// Names the sets that the requester already has.
struct CGETQRLRPCPROC_CACHE : CGETQRLRPCPROC_BASE {
    struct Held {
        std::uint32_t set_id = 0;
        security::crypt::md5::TDIGEST digest{};
        void fields(auto&& f) { f(set_id, digest); }
        bool operator==(const Held&) const = default;
    };
    List<Held> first;
    List<Held> second;

    void leading(auto&& f) { f(first.count(), second.count()); }
    void fields(auto&& f) {
        CGETQRLRPCPROC_BASE::fields(f);
        f(first, second);
    }
    bool operator==(const CGETQRLRPCPROC_CACHE&) const = default;
};

struct CGETQRLRPCPROC_BATCHEND : CGETQRLRPCPROC_BASE {
    std::int32_t first_batch = 0;
    std::int32_t second_batch = 0;

    void fields(auto&& f) {
        CGETQRLRPCPROC_BASE::fields(f);
        f(first_batch, second_batch);
    }
    bool operator==(const CGETQRLRPCPROC_BATCHEND&) const = default;
};

void register_procedures();

} // namespace m::d
