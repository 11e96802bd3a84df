// The messages with which the kernel controls the connections of this process. The kernel can make the process listen on a
// port, or send its console's output to a remote console.
//
// Some fields exist only for certain values of the fields before the header.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "base/checked.h"
#include "base/enumeration.h"
#include "messages/core/message.h"
#include "streams/sockets/transport_choice.h"

namespace messdc {

// The base class of the messages of console streams.
struct CDM : m::CMESSAGE {
    bool operator==(const CDM&) const = default;
};

struct CDCDISCONNECT : CDM {
    bool operator==(const CDCDISCONNECT&) const = default;
};

// The port that the requester gives, or one that the system chooses.
ENUMERATION(TPORTKIND, std::uint8_t, CTFIXEDPORT, CTAUTOPORT)

ENUMERATION(TLISTENSTATUS, std::uint8_t, CSOK, CSERROR)

struct CMSGDC_STARTLISTEN_REQUEST : m::CMESSAGE {
    TPORTKIND Port_Kind = TPORTKIND::CTFIXEDPORT; // an unknown kind is read, too, and refused with an answer
    std::uint32_t Requester = 0;                  // where the answer goes
    std::uint32_t RequestId = 0;
    std::int32_t Port = 0; // CTFIXEDPORT

    void leading(auto&& f) { f(Port_Kind); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(Requester, RequestId);
        if (Port_Kind == TPORTKIND::CTFIXEDPORT) f(Port);
    }
    bool operator==(const CMSGDC_STARTLISTEN_REQUEST&) const = default;
};

struct CMSGDC_STARTLISTEN_RESPONSE : m::CMESSAGE {
    TPORTKIND Port_Kind = TPORTKIND::CTFIXEDPORT;
    TLISTENSTATUS Status = TLISTENSTATUS::CSOK;
    std::uint32_t RequestId = 0;
    // CSOK
    std::uint32_t Reserved = 0;
    std::string Address;
    std::int32_t Port = 0; // CTAUTOPORT
    // CSERROR
    std::int32_t Error_Code = 0;
    std::string Error_Text;

    void leading(auto&& f) {
        f(Port_Kind, Status);
        if (Status > TLISTENSTATUS::CSERROR) checked::fail("status of MESSDC.CMSGDC_STARTLISTEN_RESPONSE");
    }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(RequestId);
        if (Status == TLISTENSTATUS::CSERROR) {
            f(Error_Code, Error_Text);
            return;
        }
        f(Reserved, Address);
        if (Port_Kind == TPORTKIND::CTAUTOPORT) f(Port);
    }
    bool operator==(const CMSGDC_STARTLISTEN_RESPONSE&) const = default;
};

// Connects the console's output to a remote console.
struct CMSGDC_CONNECT_REQUEST : m::CMESSAGE {
    using TTRANSPORT_KIND = ipc::TTRANSPORT_KIND;
    using ServiceId = std::array<std::uint8_t, 16>;

    TTRANSPORT_KIND Transport = TTRANSPORT_KIND::IPC_SHAREDMEMORY2;
    std::uint32_t Requester = 0;
    std::uint32_t ConnectId = 0; // sent to the remote console at the start of the connection
    ServiceId ServiceId1{};
    ServiceId ServiceId2{};
    bool Use_Packed = false;
    // Both TCP/IP transports
    std::string Address1;
    std::int32_t Port1 = 0;
    // IPC_DUALTCPIP
    std::string Address2;
    std::int32_t Port2 = 0;

    void leading(auto&& f) {
        f(Transport);
        if (Transport > TTRANSPORT_KIND::IPC_DUALTCPIP) checked::fail("transport of MESSDC.CMSGDC_CONNECT_REQUEST");
    }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(Requester, ConnectId, ServiceId1, ServiceId2, Use_Packed);
        if (Transport != TTRANSPORT_KIND::IPC_SHAREDMEMORY2) f(Address1, Port1);
        if (Transport == TTRANSPORT_KIND::IPC_DUALTCPIP) f(Address2, Port2);
    }
    bool operator==(const CMSGDC_CONNECT_REQUEST&) const = default;
};

struct CMSGDC_CONNECT_RESP : m::CMESSAGE {
    bool Accepted = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(Accepted);
    }
    bool operator==(const CMSGDC_CONNECT_RESP&) const = default;
};

} // namespace messdc
