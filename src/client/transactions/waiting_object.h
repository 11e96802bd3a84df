// An object that waits for the answers to its request. data_store_requests.h finds the object, and answer_delivery.h calls it.
#pragma once

#include "foundation/containers/data_store.h"
#include "messages/core/message.h"

namespace dstrans {

class CDS_TRANS : public datastore::CDSBASE {
public:
    // Called on the message-processing thread. After the last answer, the object must remove its key.
    virtual void Handle_Message(const m::CMESSAGE& message) = 0;
};

} // namespace dstrans
