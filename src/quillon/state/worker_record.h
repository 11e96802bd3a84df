// The record of one connection and its worker thread.
//
// The worker thread, the registry of the database and the handles on the connection share this record. Only the worker thread
// uses the connection itself. Other threads read only what is constant or atomic. Who the connection is for changes only under
// the database's lock, so two threads never give one connection to two clients.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/text/bounded_text.h"
#include "quillon/nrstruct_sql/connection.h"
#include "quillon/state/connection_state.h"
#include "quillon/state/databases.h"
#include "quillon/state/open_handles.h"
#include "quillon/state/parameters.h"
#include "quillon/state/request_queue.h"

namespace utility {

struct TNEWCONNECTION {
    std::shared_ptr<TDBDETAIL> database;
    std::int32_t number = 0; // of the worker; unique in its database while it lives
    std::int32_t connect_id = 0;
    bool is_browse = false;
    std::string creation_text = {};  // who has asked for it
    std::string connect_string = {}; // of an independent connection
};

// In seconds: the offset from UTC, and what is added in summer.
struct TTIMEZONE {
    std::int64_t offset = 0;
    std::int64_t summer_shift = 0;
    bool operator==(const TTIMEZONE&) const = default;
};

struct TCONDETAIL : nrstruct_sql::TDBCONNECTION {
    // Its name is "con 5:", or "DSN=source:" for an independent connection. Throws a LENGTH_ERROR for a connect string that is
    // too long or cannot be parsed.
    explicit TCONDETAIL(TNEWCONNECTION data);
    ~TCONDETAIL();

    const std::shared_ptr<TDBDETAIL> database;
    const std::int32_t number;

    // --- of an independent connection
    const krvu::sbutf8::BOUNDED_200 connect_string;
    const std::optional<TCONNECT_OPTIONS> own_options;
    bool is_independent() const { return own_options.has_value(); }

    // The settings and the login by the database's current definition or, for an independent connection, by its connect string.
    TDB_PARAMS parameters() const;
    TLOGIN login() const;

    // --- changed under the database's lock
    std::atomic<std::int32_t> connect_id;
    std::atomic<TCONNECTSTATE> state = TCONNECTSTATE::INIT; // by the operations of connection_state.h alone
    // The connection works outside of database transactions. At the beginning of each request, its thread sets `auto_commit` to
    // this value.
    std::atomic<bool> Task_NTC;
    std::atomic<bool> IsBrowseConn; // and for browsers
    std::string creation_text;      // read under the lock, too
    RequestQueue queue{*this};      // the way to the thread

    // --- for those who watch the thread. Times are readings of rt_util::Now(), 0 for none.
    std::atomic<bool> busy = false;           // executes a request
    std::atomic<bool> is_waiting = false;     // see `IdleWait`
    std::atomic<std::int64_t> last_alive = 0; // a sign of life; while it is busy, the beginning of the request
    std::atomic<std::int64_t> idle_since = 0;
    std::atomic<std::int32_t> time_outs = 0;              // that the watchdog has found in a row
    std::atomic<std::optional<std::int32_t>> lock_holder; // the handle that has executed a LOCK TABLES

    // --- of the thread alone
    OpenHandles handles;
    std::set<std::uint32_t> changed_tables; // by its database transaction since the last commit, which refreshes them
    std::string comment;                    // of the request that is executed
    std::int64_t waited_for_network = 0;    // nanoseconds of this request that are no work of the database
    TTIMEZONE zone;                         // of the database's times, for this request
};

// Gives the connection the settings of its database: the name, `DEBUG`, and how times are stored.
void Take_Settings(nrstruct_sql::TDBCONNECTION& connection, const TDBDEFINITION& definition);

// Marks the time in which a worker thread waits for a request or for its next attempt. It gives a sign of life at the beginning
// and at the end, and in between no watchdog reports the thread as hanging.
class [[nodiscard]] IdleWait {
public:
    explicit IdleWait(TCONDETAIL& con);
    ~IdleWait();
    IdleWait(const IdleWait&) = delete;
    IdleWait& operator=(const IdleWait&) = delete;

private:
    TCONDETAIL& con_;
};

// The thread has taken a request. It is busy now, and the connection gets the current settings of its database.
void Begin_Request(TCONDETAIL& con);

// The thread has finished its request. It is idle, and its positions are cleared.
void Reset_Request_State(TCONDETAIL& con);

// Says for whom the thread works. This is the comment of its request or, if there is none, the text of the one who has created
// the connection.
std::string Connection_Text(TCONDETAIL& con);

// The table in which a database session finds the parameters of the client that it works for.
inline constexpr std::string_view process_params_table = "Norda_PROCESS_PARAMS";
std::string Db_Context_Prefix(const TCONDETAIL& con); // of lines about it

// Ends the connection. Call this on its thread, before the connection is closed. It removes the connection from the database's
// registry and destroys its handles. New requests are not accepted any more, and those that still wait are refused with
// `QLN_OFF`.
void End_Worker(TCONDETAIL& con);

} // namespace utility
