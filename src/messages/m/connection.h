// The connection between a process and the kernel: its start, its end, and the information that both sides exchange meanwhile.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "base/checked.h"
#include "base/enumeration.h"
#include "messages/core/message.h"
#include "messages/records/shared_records.h"

namespace m {

// The first message of a connection.
struct CCONNECTMESS : CMESSAGE {
    krvu::sbutf8::BOUNDED_32 client_name;
    std::array<char32_t, 3> process_code{};
    std::int32_t watchdog_period = 0; // in seconds; 0: no watchdog messages
    std::int32_t major_version = 0;
    std::int32_t minor_version = 0;
    std::int32_t release = 0;
    krvu::sbutf8::BOUNDED_80 computer_name;
    krvu::sbutf8::BOUNDED_50 text_8;
    bool self_chosen_name = false;
    std::int32_t console = 0;
    krvu::sbutf8::BOUNDED_20 text_11;
    std::int32_t word_12 = 0;
    std::int32_t instance_number = 0;
    std::uint32_t word_14 = 0;
    bool reconnect_request = false;
    std::string client_information; // JSON

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(client_name, process_code, watchdog_period, major_version, minor_version, release, computer_name, text_8,
          self_chosen_name, console, text_11, word_12, instance_number, word_14, reconnect_request, client_information);
    }
    bool operator==(const CCONNECTMESS&) const = default;
};

// The kernel's answer.
struct CANSCONNECT : CMESSAGE {
    mess32::TCONNECTINFO info;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(info);
    }
    bool operator==(const CANSCONNECT&) const = default;
};

// A copy of an answer that refuses the connection. The process passes this copy to itself.
struct CANSCONNECTRESULT : CMESSAGE {
    mess32::TCONNECTINFO info;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(info);
    }
    bool operator==(const CANSCONNECTRESULT&) const = default;
};

struct CDISCONNECT : CMESSAGE {
    static constexpr std::uint8_t with_text = 3; // the last kind, and the only one with a text

    std::uint8_t kind = 0;
    krvu::sbutf8::BOUNDED_80 text;

    void leading(auto&& f) {
        f(kind);
        if (kind > with_text) checked::fail("kind of M.CDISCONNECT");
    }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        if (kind == with_text) f(text);
    }
    bool operator==(const CDISCONNECT&) const = default;
};

// Figures about the process, which are sent with every watchdog message.
struct CCLIENTINFO : CMESSAGE {
    double memory_in_use = 0.0;      // in bytes, of the program's allocator
    std::int32_t free_page_file = 0; // in KiB, of the computer
    std::int32_t cpu_load = 0;
    std::int32_t handle_count = 0;
    std::int32_t thread_count = 0;
    double private_bytes = 0.0;
    double free_virtual_memory = 0.0; // in bytes
    double first_connect_time = 0.0;
    double messages_received = 0.0;
    double messages_sent = 0.0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(memory_in_use, free_page_file, cpu_load, handle_count, thread_count, private_bytes, free_virtual_memory,
          first_connect_time, messages_received, messages_sent);
    }
    bool operator==(const CCLIENTINFO&) const = default;
};

// The log of the process's previous run.
struct CPREVLOGCONTENT : CMESSAGE {
    std::string log;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(log);
    }
    bool operator==(const CPREVLOGCONTENT&) const = default;
};

ENUMERATION(TCLIENTMODE, std::uint8_t, CM_ACTIVE, CM_PASSIVE)

// The mode of an instance: if a process has several instances, only one of them is active.
struct CCLIENTMODE : CMESSAGE {
    TCLIENTMODE mode = TCLIENTMODE::CM_ACTIVE;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(mode);
    }
    bool operator==(const CCLIENTMODE&) const = default;
};

// The watchdog message, which both sides send. The kernel's message contains the time of its clock.
struct WD : CMESSAGE {
    double time = 0.0; // 0.0 for none

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(time);
    }
    bool operator==(const WD&) const = default;
};

// The new state of the kernel in its redundancy group.
struct CCHANGERDSTATUS : CMESSAGE {
    mess32::TRDSTATE state = mess32::TRDSTATE::RS_HS;
    krvu::sbutf8::BOUNDED_80 name;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(state, name);
    }
    bool operator==(const CCHANGERDSTATUS&) const = default;
};

struct CRDSTARTTIME : CMESSAGE {
    double time = 0.0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(time);
    }
    bool operator==(const CRDSTARTTIME&) const = default;
};

struct CIPCCONNECTINFO : CMESSAGE {
    std::int32_t word = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word);
    }
    bool operator==(const CIPCCONNECTINFO&) const = default;
};

ENUMERATION(PingNumber, std::int32_t, END_OF_CONNECT = 1, END_OF_LOGON, DISCONNECT_SRV, RECONNECT_SRV)

struct CINTERNALPING : CMESSAGE {
    PingNumber nr{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(nr);
    }
    bool operator==(const CINTERNALPING&) const = default;
};

// Sent by the process that relays the connection, when it has lost the kernel.
struct CRLYLOSTCONNECTTOKERNEL : CMESSAGE {
    bool operator==(const CRLYLOSTCONNECTTOKERNEL&) const = default;
};

} // namespace m
