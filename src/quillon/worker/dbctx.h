// Keeps the contexts of clients. A context is a set of named parameters that a client declares; each database session carries
// them while it works for this client (session_context.h).
//
// An owner's first declaration begins a message transaction, and the context exists until that transaction ends. Later
// declarations come outside of transactions, and change the parameters. A declaration gets no answer, and waits for no worker.
#pragma once

#include <memory>

#include "client/dispatch/channel.h"
#include "messages/m-db/requests.h"
#include "quillon/state/queued_request.h"
#include "quillon/worker/session_context.h"

namespace dbctx {

// Handles a declaration. Only the message-processing thread calls this. A declaration that breaks the rule above is logged and
// changes nothing. If it has begun a transaction, this is aborted through the channel by which it came.
void Handle_Set_Params(const unicom::TCOMCHANNELHANDLE& channel, const m::db::CDBCTX_SETPARAMS& declaration);

// The context of an owner, with the names in capitals; null when the owner has none. Any thread may call this.
std::shared_ptr<const utility::TCLIENTCONTEXT> Find_Context(const m::db::TOWNER& owner);
// The same for a request that its owner has just sent. The request keeps it until it is executed.
utility::SentContext Context_Now(const m::db::TOWNER& owner);

} // namespace dbctx
