#include "streams/core/memory_input_stream.h"

namespace t3inputstream_mem {

void CT3INPUTSTREAM_MEM::Append(std::span<const std::uint8_t> record) {
    itsignal::Lock(signal_);
    try {
        chain_.Append(record);
    } catch (...) {
        itsignal::Unlock(signal_);
        throw;
    }
    chain_.Mark_Tail();
    appended_ += record.size();
    itsignal::Signal(signal_);
}

t3inputstream::TDATABLOCK CT3INPUTSTREAM_MEM::fetch() {
    itsignal::Lock(signal_);
    std::span<std::uint8_t> bytes = chain_.Read();
    while (bytes.empty()) {
        itsignal::Wait(signal_);
        bytes = chain_.Read();
    }
    itsignal::Unlock(signal_);
    return {bytes, nullptr};
}

} // namespace t3inputstream_mem
