// How a remote console and this process find each other, when the kernel asks for it: the process listens, or it calls.
//
//     process -> console   the transport and the stream's header    never with TLS; the service is STREAM_CONO_BOOTSTRAP
//     process -> console   ConnectId:u32                            that of the request
//
// What follows is the same for both ways: see messages/stream/observers.h. Both are for the message-processing thread.
#pragma once

#include "client/transactions/transaction_store.h"
#include "messages/messdc/connection_control.h"

namespace dico_bootstrap {

// The answer, but for its header. CSERROR for a port that cannot be had or does not exist, and for an unknown kind of port.
messdc::CMSGDC_STARTLISTEN_RESPONSE Start_Listen(const messdc::CMSGDC_STARTLISTEN_REQUEST& request);

// Calls the console on a thread of the small pool, and tells the requester, with this state of its transaction, whether that
// has worked.
void Queue_Cono_Bootstrap(transstore::data::TTRANSSTATE answer_state, const messdc::CMSGDC_CONNECT_REQUEST& request);

} // namespace dico_bootstrap
