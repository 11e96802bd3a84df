// The connection slots. Each slot contains what the process knows about one kernel that it is a client of.
//
// Nearly every process has one kernel and uses only slot 0. The lock of a slot is held during a whole connect, and also while a
// received message is handled or queued. The thread that holds the lock can take it again. Atomic members may be read without
// the lock, and `Outgoing` has a lock of its own.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

#include "base/enumeration.h"
#include "messages/m/connection.h"
#include "messages/stream/queued_message_stream.h"
#include "process/locks/locks.h"
#include "streams/sockets/transport_choice.h"
#include "values/nrcalendar/clock.h"

namespace client {

ENUMERATION(TCONNECTIONSTATE, std::uint8_t, NOTCONNECTED, CONNECTED, WAITINGFORRECONNECT)

// The connection as senders use it. They must not wait for the lock of the slot: a connect can hold it for minutes, and a
// worker that waited so long would keep its locks in the database.
class TOUTGOING {
public:
    struct Connection {
        std::shared_ptr<dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG> stream; // null: nothing can be sent
        std::int32_t connectionSqId = 0;
    };

    Connection get() const {
        const std::scoped_lock guard(lock_);
        return connection_;
    }
    void set(Connection connection) {
        const std::scoped_lock guard(lock_);
        std::swap(connection_, connection); // the old one is destroyed after the lock has been released
    }

private:
    mutable std::mutex lock_;
    Connection connection_;
};

struct TCONNECTIONSLOT {
    std::uint8_t Number = 0; // never changes
    TOUTGOING Outgoing;      // set from the connect request until the process leaves the kernel

    synchro::TCRITICALSECTION Lock{synchro::LockPlace::connection_slot}; // guards what follows

    std::atomic<TCONNECTIONSTATE> State = TCONNECTIONSTATE::NOTCONNECTED;
    std::int32_t connectionSqId = 0; // counts the connections of the process
    // Set while the slot is connected. Messages and events from any other stream are ignored.
    std::shared_ptr<dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG> Stream;
    bool AnswerPending = true; // the kernel has not answered the connect request yet

    ipc::TTRANSPORTFLAGS Transport{ipc::TTRANSPORT_KIND::IPC_SHAREDMEMORY2, false};
    std::string Server1;
    std::string Server2; // on the second network
    std::string ClientName;
    std::int32_t WDPeriod = 0;    // seconds; 0: no watchdog
    m::CCONNECTMESS ConnectMsg{}; // sent again at a reconnection

    // These values come from the connect answer. The id is written into the header of every message that is sent.
    std::atomic<std::uint32_t> ClientId = 0;
    std::atomic<std::uint32_t> ClientIndex = 0;
    std::atomic<nrcalendar::TTIME> ServerTime = 0.0;

    std::string RedundancyGroup;
    std::string KernelName;
    std::int32_t RestoreToKnlIdx = 1; // the number of the group's kernel to try next; 0: none is left
};

// Returns the slot for a slot number from a message. Throws a RANGE_ERROR if there is no such slot.
TCONNECTIONSLOT& Connection_Slot(std::uint8_t number);

inline std::uint32_t Connection_Id(std::uint8_t slot) { return Connection_Slot(slot).ClientId; }
inline std::uint32_t Client_Index(std::uint8_t slot) { return Connection_Slot(slot).ClientIndex; }
inline nrcalendar::TTIME Server_Time(std::uint8_t slot) { return Connection_Slot(slot).ServerTime; }
inline void Set_Server_Time(std::uint8_t slot, nrcalendar::TTIME time) { Connection_Slot(slot).ServerTime = time; }

// Returns the name of the process from a connect request, for example "pc1.QLN".
std::string client_and_process(const m::CCONNECTMESS& request);
// Returns this name from the slot's last connect request, with the instance number if there is one: "pc1.QLN[ 2]".
std::string Client_Process_Name(std::uint8_t slot);

} // namespace client
