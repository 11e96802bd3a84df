// A queue of bytes inside the process: any thread appends whole records, and one thread reads them.
//
// A read waits for the next record. The queue has no end, so the records themselves must tell the reader when to stop. The
// bytes that a read has returned stay valid while other threads append.
#pragma once

#include <atomic>
#include <cstdint>
#include <span>

#include "foundation/streams/chain_buffer.h"
#include "process/locks/signal.h"
#include "streams/core/input_stream.h"

namespace t3inputstream_mem {

class CT3INPUTSTREAM_MEM final : public t3inputstream::CT3INPUTSTREAM {
public:
    // `place` is the position of the queue's lock in the lock order.
    explicit CT3INPUTSTREAM_MEM(synchro::LockPlace place = synchro::LockPlace::none) { itsignal::Create(signal_, place); }

    // Appends all bytes, or none when memory runs out, and wakes the reader.
    void Append(std::span<const std::uint8_t> record);
    // Returns how many bytes were appended so far. Any thread may call it.
    std::uint64_t Appended() const { return appended_; }

private:
    t3inputstream::TDATABLOCK fetch() override;

    chain_buffer::Chain chain_;
    std::atomic<std::uint64_t> appended_ = 0; // changed under the lock: the reader gets no bytes that do not count yet
    itsignal::TSIGNAL signal_;
};

} // namespace t3inputstream_mem
