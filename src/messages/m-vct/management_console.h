// The requests of management consoles to a process: its commands, its debug categories, its console objects.
//
// `replyTo` is the client that gets the answer.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/text/bounded_text.h"
#include "messages/core/list.h"
#include "messages/core/message.h"
#include "process/diagnostics/debug_categories.h"
#include "process/diagnostics/run_time_information.h"

namespace mess32 {

// A command that a process executes, with its description for users.
struct TCOMMANDENTRY {
    krvu::sbutf8::BOUNDED_32 name;
    std::string parameters; // their syntax
    std::string description;

    void fields(auto&& f) { f(name, parameters, description); }
    bool operator==(const TCOMMANDENTRY&) const = default;
};

} // namespace mess32

namespace m::vct {

// The external name also has only one M.
struct CGETSUPPORTEDCOMANDS : CMESSAGE {
    std::uint32_t replyTo = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(replyTo);
    }
    bool operator==(const CGETSUPPORTEDCOMANDS&) const = default;
};

struct CSUPPORTEDCOMMANDS : CMESSAGE {
    std::uint32_t answeringClientId = 0;
    messages::List<mess32::TCOMMANDENTRY> entries;

    void leading(auto&& f) { f(entries.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(answeringClientId, entries);
    }
    bool operator==(const CSUPPORTEDCOMMANDS&) const = default;
};

struct CGETREGISTEREDDEBUGINFO : CMESSAGE {
    std::uint32_t replyTo = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(replyTo);
    }
    bool operator==(const CGETREGISTEREDDEBUGINFO&) const = default;
};

struct CRESPREGISTEREDDEBUGINFO : CMESSAGE {
    std::uint32_t answeringClientId = 0;
    messages::List<debuginfo::TCATEGORYDESCR> entries;

    void leading(auto&& f) { f(entries.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(answeringClientId, entries);
    }
    bool operator==(const CRESPREGISTEREDDEBUGINFO&) const = default;
};

struct CDM_RTI_GETRTIPS : CMESSAGE {
    std::uint32_t replyTo = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(replyTo);
    }
    bool operator==(const CDM_RTI_GETRTIPS&) const = default;
};

struct CDM_RTI_REGISTEREDRTIPS : CMESSAGE {
    messages::List<rti::executive::TRTIPDESCR> entries;

    void leading(auto&& f) { f(entries.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(entries);
    }
    bool operator==(const CDM_RTI_REGISTEREDRTIPS&) const = default;
};

// A command for one console object.
struct CDM_RTICMDRQ : CMESSAGE {
    // As in the object's descriptor.
    std::int32_t index = 0;
    std::int32_t serial = 0;
    std::string command;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(index, serial, command);
    }
    bool operator==(const CDM_RTICMDRQ&) const = default;
};

struct CDM_RTICMDRESP : CMESSAGE {
    bool success = false; // the object still exists
    std::string answer;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(success, answer);
    }
    bool operator==(const CDM_RTICMDRESP&) const = default;
};

} // namespace m::vct
