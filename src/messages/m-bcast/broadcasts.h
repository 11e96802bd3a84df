// The multicast messages between the processes of a system: who they are, and which kernel of a redundancy group is hot.
//
// These messages are only sent in datagrams, which contain neither class names nor message headers. There, a class adds its own
// fields after its parent's: `part` lists them in their order. The sender's address is not sent: the receiver fills it in.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "foundation/text/bounded_text.h"
#include "messages/core/list.h"
#include "messages/core/message.h"
#include "messages/records/shared_records.h"

namespace m::bcast {

struct CBCMESSAGE : CMESSAGE {
    // The sender, to whom an answer goes.
    std::array<std::uint8_t, 16> SockAddr{}; // as the socket layer gives it
    krvu::sbutf8::BOUNDED_200 AddrText;      // in dotted form
    std::int32_t Port = 0;

    bool operator==(const CBCMESSAGE&) const = default;
};

// Asks all processes for their CBCINFO.
struct CBCREQINFO : CBCMESSAGE {
    bool operator==(const CBCREQINFO&) const = default;
};

struct CBCINFO : CBCMESSAGE {
    krvu::sbutf8::BOUNDED_80 Name; // of the process
    krvu::sbutf8::BOUNDED_80 HostName;
    bool IsKernel = false;
    double StartTime = 0.0;

    void part(auto&& f) { f(Name, HostName, IsKernel, StartTime); }
    bool operator==(const CBCINFO&) const = default;
};

struct CBCINFO_1_KRNL : CBCINFO {
    krvu::sbutf8::BOUNDED_32 InfoText;
    std::int32_t InfoNumber1 = 0;
    std::int32_t InfoNumber2 = 0;
    std::int32_t InfoNumber3 = 0;
    std::int32_t InfoNumber4 = 0;

    void part(auto&& f) { f(InfoText, InfoNumber1, InfoNumber2, InfoNumber3, InfoNumber4); }
    bool operator==(const CBCINFO_1_KRNL&) const = default;
};

// A kernel of a redundancy group.
struct CBCINFO_1_1_REDUNDKRNL : CBCINFO_1_KRNL {
    krvu::sbutf8::BOUNDED_32 GroupName;
    krvu::sbutf8::BOUNDED_32 IPAddr1;
    krvu::sbutf8::BOUNDED_32 IPAddr2;
    double StateTime = 0.0;
    mess32::TRDSTATE State = mess32::TRDSTATE::RS_TS;
    bool NotReady = false; // hot, but clients must not connect yet
    std::int32_t StateNumber = 0;

    void part(auto&& f) { f(GroupName, IPAddr1, IPAddr2, StateTime, State, NotReady, StateNumber); }
    bool operator==(const CBCINFO_1_1_REDUNDKRNL&) const = default;
};

struct TEXTRECORD {
    std::int32_t ExtNumber1 = 0;
    std::int32_t ExtNumber2 = 0;
    std::string ExtTextA;
    std::string ExtTextB;
    double ExtFloat = 0.0;
    std::string ExtTextC;

    void fields(auto&& f) { f(ExtNumber1, ExtNumber2, ExtTextA, ExtTextB, ExtFloat, ExtTextC); }
    bool operator==(const TEXTRECORD&) const = default;
};

struct CBCINFO_1_1_1_REDUNDKRNL : CBCINFO_1_1_REDUNDKRNL {
    TEXTRECORD ExtRecord;

    void part(auto&& f) { f(ExtRecord); }
    bool operator==(const CBCINFO_1_1_1_REDUNDKRNL&) const = default;
};

struct CBCINFO_1_2_KRNL : CBCINFO_1_KRNL {
    krvu::sbutf8::BOUNDED_32 ExtText1;
    krvu::sbutf8::BOUNDED_32 ExtText2;
    TEXTRECORD ExtRecord;

    void part(auto&& f) { f(ExtText1, ExtText2, ExtRecord); }
    bool operator==(const CBCINFO_1_2_KRNL&) const = default;
};

// In a datagram, the number of entries comes before the text.
struct CBCRDTABLE : CBCMESSAGE {
    struct Entry {
        krvu::sbutf8::BOUNDED_80 EntryName;
        mess32::TRDSTATE EntryState = mess32::TRDSTATE::RS_TS;
        std::int32_t EntryNumber = 0;

        void fields(auto&& f) { f(EntryName, EntryState, EntryNumber); }
        bool operator==(const Entry&) const = default;
    };

    krvu::sbutf8::BOUNDED_32 TableText;
    messages::List<Entry> Entries;

    void part(auto&& f) { f(Entries.count(), TableText, Entries); }
    bool operator==(const CBCRDTABLE&) const = default;
};

namespace rd {

// The kernel is about to become hot.
struct CIGOTOHOT : CBCINFO_1_1_REDUNDKRNL {
    bool operator==(const CIGOTOHOT&) const = default;
};

struct CIAMHOT : CBCINFO_1_1_REDUNDKRNL {
    bool operator==(const CIAMHOT&) const = default;
};

} // namespace rd

} // namespace m::bcast
