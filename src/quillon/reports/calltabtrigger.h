// Table triggers: tell clients of every operation on a table for which they have registered.
//
// A client registers with the first message of a transaction, and gets the notices as further messages of that transaction. The
// trigger exists until the transaction ends, even if its table is deleted before. Notices are sent under the unit's lock. So
// `TAB_TRIGGER_INSTALLED` is always the first one, and no operation after the registration is missed.
#pragma once

#include <cstdint>
#include <set>

#include "client/dispatch/channel.h"
#include "messages/m-registertabtrigger/table_triggers.h"

namespace calltabtrigger {

using m::registertabtrigger::TTABOPERATION;

// Registers a trigger. Only the message-processing thread calls this. If the registration does not begin a lasting transaction,
// it is logged, and its transaction is aborted through the channel by which it came. The table need not be known.
void Register_Tab_Trigger(const unicom::TCOMCHANNELHANDLE& channel, const m::registertabtrigger::CREGISTERTABTRIGGER& message);

// Tells every trigger of the table. Any thread may call these.
void Execute_Operation(std::uint32_t table_id, TTABOPERATION operation);
inline void Table_Deleted(std::uint32_t table_id) { Execute_Operation(table_id, TTABOPERATION::TAB_DELETED); }

// Returns the ids of all tables that have a trigger.
std::set<std::uint32_t> Tables_With_Trigger();

// Tells the triggers of all tables that this process no longer does the work. They stay registered.
void Set_Passive_All();

} // namespace calltabtrigger
