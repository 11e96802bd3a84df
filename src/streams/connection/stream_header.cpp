#include "streams/connection/stream_header.h"

#include <algorithm>
#include <utility>

#include "foundation/text/letters/code_pages.h"
#include "foundation/text/letters/utf8.h"
#include "streams/core/data_streams.h"
#include "streams/core/input_filters.h"
#include "streams/tls/tls_streams.h"
#include "values/lines.h"

using dico_serviceid::TSERVICEID;
using t3datainputstream::TDATAINPUTSTREAM;
using t3streamchain::Stream_Chain;
using tls_params::TTLSLEVEL;
using tls_params::TTLSPARAMS;
using tls_params::TTLSROLE;

namespace stream_header {

namespace {

[[noreturn]] void refuse(const std::string& reason) {
    cono::Put_Line("Connect error. " + reason, cono::Line_Kind::E);
    throw errors::END_ERROR(reason);
}

void write_description(Stream_Chain& chain, std::string_view description) {
    std::vector<std::uint8_t> bytes(description.begin(), description.end());
    bytes.push_back(0);
    chain.Top().output.Write(bytes);
    chain.Top().output.Flush();
}

void read_description(Stream_Chain& chain, TDATAINPUTSTREAM& reader) {
    constexpr std::size_t longest = 256;
    std::string text;
    while (const std::uint8_t byte = reader.Read_U8()) {
        if (text.size() == longest) throw errors::END_ERROR("the peer's description is too long");
        text += static_cast<char>(byte);
    }
    if (!krvu::sfutf8::Is_Valid(text)) text = krvu::sfutf8::From_Encoded(text, charencoding::Default_Encoding());
    chain.Set_Description(chain.Description() + " (" + text + ")");
}

void write_flags(Stream_Chain& chain, std::initializer_list<std::uint8_t> flags) {
    chain.Top().output.Write({flags.begin(), flags.size()});
    chain.Top().output.Flush();
}

void push_tls(Stream_Chain& chain, const TTLSPARAMS& tls) {
    t3iostream_tls::TCREATERESULT result = t3iostream_tls::Create(chain.Top().input, chain.Top().output, tls);
    if (result.Error) refuse("Message = " + result.Error->Message());
    chain.Push(std::move(result.Input), std::move(result.Output));
    chain.Set_TLS_Level(tls.Level);
    chain.Set_Certificate_Expiry(result.Cert_Expiry);
    chain.Set_Description(chain.Description() + "|TLS");
}

// Puts the filters on the chain on which both sides have agreed, in the order from the transport up.
void push_filters(Stream_Chain& chain, TTLSROLE role, const TTLSPARAMS& tls, bool compression) {
    if (tls.Level != TTLSLEVEL::TLSL_NONE) {
        push_tls(chain, tls);
    } else {
        t3streamchain::push_scrambler(chain);
    }
    if (chain.TLS_Level() < tls_params::Read_Required_Level(role)) refuse("The required TLS level is not reached.");
    if (compression) {
        t3streamchain::push_compressor(chain);
        chain.Set_Description(chain.Description() + "|PACKED");
    }
}

TTLSPARAMS accept_tls(Stream_Chain& chain) {
    TTLSPARAMS params = tls_params::Get_Params(TTLSROLE::TLS_SERVER_ACCEPT);
    const bool enabled = t3iostream_tls::TLS_Available && params.Level != TTLSLEVEL::TLSL_NONE;
    write_flags(chain, {enabled});
    if (!enabled) refuse("TLS requested by client " + chain.Description() + ", but not enabled on server.");
    return params;
}

// The accepting side's part of the header. Returns the service that the peer wants.
TSERVICEID accept(Stream_Chain& chain, std::string_view own_description) {
    write_description(chain, own_description);
    bool tls = false;
    bool compression = false;
    {
        TDATAINPUTSTREAM reader(chain.Top().input);
        read_description(chain, reader);
        tls = reader.Read_I8() != 0;
        compression = reader.Read_I8() != 0;
    } // the reader gives back what it has read too much, for the filters
    push_filters(chain, TTLSROLE::TLS_SERVER_ACCEPT, tls ? accept_tls(chain) : TTLSPARAMS{}, compression);

    TSERVICEID service{};
    TDATAINPUTSTREAM(chain.Top().input).Read_Exact(service);
    return service;
}

} // namespace

void connect(Stream_Chain& chain, const Request& request) {
    const bool tls = request.tls.Level != TTLSLEVEL::TLSL_NONE;
    {
        TDATAINPUTSTREAM reader(chain.Top().input);
        read_description(chain, reader);
        write_description(chain, request.own_description);
        write_flags(chain, {tls, request.compression});
        if (tls && reader.Read_I8() == 0) refuse("TLS is not enabled on the server.");
    }
    push_filters(chain, TTLSROLE::TLS_CLIENT_CONNECT, request.tls, request.compression);
    chain.Top().output.Write(request.service);
}

} // namespace stream_header

namespace dcsd_stream_imp {

void CDCSD_STREAM_IMP::Register(const TSERVICEID& service, dcsd_stream::CDCSD_STREAM& receiver) {
    if (receiver_of(service)) throw errors::PROGRAM_ERROR(dico_serviceid::Image(service) + " is registered twice");
    resolvers_.push_back({service, &receiver});
}

dcsd_stream::CDCSD_STREAM* CDCSD_STREAM_IMP::receiver_of(const TSERVICEID& service) const {
    const auto found = std::ranges::find(resolvers_, service, &Resolver::service);
    return found == resolvers_.end() ? nullptr : found->receiver;
}

void CDCSD_STREAM_IMP::Dispatch_Stream(std::unique_ptr<Stream_Chain> chain) try {
    const TSERVICEID service = stream_header::accept(*chain, description_);
    if (dcsd_stream::CDCSD_STREAM* const receiver = receiver_of(service)) {
        receiver->Dispatch_Stream(std::move(chain));
    } else {
        cono::Put_Line("Unknown T3 stream service ID (" + dico_serviceid::Image(service) + ") from " + chain->Description() +
                           ". Closing stream. ()",
                       cono::Line_Kind::I);
    }
} catch (const errors::END_ERROR&) {
    // The peer has disconnected, or its request has been refused.
}

CDCSD_STREAM_IMP& Process_Dispatcher() {
    static auto& dispatcher = *new CDCSD_STREAM_IMP;
    return dispatcher;
}

} // namespace dcsd_stream_imp
