#include "streams/connection/default_acceptors.h"

#include "streams/connection/raw_dispatcher.h"
#include "streams/connection/stream_header.h"
#include "streams/dualtcpip/acceptor.h"

namespace default_dcsd_sockaccept {

namespace {

struct Acceptors {
    Acceptors() {
        dispatcher.Register(dico_serviceid::SOCKET_T3_SINGLE, single);
        dispatcher.Register(dico_serviceid::SOCKET_RAW_SINGLE, raw);
        dispatcher.Register(dico_serviceid::SOCKET_T3_DUAL, dual);
    }

    dcsr_sockaccept_single::CDCSR_SOCKACCEPT_SINGLE single{dcsd_stream_imp::Process_Dispatcher()};
    dcsr_sockaccept_raw_single::CDCSR_SOCKACCEPT_RAW_SINGLE raw{dcsd_rawstream_imp::Process_Dispatcher()};
    t3iostream_dualtcpip::CDCSR_SOCKACCEPT_T3DUAL dual{dcsd_stream_imp::Process_Dispatcher()};
    dcsd_sockaccept_imp::CDCSD_SOCKACCEPT_IMP dispatcher;
};

} // namespace

dcsd_sockaccept_imp::CDCSD_SOCKACCEPT_IMP& Register_Acceptors() {
    static Acceptors& acceptors = *new Acceptors;
    return acceptors.dispatcher;
}

} // namespace default_dcsd_sockaccept
