// The contexts of clients: named parameters that the database sessions carry while they work for them (session_context.h).
//
// The first declaration of an owner begins a transaction, and the context lives as long as that. Later ones stand outside of
// transactions and change the parameters. Nobody is answered, and nobody waits for a worker.
#pragma once

#include <memory>

#include "client/dispatch/channel.h"
#include "messages/m-db/requests.h"
#include "quillon/worker/session_context.h"

namespace dbctx {

// On the message-processing thread. A declaration that breaks the rule above is logged and changes nothing; a transaction that
// it has begun is aborted through the channel that it came by.
void Handle_Set_Params(const unicom::TCOMCHANNELHANDLE& channel, const m::db::CDBCTX_SETPARAMS& declaration);

// From any thread; null when the owner has none. Names are in capitals.
std::shared_ptr<const utility::TCLIENTCONTEXT> Find_Context(const m::db::TOWNER& owner);

} // namespace dbctx
