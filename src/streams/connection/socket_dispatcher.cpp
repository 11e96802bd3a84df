#include "streams/connection/socket_dispatcher.h"

#include <algorithm>
#include <string>

#include "foundation/text/numbers/image.h"
#include "streams/sockets/tcp_sockets.h"
#include "values/lines.h"

namespace dcsd_sockaccept_imp {

using dcsd_sockaccept::CDCSD_SOCKACCEPT;
using dico_serviceid::TSERVICEID;

namespace {

// `place` is a fixed number in the text: all processes of the system write these lines in the same form.
void report(int place, const std::string& text, const commsocket::TSOCKET& socket) {
    cono::Put_Line("dcsd_sockaccept_imp:" + number::decimal(place) + " (DCSD_SockAccept_Imp.DispatchSockAccept):: " + text +
                       " [" + commsocket::Peer_Address_Image(socket) + "]",
                   cono::Line_Kind::E);
}

} // namespace

void CDCSD_SOCKACCEPT_IMP::Register(const TSERVICEID& service, CDCSD_SOCKACCEPT& acceptor) {
    const synchro::Guard guard(lock_);
    resolvers_.emplace_back(service, &acceptor);
}

CDCSD_SOCKACCEPT* CDCSD_SOCKACCEPT_IMP::acceptor_of(const TSERVICEID& service) {
    const synchro::Guard guard(lock_);
    const auto found =
        std::find_if(resolvers_.rbegin(), resolvers_.rend(), [&](const auto& entry) { return entry.first == service; });
    return found == resolvers_.rend() ? nullptr : found->second;
}

void CDCSD_SOCKACCEPT_IMP::DispatchSockAccept(const commsocket::TSOCKET& socket) {
    TSERVICEID service{};
    if (!dico_commsock::Receive_Exact(socket, service)) {
        report(40, "Socket disconnected unexpectedly!", socket);
    } else if (CDCSD_SOCKACCEPT* const acceptor = acceptor_of(service)) {
        return acceptor->DispatchSockAccept(socket);
    } else {
        report(48, "Unknown ServiceId {" + dico_serviceid::Image(service) + "}", socket);
    }
    report(53, "Closing socket.", socket);
    commsocket::CloseSocketCon(socket);
}

} // namespace dcsd_sockaccept_imp
