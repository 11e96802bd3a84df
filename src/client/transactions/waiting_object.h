// An object that waits for the answers to its request; data_store_requests.h finds it, answer_delivery.h calls it.
#pragma once

#include "foundation/containers/data_store.h"
#include "messages/core/message.h"

namespace dstrans {

class CDS_TRANS : public datastore::CDSBASE {
public:
    // Runs on the message-processing thread. After its last answer the object removes its key.
    virtual void Handle_Message(const m::CMESSAGE& message) = 0;
};

} // namespace dstrans
