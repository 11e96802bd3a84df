#include "streams/dualtcpip/connector.h"

#include <optional>
#include <string_view>
#include <utility>

#include "foundation/text/numbers/image.h"
#include "process/identity/service_ids.h"
#include "streams/dualtcpip/channel_jobs.h"
#include "streams/dualtcpip/diagnostics.h"
#include "streams/sockets/tcp_sockets.h"
#include "streams/tcpip/tcpip_streams.h"

namespace t3iostream_dualtcpip {

using commsocket::TSOCKET;
using enumeration::code;

namespace {

// One attempt to connect a channel.
class Attempt {
public:
    Attempt(TSTREAM& stream, TCHANNELID channel) : stream_(stream), channel_(channel) {}

    // Returns the connected socket, whose session has begun.
    std::optional<TSOCKET> run(const ChannelAddress& address) {
        if (connect(address) && introduce() && join()) {
            stream_.begin_session(channel_, socket_);
            return socket_;
        }
        socket_.Handle.close();
        stream_.attempt_failed(channel_);
        return std::nullopt;
    }

private:
    bool connect(const ChannelAddress& address) try {
        const std::string place = address.host + ":" + number::image(address.port);
        trace(channel_, " connecting to " + place + "...");
        if (!commsocket::OpenSocketCon(socket_) || !stream_.begin_attempt(channel_, socket_)) return false;
        if (!dico_commsock::ConnectSocket(address.host, socket_, address.port)) return false;
        dico_commsock::Set_No_Delay(socket_, true);
        dico_commsock::keep_unsent_bytes_few(socket_, 16 * 1024); // the stream itself holds more
        trace(channel_, " connected OK to " + place);
        return true;
    } catch (const errors::RANGE_ERROR&) {
        return false; // no host can have this name, or this port
    }

    bool introduce() const {
        const Handshake handshake(socket_, stream_.times().answer);
        const TPREFERENCE preference = stream_.preferred() == channel_ ? TPREFERENCE::ISPREF : TPREFERENCE::ISNOTPREF;
        if (!traced(dico_commsock::Send_All(socket_, dico_serviceid::SOCKET_T3_DUAL), " service out") ||
            !traced(handshake.send_byte(code(channel_)), " channel out") || !handshake.send_byte(code(preference))) {
            return false;
        }
        trace(" bIsPref =" + std::string(enumeration::image(preference)) + " out");
        return true;
    }

    bool join() const {
        if (const auto known = stream_.key_or_turn()) return attach(*known);
        const std::optional<AttachKey> key = register_stream();
        stream_.end_turn(key);
        return traced(key.has_value(), " key read");
    }

    std::optional<AttachKey> register_stream() const {
        const Handshake handshake(socket_, stream_.times().answer);
        if (!traced(handshake.send_byte(code(TSTAGE::psRegister)), " stage psRegister written")) return std::nullopt;
        const std::optional<AttachKey> key = handshake.receive_key();
        return key && key->low != 0 ? key : std::nullopt;
    }

    bool attach(AttachKey key) const {
        const Handshake handshake(socket_, stream_.times().answer);
        if (!traced(handshake.send_byte(code(TSTAGE::psAttach)), " stage psAttach written") ||
            !traced(handshake.send_key(key), " attach")) {
            return false;
        }
        const std::optional<std::uint8_t> answer = handshake.receive_byte();
        if (answer == 0) { // the peer no longer has this stream
            stream_.end_input();
            stream_.Disconnect_Stream();
        }
        return answer == 1;
    }

    bool traced(bool done, std::string_view step) const {
        if (done) trace(channel_, step);
        return done;
    }

    TSTREAM& stream_;
    const TCHANNELID channel_;
    TSOCKET socket_;
};

// Keeps one channel connected.
struct ConnectLoop {
    PerChannel<ChannelAddress> addresses;
    bool is_first = true;

    std::optional<TSOCKET> operator()(TSTREAM& stream, TCHANNELID channel) {
        for (;;) {
            Times::Duration pause = std::exchange(is_first, false) ? Times::Duration(0) : stream.times().retry;
            if (stream.preferred() == other(channel)) pause += stream.times().head_start;
            if (!stream.pause(pause)) return std::nullopt;
            if (auto socket = Attempt(stream, channel).run(addresses[channel])) return socket;
        }
    }
};

Started failure(std::string_view text) {
    return {.error = std::make_unique<t3inputstream_tcpip::CT3INPUTSTREAMEXCEPTION_SOCKETERROR>(text)};
}

} // namespace

Started Start(const ChannelAddress& a, const ChannelAddress& b, TCHANNELID preferred, const Times& times) {
    const std::shared_ptr<TSTREAM> stream = TSTREAM::Init_Stream(times, preferred, Random_Sequence());
    if (!Start_Jobs(stream, ConnectLoop{{a, b}})) return failure("Not enough resources.");
    trace(" tasks started");
    if (!stream->wait_for_start()) {
        trace(" ERROR: no channel connected.");
        stream->Disconnect_Stream();
        return failure("No channel connected.");
    }
    trace(" running");
    start_debug_task(stream);
    return {std::make_unique<CT3INPUTSTREAM_DTCPIP>(stream), std::make_unique<CT3OUTPUTSTREAM_DTCPIP>(stream)};
}

} // namespace t3iostream_dualtcpip
