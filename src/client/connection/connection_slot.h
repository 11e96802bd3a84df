// The connection slots: what the process knows of each kernel that it is a client of.
//
// Nearly every process has one kernel and uses slot 0 alone. A slot's lock is held over whole connects and over the handling of
// received messages, whose handlers enter it again on the same thread. What is atomic may be read without it.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

#include "base/enumeration.h"
#include "messages/m/connection.h"
#include "messages/stream/queued_message_stream.h"
#include "process/locks/locks.h"
#include "streams/sockets/transport_choice.h"
#include "values/nrcalendar/clock.h"

namespace client {

ENUMERATION(TCONNECTIONSTATE, std::uint8_t, NOTCONNECTED, CONNECTED, WAITINGFORRECONNECT)

struct TCONNECTIONSLOT {
    std::uint8_t Number = 0; // never changes

    synchro::TCRITICALSECTION Lock{synchro::LockPlace::connection_slot}; // guards what follows

    std::atomic<TCONNECTIONSTATE> State = TCONNECTIONSTATE::NOTCONNECTED;
    std::int32_t connectionSqId = 0; // counts the connections of the process
    // Set while the slot is connected. What other streams still report is ignored.
    std::shared_ptr<dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG> Stream;
    bool AnswerPending = true; // the stream is connected, its connect answer has not come yet

    ipc::TTRANSPORTFLAGS Transport{ipc::TTRANSPORT_KIND::IPC_SHAREDMEMORY2, false};
    std::string Server1;
    std::string Server2; // on the second network
    std::string ClientName;
    std::int32_t WDPeriod = 0;    // seconds; 0: no watchdog
    m::CCONNECTMESS ConnectMsg{}; // sent again at a reconnection

    // From the connect answer. The id stands in the header of every message sent.
    std::atomic<std::uint32_t> ClientId = 0;
    std::atomic<std::uint32_t> ClientIndex = 0;
    std::atomic<nrcalendar::TTIME> ServerTime = 0.0;

    std::string RedundancyGroup;
    std::string KernelName;
    std::int32_t RestoreToKnlIdx = 1; // the group's next member to try; 0: none is left
};

// Of a number as messages carry it; a range error above 15.
TCONNECTIONSLOT& Connection_Slot(std::uint8_t number);

inline std::uint32_t Connection_Id(std::uint8_t slot) { return Connection_Slot(slot).ClientId; }
inline std::uint32_t Client_Index(std::uint8_t slot) { return Connection_Slot(slot).ClientIndex; }
inline nrcalendar::TTIME Server_Time(std::uint8_t slot) { return Connection_Slot(slot).ServerTime; }
inline void Set_Server_Time(std::uint8_t slot, nrcalendar::TTIME time) { Connection_Slot(slot).ServerTime = time; }

// "pc1.QLN": how the process names itself in its connect request.
std::string client_and_process(const m::CCONNECTMESS& request);
// The same of the last request, with the instance number if there is one: "pc1.QLN[ 2]".
std::string Client_Process_Name(std::uint8_t slot);

} // namespace client
