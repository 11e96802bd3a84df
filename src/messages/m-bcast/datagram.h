// The form in which the messages of broadcasts.h are sent: each message is a UDP datagram.
//
//     datagram    := 1:i32 information 0:i32
//                  | 2:i32 0:i32                                                CBCREQINFO
//                  | 3:i32 part(CBCRDTABLE) 0:i32
//     information := part(CBCINFO) [ 1:i32 kernel ]
//     kernel      := part(CBCINFO_1_KRNL) [ 1:i32 member | 2:i32 part(CBCINFO_1_2_KRNL) ]
//     member      := part(CBCINFO_1_1_REDUNDKRNL) [ 1:i32                       CIGOTOHOT
//                                                 | 2:i32                       CIAMHOT
//                                                 | 3:i32 part(CBCINFO_1_1_1_REDUNDKRNL) ]
//
// A marker that a reader does not know ends the message, like the 0. So the additions of a newer version are ignored.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "base/root_stream.h"
#include "messages/m-bcast/broadcasts.h"

namespace msgmarshal {

// For a message of another class, a warning line is written, and the datagram contains only the final 0.
void MarshalMsg(const m::CMESSAGE& message, root_stream::ROOT_STREAM& stream);

// Returns null for an unknown class, for a datagram that ends too early, and for a length that is out of bounds. Bytes after
// the message are ignored.
std::unique_ptr<m::bcast::CBCMESSAGE> UnmarshalMsg(std::span<const std::uint8_t> datagram);

} // namespace msgmarshal
