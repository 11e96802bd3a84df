// The second step of a raw connection: the peer names a service once more, and the receivers of that service get the stream.
//
//     connecting side -> accepting side   service:16 bytes
#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "process/identity/service_ids.h"
#include "streams/tcpip/raw_stream.h"

namespace dcsd_rawstream_imp {

class CDCSR_RAWSTREAM {
public:
    // If no receiver keeps the stream, it is closed.
    virtual void Receive_Stream(const std::shared_ptr<rawstream::CRAWSTREAM>& stream) = 0;

protected:
    ~CDCSR_RAWSTREAM() = default;
};

class CDCSD_RAWSTREAM_IMP final : public dcsd_rawstream::CDCSD_RAWSTREAM {
public:
    // Call it before the first connection. The receiver must live longer than the dispatcher.
    void Register(const dico_serviceid::TSERVICEID& service, CDCSR_RAWSTREAM& receiver);

    // All receivers of the service get the stream, in the order of their registration. A service without receivers is not an
    // error.
    void DispatchStream(std::unique_ptr<rawstream::CRAWSTREAM> stream) override;

private:
    std::vector<std::pair<dico_serviceid::TSERVICEID, CDCSR_RAWSTREAM*>> resolvers_;
};

// The dispatcher that the listeners of this process use.
CDCSD_RAWSTREAM_IMP& Process_Dispatcher();

} // namespace dcsd_rawstream_imp
