// Channels: the ways by which a message reaches its destination (the kernel, the process itself, a remote client).
//
// A message that the process takes from its queue comes with the handle of the channel it arrived on, so that an answer can go
// back the same way. A channel lives as long as a handle to it.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "base/errors.h"
#include "foundation/clocks/elapsed_time.h"
#include "messages/core/message.h"

namespace unicom_ch {

class TCOMCHANNEL {
public:
    virtual ~TCOMCHANNEL() = default; // also releases what the channel holds
    TCOMCHANNEL(const TCOMCHANNEL&) = delete;
    TCOMCHANNEL& operator=(const TCOMCHANNEL&) = delete;

    // The caller keeps the message, but the channel may write into its header.
    virtual void Send(m::CMESSAGE& message) = 0;
    const std::string& Get_Name() const { return name_; }

protected:
    explicit TCOMCHANNEL(std::string name) : name_(std::move(name)) {}

private:
    const std::string name_;
};

} // namespace unicom_ch

namespace unicom {

using TCOMCHANNELHANDLE = std::shared_ptr<unicom_ch::TCOMCHANNEL>;

// The handle of no channel.
inline const TCOMCHANNELHANDLE CH_NULL;

// Throws a PROGRAM_ERROR for CH_NULL.
inline void Send(const TCOMCHANNELHANDLE& handle, m::CMESSAGE& message) {
    if (!handle) throw errors::PROGRAM_ERROR("CH_NULL sends nothing");
    handle->Send(message);
}

inline std::string Image(const TCOMCHANNELHANDLE& handle) { return handle ? handle->Get_Name() : "CH_NULL"; }

// An element of the process's message queue.
struct Channel_Message {
    TCOMCHANNELHANDLE channel;
    std::unique_ptr<m::CMESSAGE> message;  // none: the thread that takes it ends
    std::int32_t connection = 0;           // the number of the kernel connection that has delivered it; 0: none
    std::int64_t arrival = rt_util::Now(); // before it was put into the queue, where it can wait
};

} // namespace unicom
