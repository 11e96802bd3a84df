// Table triggers: clients that want a notice of every operation on a table.
//
// A client registers with the first message of a transaction, and the notices are that transaction's further messages. The
// trigger ends with the transaction, and in no other way: it outlives its table, too. Notices are sent under the unit's lock,
// so `TAB_TRIGGER_INSTALLED` is always the first one, and no operation is lost between it and the registration.
#pragma once

#include <cstdint>

#include "client/dispatch/channel.h"
#include "messages/m-registertabtrigger/table_triggers.h"

namespace calltabtrigger {

using m::registertabtrigger::TTABOPERATION;

// On the message-processing thread. A registration that begins no lasting transaction is logged, and its transaction aborted
// through the channel that it came by. The table need not be known.
void Register_Tab_Trigger(const unicom::TCOMCHANNELHANDLE& channel, const m::registertabtrigger::CREGISTERTABTRIGGER& message);

// Tells every trigger of the table. Any thread may call these.
void Execute_Operation(std::uint32_t table_id, TTABOPERATION operation);
inline void Table_Deleted(std::uint32_t table_id) { Execute_Operation(table_id, TTABOPERATION::TAB_DELETED); }

// Tells the triggers of all tables that this process no longer does the work. They stay registered.
void Set_Passive_All();

} // namespace calltabtrigger
