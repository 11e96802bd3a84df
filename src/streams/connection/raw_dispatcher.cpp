#include "streams/connection/raw_dispatcher.h"

#include "base/errors.h"
#include "values/lines.h"

namespace dcsd_rawstream_imp {

void CDCSD_RAWSTREAM_IMP::Register(const dico_serviceid::TSERVICEID& service, CDCSR_RAWSTREAM& receiver) {
    resolvers_.emplace_back(service, &receiver);
}

void CDCSD_RAWSTREAM_IMP::DispatchStream(std::unique_ptr<rawstream::CRAWSTREAM> stream) {
    dico_serviceid::TSERVICEID wanted{};
    try {
        stream->Read(wanted);
    } catch (const errors::END_ERROR&) {
        return cono::Put_Line("dcsd_rawstream_imp:39 (DCSD_RawStream_Imp.DispatchStream):: Stream disconnected unexpectedly!",
                              cono::Line_Kind::E);
    }
    const std::shared_ptr<rawstream::CRAWSTREAM> shared = std::move(stream);
    for (const auto& [service, receiver] : resolvers_) {
        if (service == wanted) receiver->Receive_Stream(shared);
    }
}

CDCSD_RAWSTREAM_IMP& Process_Dispatcher() {
    static auto& dispatcher = *new CDCSD_RAWSTREAM_IMP;
    return dispatcher;
}

} // namespace dcsd_rawstream_imp
