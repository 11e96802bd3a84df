// The second step of a raw connection: its peer names a service once more, and the receivers of that service get the stream.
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
    // A stream that no receiver keeps is closed.
    virtual void Receive_Stream(const std::shared_ptr<rawstream::CRAWSTREAM>& stream) = 0;

protected:
    ~CDCSR_RAWSTREAM() = default;
};

class CDCSD_RAWSTREAM_IMP final : public dcsd_rawstream::CDCSD_RAWSTREAM {
public:
    // Before the first connection. The receiver must outlive the dispatcher.
    void Register(const dico_serviceid::TSERVICEID& service, CDCSR_RAWSTREAM& receiver);

    // All receivers of the service get the stream, in the order of their registration. A service without any is no error.
    void DispatchStream(std::unique_ptr<rawstream::CRAWSTREAM> stream) override;

private:
    std::vector<std::pair<dico_serviceid::TSERVICEID, CDCSR_RAWSTREAM*>> resolvers_;
};

// The one behind the listeners of this process.
CDCSD_RAWSTREAM_IMP& Process_Dispatcher();

} // namespace dcsd_rawstream_imp
