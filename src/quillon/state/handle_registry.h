// The handles that clients hold: every logical connect, select, browser, page connection and database transaction, by the id
// that its client has chosen.
//
// An id is free for another handle as soon as its client has ended the handle. The worker closes that handle later, when it has
// finished the earlier requests. So the worker looks for its handles in its own table, never here.
//
//     if (const auto handle = Trans_Find2(request.Handle)) {
//         auto element = std::make_unique<TMSGQUEUEEL>(std::move(message));
//         element->handle = handle;
//         if (Queue_Request(*handle->con, element)) return;
//     }
//
// The record here contains what all threads may read. The statement, and all else that only the worker uses, is in the worker's
// own table (open_handles.h). While the action monitor is on, it records every operation on a handle.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/enumeration.h"
#include "client/connection/send.h"
#include "foundation/text/bounded_text.h"
#include "messages/m-db/requests.h"
#include "quillon/state/definitions.h"
#include "quillon/state/worker_record.h"

namespace utility {

ENUMERATION(THANDLEKIND, std::uint8_t,
            SQL_TABLE,       // a logical connect or select of a script, on a configured table,
            SQL_DATABASE,    // on a configured database,
            SQL_INDEPENDENT, // or by a connect string
            TRANSACTION,     // a database transaction
            TABLE,           // a logical connect on the rows of a table
            PAGE,            // a page connection of a script
            BROWSER)

// The name by which traces call the closing of a handle of this kind.
std::string_view Close_Label(THANDLEKIND kind);

// The properties of a handle that never change while it exists.
struct THANDLEFACTS {
    const std::int32_t id = 0;
    const THANDLEKIND kind = THANDLEKIND::SQL_DATABASE;
    // The database transaction that the handle works in: the id of its connection, which is above 0 only inside of one.
    const std::int32_t dbTransId = 0;
    const std::shared_ptr<TTABLEDETAIL> table = {}; // null for a database and a connect string
    const std::string name = {};                    // of what was opened; a connect string without its password
    const std::string comment = {};                 // of the request, as the next two
    const m::db::TOWNER owner = {};                 // on whose behalf the handle works
    const std::uint32_t user = 0;                   // of a browser: who has opened it
    const bool may_write = false;                   // as it was opened; ask `may_write_now` before a write
    const std::int64_t browser_mark = 0;            // of a browser that may edit its table: see `TTABLEDETAIL::browser`
};

struct TTRANSDETAIL : THANDLEFACTS {
    TTRANSDETAIL(const THANDLEFACTS& facts, std::shared_ptr<TCONDETAIL> its_con);

    const std::shared_ptr<TCONDETAIL> con;
    const std::int32_t kernel_connection = client::Request_Connection; // by which the request to open it came

    bool is_in_transaction() const { return kind != THANDLEKIND::TRANSACTION && dbTransId > 0; }
    // Whether the handle may write at this moment: the table's access right may have been taken away since it was opened.
    bool may_write_now() const;

    std::atomic<bool> Doomed = false;      // its client has ended it
    std::atomic<bool> bBindIn = false;     // its statement takes parameters
    std::atomic<bool> auto_refresh = true; // of a browser
    // Outside of database transactions: the browsers of the handle's table have not been told of its changes yet.
    std::atomic<bool> refresh_pending = false;
};

// Find a handle by its id. Null for an unknown id, and for a handle whose worker has ended. A `Doomed` handle is found until it
// is closed, or another one has its id. The two functions differ only in their traces: the first one is for the check before a
// handle is opened.
std::shared_ptr<TTRANSDETAIL> Trans_Find1(std::int32_t id);
std::shared_ptr<TTRANSDETAIL> Trans_Find2(std::int32_t id);

// Registers a new handle, and opens it in its worker's own table. Call this on the worker's thread. If the same connection has
// a handle with this id, the new one replaces it. Returns null and changes nothing when a client has a handle with this id on
// another connection, or when the id belongs to a database transaction of this connection and the new handle is none. The
// request is then refused with `OBJECT_ALLREADY_EXIST`.
//
// `request` is the one that opens the handle. If its client has ended the handle already, the handle is `Doomed` from the
// beginning, and needs no free id.
TOPENHANDLE* Trans_Insert_New(const std::shared_ptr<TTRANSDETAIL>& handle, const TMSGQUEUEEL* request = nullptr);

// The client has ended the handle. From now on its id is free, and so is the table that a browser has reserved for its edits.
// The same applies to all handles that work in a database transaction when it is ended. Returns false if the handle had been
// ended before; otherwise, the caller must queue its closing.
bool Trans_Doom(TTRANSDETAIL& handle);

// Removes the handle from the registry. Its worker closes it in its own table before or after that.
void Trans_Free(const TTRANSDETAIL& handle);

// The handles that `is_wanted` selects, in ascending order of their ids. `is_wanted` runs under the registry's lock and must
// only read. The caller works on the handles afterwards.
std::vector<std::shared_ptr<TTRANSDETAIL>> Trans_Apply(const std::function<bool(const TTRANSDETAIL&)>& is_wanted);

// The browsers of a table, in ascending order of their ids. Each write calls this, so it does not go through the other handles.
std::vector<std::shared_ptr<TTRANSDETAIL>> Trans_Browsers(std::uint32_t table_id);

// Returns the ids of all tables that have a browser.
std::set<std::uint32_t> Trans_Browser_Tables();

// --- the action monitor, by commands of an operator

void Monitor_Trans_Start(std::int32_t depth); // seconds for which a closed handle's history is kept
void Monitor_Trans_Stop();
void Monitor_Trans_Reset();
// Writes the history of one handle or, with 0, of all handles: into a new file or, without a file name, to the console. Returns
// false when the file cannot be written.
bool Monitor_Trans_Dump(std::int32_t id, std::string_view file_name);

} // namespace utility
