// Tells the database session for which client it works.
//
// A client can declare named parameters for its work, its context. Before an operation the worker writes those of the
// operation's owner into the table `process_params_table` of its session, where triggers, views and procedures of the database
// find them.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "base/enumeration.h"
#include "messages/m-db/requests.h"
#include "quillon/state/worker_record.h"

namespace utility {

// What the session is going to do. The first values are for the worker's own work. Those that begin with PG are for browsers
// and page connections.
ENUMERATION(TCONTEXTKIND, std::uint8_t, UNDEF, INTERNAL_INIT, ERR_HND, ERR_HND_CS, ROLLBACK, TRANS_CLOSE, PG_INITIALIZE,
            DB_CONNECT, PG_CONNECT, SQL_CONNECT, SQL_CONNECT_CS, SQL_SELECT, SQL_SELECT_CS, DB_TRANS_OPEN, DBS_READ, DBS_INSERT,
            DBS_UPDATE, DBS_DELETE, DBS_INSUPD, DBS_READ_BLOB, DBS_UPDATE_BLOB, SQL_EXEC_DIRECT, SQL_EXEC_PROC, SQL_PREPARE,
            SQL_BINDIN, SQL_FETCH, DB_READ, DB_INSERT, DB_UPDATE, DB_DELETE, DB_INSUPD, DB_READ_BLOB, DB_UPDATE_BLOB,
            PG_PREV_LST, PG_NEXT_LST, PG_CLOSE_LST, PG_TOP_LST, PG_END_LST, PG_PAGE_LST, PG_REFRESH_LST, PG_REFRESH_ALL_LST,
            PG_REC_UPDATE, PG_REC_DELETE, PG_REC_INSERT, PG_READ, PG_INSERT, PG_UPDATE, PG_DELETE, PG_REFRESH_TABLE)

// How traces and logs name an owner's context.
std::string tag_of(const m::db::TOWNER& owner);

// A client's parameters by their names. It never changes: a new one takes its place.
struct TCLIENTCONTEXT {
    std::int32_t version = 0; // for traces
    std::map<std::string, std::string> parameters;
};

// The debug categories DBG.QUILLON.DBCTX and DBG.QUILLON.DBCTX.CSV; registered at start.
struct ContextCategories {
    std::int32_t details = 0;
    std::int32_t csv = 0;
};
inline ContextCategories context_categories;
void Register_Context_Categories();

// How long a session keeps its table before it is vacuumed. Only tests change it.
inline std::atomic<std::chrono::seconds> vacuum_period = std::chrono::seconds(3600);

// What one worker knows about the table `process_params_table` of its session.
class SessionContext {
public:
    using Context = std::shared_ptr<const TCLIENTCONTEXT>;

    // Writes the owner's parameters into the table, unless they are there already. `context` is null if there are none. The
    // handle is for the trace. A database that cannot have the table, or cannot store a parameter, works without it. But if
    // this returns false, the table may have the parameters of another client, and the session must not be used any more.
    [[nodiscard]] bool Set_Db_Context(TCONDETAIL& con, std::int32_t handle, TCONTEXTKIND kind, const m::db::TOWNER& owner,
                                      const Context& context);

    // PostgreSQL never vacuums a temporary table by itself. Without that, each change of client makes the table larger. And as
    // long as the session exists, the server must keep the numbers of all transactions since the table was made. When it has no
    // more numbers, it refuses all changes, in all its databases. So the session must vacuum its table now and then.
    bool needs_vacuum(const TCONDETAIL& con) const;
    // Call this only while no transaction is open: inside one, the statement would fail and end the transaction.
    void vacuum(TCONDETAIL& con);

    const m::db::TOWNER& owner() const { return owner_; }

    // What has become of a statement, the worst last.
    enum class Result : std::uint8_t {
        done,
        refused,     // and it would be refused again
        read_only,   // refused as long as the session can only read, for example because its server is a standby
        interrupted, // for a reason from outside, for example because an operator has cancelled it
    };

private:
    void begin_session(const TCONDETAIL& con);
    std::int32_t version_in_table(const m::db::TOWNER& owner) const;
    bool update(TCONDETAIL& con, TCONTEXTKIND kind, const Context& context, std::string& trace);
    Result rewrite(TCONDETAIL& con, const Context& context, bool commits, std::string& shown);
    Result empty_table(TCONDETAIL& con);
    bool stays_read_only(TCONDETAIL& con);
    bool commit(TCONDETAIL& con) const;

    m::db::TOWNER owner_;
    std::uint64_t opening_ = 0;      // of the connection
    Context written_;                // what was written last; null after an emptying
    bool is_known_ = true;           // whether the table has that still: nobody knows after a rollback
    bool rows_may_be_there_ = false; // until an emptying has been committed
    bool is_possible_ = true;        // false after the database has refused to create the table
    std::int64_t read_only_ = 0;     // when this was the reason why there is no table; otherwise 0
    std::int64_t vacuumed_ = 0;      // a reading of rt_util::Now(); 0 while there is no table
    std::int32_t emptyings_ = 0;     // since then
};

} // namespace utility
