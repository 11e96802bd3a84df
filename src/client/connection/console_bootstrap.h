// Connects a remote console and this process when the kernel asks for it. Either the process listens for the console, or it
// connects to the console. If the process connects, it first sends:
//
//     process -> console   the transport and the stream's header    never with TLS; the service is STREAM_CONO_BOOTSTRAP
//     process -> console   ConnectId:u32                            that of the request
//
// After that, both cases use the same protocol: see messages/stream/observers.h. Call these functions on the message-processing
// thread.
#pragma once

#include "client/transactions/transaction_store.h"
#include "messages/messdc/connection_control.h"

namespace dico_bootstrap {

// Opens the port and returns the answer, without its header. The answer contains CSERROR if the port does not exist or cannot
// be opened, or if the kind of port is unknown.
messdc::CMSGDC_STARTLISTEN_RESPONSE Start_Listen(const messdc::CMSGDC_STARTLISTEN_REQUEST& request);

// Connects to the console on a thread of the small pool. Then sends the result to the process that has asked for it;
// `answer_state` is the state of the transaction for the header of that message. A silent console is given up after the same
// time as a silent kernel.
void Queue_Cono_Bootstrap(transstore::data::TTRANSSTATE answer_state, const messdc::CMSGDC_CONNECT_REQUEST& request);

} // namespace dico_bootstrap
