#include "streams/dualtcpip/dual_streams.h"

#include <utility>

#include "streams/dualtcpip/shared_stream.h"
#include "streams/tcpip/tcpip_streams.h"

namespace t3iostream_dualtcpip {

CT3INPUTSTREAM_DTCPIP::CT3INPUTSTREAM_DTCPIP(std::shared_ptr<TSTREAM> stream) : stream_(std::move(stream)) {}

CT3INPUTSTREAM_DTCPIP::~CT3INPUTSTREAM_DTCPIP() { stream_->drop_input(); }

void CT3INPUTSTREAM_DTCPIP::Close() { stream_->end_input(); }

void CT3INPUTSTREAM_DTCPIP::Abort() { stream_->Abort(); }

PerChannel<bool> CT3INPUTSTREAM_DTCPIP::Channels_Up() const { return stream_->Channels_Up(); }

std::string CT3INPUTSTREAM_DTCPIP::Channel_Peer(TCHANNELID channel) const { return stream_->Channel_Peer(channel); }

t3inputstream::TDATABLOCK CT3INPUTSTREAM_DTCPIP::fetch() {
    payload_ = stream_->take();
    if (!payload_.empty()) return {payload_, nullptr};
    stream_->Disconnect_Stream();
    return {{}, std::make_unique<t3inputstream_tcpip::CT3INPUTSTREAMEXCEPTION_SOCKETERROR>("")};
}

CT3OUTPUTSTREAM_DTCPIP::CT3OUTPUTSTREAM_DTCPIP(std::shared_ptr<TSTREAM> stream) : stream_(std::move(stream)) {
    buffer_.reserve(largest_payload);
}

CT3OUTPUTSTREAM_DTCPIP::~CT3OUTPUTSTREAM_DTCPIP() { stream_->Disconnect_Stream(); }

void CT3OUTPUTSTREAM_DTCPIP::Write(std::span<const std::uint8_t> data) {
    while (data.size() > largest_payload - buffer_.size()) {
        const auto fitting = data.first(largest_payload - buffer_.size());
        buffer_.insert(buffer_.end(), fitting.begin(), fitting.end());
        data = data.subspan(fitting.size());
        Flush();
    }
    buffer_.insert(buffer_.end(), data.begin(), data.end());
}

void CT3OUTPUTSTREAM_DTCPIP::Flush() {
    if (buffer_.empty()) return;
    stream_->put(buffer_);
    buffer_.clear();
}

t3outputstream::Held CT3OUTPUTSTREAM_DTCPIP::Bytes_Held() const { return stream_->unacknowledged(); }

void CT3OUTPUTSTREAM_DTCPIP::Close() {
    Flush();
    stream_->Disconnect_Stream();
}

PerChannel<bool> CT3OUTPUTSTREAM_DTCPIP::Channels_Up() const { return stream_->Channels_Up(); }

} // namespace t3iostream_dualtcpip
