// The base classes of whole families of messages: answers, users' commands, object definitions.
#pragma once

#include <cstdint>
#include <string>

#include "messages/core/message.h"
#include "messages/records/shared_records.h"

namespace m {

// A command of a user's tool. The tool chooses the transaction id.
struct CUSERMESS : CMESSAGE {
    std::int32_t TID = 0;

    std::string Image() const override;
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(TID);
    }
    bool operator==(const CUSERMESS&) const = default;
};

// The answer to a request: whether it succeeded, and why it failed.
struct CTRANSSTATUS : CMESSAGE {
    mess32::TTRANSSTATUSDATA status;

    std::string Image() const override;
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(status);
    }
    bool operator==(const CTRANSSTATUS&) const = default;
};

// The definition of a configured object; each kind of object adds its own part.
struct COBJDESCRIPT : CMESSAGE {
    mess32::TOBJDESCRIPTION object;
    bool flag = false;
    std::string text;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object, flag, text);
    }
    bool operator==(const COBJDESCRIPT&) const = default;
};

// The base class of the many messages that begin with the id of the object that they are about. The system itself has no such
// class.
struct ObjectMessage : CMESSAGE {
    std::uint32_t ObjID = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(ObjID);
    }
    bool operator==(const ObjectMessage&) const = default;
};

struct CIDOBJECT : ObjectMessage {
    bool operator==(const CIDOBJECT&) const = default;
};

} // namespace m
