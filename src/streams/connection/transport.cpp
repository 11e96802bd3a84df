#include "streams/connection/transport.h"

#include <string_view>
#include <utility>

#include "console/texts/version.h"
#include "foundation/streams/output_stream.h"
#include "foundation/text/numbers/image.h"
#include "process/identity/service_ids.h"
#include "streams/connection/patience.h"
#include "streams/connection/stream_header.h"
#include "streams/core/data_streams.h"
#include "streams/dualtcpip/connector.h"
#include "streams/shmem/rendezvous.h"
#include "streams/sockets/tcp_sockets.h"
#include "streams/tcpip/tcpip_streams.h"
#include "values/lines.h"

namespace ipc {

using Chain = std::unique_ptr<t3streamchain::Stream_Chain>;

namespace {

Chain open_tcpip(const KernelAddress& address) {
    const std::string_view host = address.host1.empty() ? Local_Address : std::string_view(address.host1);
    commsocket::TSOCKET socket;
    if (!dico_commsock::OpenAndConnectSocket(host, socket, address.port)) return nullptr;
    Chain chain = tcpip_streams::make_chain(socket); // from here on, the chain closes the socket
    dico_commsock::Set_No_Delay(socket, true);
    dico_commsock::notice_lost_peer(socket);
    dico_commsock::keep_unsent_bytes_few(socket, t3outputstream::most_unsent);
    return dico_commsock::Send_All(socket, dico_serviceid::SOCKET_T3_SINGLE) ? std::move(chain) : nullptr;
}

Chain open_dual(const KernelAddress& address) {
    namespace dual = t3iostream_dualtcpip;
    const dual::ChannelAddress a{address.host1.empty() ? std::string(Local_Address) : address.host1, address.port};
    const dual::ChannelAddress b{address.host2, address.port2 != 0 ? address.port2 : address.port};
    dual::Started started = dual::Start(a, b, static_cast<dual::TCHANNELID>(Load_Socket_Settings(a.host, b.host)));
    if (started.error) {
        cono::Put_Line("Connect error. Message = " + started.error->Message(), cono::Line_Kind::E);
        return nullptr;
    }
    return std::make_unique<t3streamchain::Stream_Chain>(std::move(started.input), std::move(started.output),
                                                         "DualTCP/IP {" + a.host + ":" + number::decimal(a.port) + "," +
                                                             b.host + ":" + number::decimal(b.port) + "}");
}

// Sends this process's protocol version and returns the kernel's.
std::uint32_t exchange_versions(t3streamchain::Stream_Chain& chain, std::uint32_t own) {
    t3dataoutputstream_le::Write_U32(chain.Top().output, own);
    chain.Top().output.Flush();
    return t3datainputstream::TDATAINPUTSTREAM(chain.Top().input).Read_U32();
}

} // namespace

Chain open_transport(const KernelAddress& address) {
    switch (address.transport) {
    case TTRANSPORT_KIND::IPC_TCPIP: return open_tcpip(address);
    case TTRANSPORT_KIND::IPC_DUALTCPIP: return open_dual(address);
    case TTRANSPORT_KIND::IPC_SHAREDMEMORY2: return shmem_rendezvous::connect(address.port);
    }
    return nullptr;
}

KernelConnection connect_to_kernel(const KernelAddress& address, bool compression, const tls_params::TTLSPARAMS& tls,
                                   const std::string& own_description, std::chrono::seconds limit) try {
    Chain chain = open_transport(address);
    if (!chain) return {};
    Patience patience(*chain, limit);
    stream_header::connect(*chain, {own_description, tls, compression, dico_serviceid::STREAM_KERNEL_CLIENT});

    constexpr std::uint32_t own_version = version_info::Version_Record.protocol;
    const std::uint32_t kernel_version = exchange_versions(*chain, own_version);
    if (patience.has_ended()) return {};
    if (kernel_version == own_version) return {TCONNECTRESULT::CROK, std::move(chain)};
    cono::Put_Line("Connection to '" + chain->Description() +
                       "' failed. Reason: Incompatible protocol version. Server protocol version is" +
                       number::image(kernel_version) + ", client protocol version is" + number::image(own_version) + ".",
                   cono::Line_Kind::I);
    return {TCONNECTRESULT::CRINCOMPATIBLEVERSION, nullptr};
} catch (const errors::END_ERROR&) {
    return {}; // the kernel has disconnected, or the two sides could not agree
}

} // namespace ipc
