// How the processes of a system find each other: by UDP multicast, on both networks of the computer and on its loopback.
//
// One socket hears the two groups on port 3119, beside the other processes of the computer. Another one sends everything, and
// gets the answers. A process hears its own broadcasts, too. Nobody is authenticated.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "messages/m-bcast/broadcasts.h"

namespace broadcast {

// Start of the unit: registers its debug category.
void Start_Up();

// Gets each message, with its sender's address filled in, on the thread that has received it.
inline std::atomic<void (*)(const m::bcast::CBCMESSAGE& message)> Receive_Hook = nullptr;

// Once: opens the sockets and starts three threads, which run until the process ends. What fails gets an error line.
void Open();

// Any thread may send. Without open sockets nothing is sent, and a send that fails is only traced.
void SendBroadcast(const m::bcast::CBCMESSAGE& message);
void SendAnswer(const m::bcast::CBCMESSAGE& message); // to the address that stands in it
void SendUnicast(const m::bcast::CBCMESSAGE& message, const std::string& host, std::int32_t port);

// What this process answers with. Its start time is that of the first call, and is written into the message, too.
void Set_Info(m::bcast::CBCINFO& message);
// Does nothing before `Set_Info`.
void Answer_Request(const m::bcast::CBCREQINFO& request);

} // namespace broadcast
