#include "streams/shmem/older_streams.h"

#include <algorithm>
#include <memory>

#include "foundation/text/numbers/image.h"

namespace t3inputstream_shmem {

t3inputstream::TDATABLOCK CT3INPUTSTREAM_SHMEM::fetch() {
    const auto [length, code] = ipc::sharedmemory::Read(connection_, buffer_);
    if (code == 0) return {std::span(buffer_).first(length), nullptr};
    return {{}, std::make_unique<CT3INPUTSTREAMEXCEPTION_SHMEMERROR>("SHM Disconnected err=" + number::decimal(code))};
}

} // namespace t3inputstream_shmem

namespace t3outputstream_shmem {

void CT3OUTPUTSTREAM_SHMEM::Write(std::span<const std::uint8_t> data) {
    while (!data.empty()) {
        if (filled_ == buffer_.size()) Flush();
        const auto fitting = data.first(std::min(data.size(), buffer_.size() - filled_));
        std::ranges::copy(fitting, buffer_.data() + filled_);
        filled_ += fitting.size();
        data = data.subspan(fitting.size());
    }
}

void CT3OUTPUTSTREAM_SHMEM::Flush() {
    ipc::sharedmemory::Write(connection_, std::span(buffer_).first(std::exchange(filled_, 0)));
    ipc::sharedmemory::Wait_Writable(connection_);
}

void CT3OUTPUTSTREAM_SHMEM::Close() {
    Flush();
    ipc::sharedmemory::Signal_Disconnect(connection_);
}

} // namespace t3outputstream_shmem
