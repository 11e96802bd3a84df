// Sends and receives the UDP multicasts with which the processes of a system find each other. They use both networks of the
// computer and its loopback interface.
//
// One socket receives what is sent to the two multicast groups on port 3119. It shares this port with the other processes of
// the computer. A second socket sends all messages and receives the answers. A process also receives its own broadcasts.
// Senders are not authenticated.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "messages/m-bcast/broadcasts.h"

namespace broadcast {

// Start of the unit: registers its debug category.
void Start_Up();

// Called for each received message, on the thread that has received it. The address of the sender is filled in.
inline std::atomic<void (*)(const m::bcast::CBCMESSAGE& message)> Receive_Hook = nullptr;

// Opens the sockets and starts three threads, which run until the process ends. Call it only once. Failures are reported as
// error lines.
void Open();

// Any thread may send. Without open sockets, nothing is sent. If sending fails, this is only written to the trace.
void SendBroadcast(const m::bcast::CBCMESSAGE& message);
void SendAnswer(const m::bcast::CBCMESSAGE& message); // to the address in the message
void SendUnicast(const m::bcast::CBCMESSAGE& message, const std::string& host, std::int32_t port);

// Sets the message with which this process answers requests. Also writes the process's start time into `message`: this is the
// time of the first call.
void Set_Info(m::bcast::CBCINFO& message);
// Does nothing before `Set_Info`.
void Answer_Request(const m::bcast::CBCREQINFO& request);

} // namespace broadcast
