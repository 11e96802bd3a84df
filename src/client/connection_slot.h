// The connection slots: what the process knows of each kernel that it is a client of.
//
// Nearly every process has one kernel and uses slot 0 alone. A slot's lock is held over whole connects and over the handling of
// received messages, whose handlers enter it again on the same thread.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "foundation/enumeration.h"
#include "messages/m/connection.h"
#include "messages/stream/queued_message_stream.h"
#include "process/synchro.h"
#include "streams/sockets/ipc.h"
#include "values/nrcalendar/clock.h"

namespace client {

ENUMERATION(TCONNECTIONSTATE, std::uint8_t, NOTCONNECTED, CONNECTED, WAITINGFORRECONNECT)

struct TCONNECTIONSLOT {
    synchro::TCRITICALSECTION Lock{synchro::LockPlace::connection_slot}; // guards what follows

    TCONNECTIONSTATE State = TCONNECTIONSTATE::NOTCONNECTED;
    std::int32_t connectionSqId = 0; // of the stream in use; calls of older ones are ignored
    std::shared_ptr<dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG> Stream; // null before the first connect
    bool AnswerPending = true; // the stream is connected, its connect answer has not come yet

    ipc::TTRANSPORT_KIND TransportKind = ipc::TTRANSPORT_KIND::IPC_SHAREDMEMORY2;
    bool Packed = false;
    std::string Server1;
    std::string Server2; // on the second network
    std::string ClientName;
    std::int32_t WDPeriod = 0;    // seconds; 0: no watchdog
    m::CCONNECTMESS ConnectMsg{}; // sent again at a reconnection

    // From the connect answer. The id stands in the header of every message sent.
    std::uint32_t ClientId = 0;
    std::uint32_t ClientIndex = 0;
    nrcalendar::TTIME ServerTime = 0.0;

    std::string RedundancyGroup;
    std::string KernelName;
    std::int32_t RestoreToKnlIdx = 1; // the group's next member to try; 0: none is left
};

// Of a number as messages carry it; a range error above 15.
TCONNECTIONSLOT& Connection_Slot(std::uint8_t number);

} // namespace client
