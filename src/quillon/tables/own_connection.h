// A connection that one thread opens for one piece of work, beside those of the workers.
//
//     OwnConnection own(*database, "Periodic delete ", "<Periodic delete>");
//     if (own.open()) ExecDirect(text, own.con, own.caller());
//
// The connection is in no registry: no request gets it, it does not count towards any limit, no watchdog checks it, and its
// session works for no client. A statement waits for a lock for a minute at most: nobody would notice that it hangs, while
// other tables wait for their turn.
#pragma once

#include <atomic>
#include <chrono>
#include <memory>
#include <string>
#include <string_view>

#include "quillon/nrstruct_sql/connection.h"
#include "quillon/state/databases.h"

namespace utility {

inline std::atomic<std::chrono::seconds> longest_lock_wait = std::chrono::seconds(60); // only tests change it

class OwnConnection final : public nrstruct_sql::TWORKERCONTEXT {
public:
    // The connection is closed at first, and has the current settings of the database. The name of its session is `session`
    // followed by the data source. `purpose` says in reports what the connection is for.
    OwnConnection(TDBDETAIL& its_database, std::string_view session, std::string purpose);
    ~OwnConnection(); // closes
    OwnConnection(const OwnConnection&) = delete;
    OwnConnection& operator=(const OwnConnection&) = delete;

    TDBDETAIL& database;
    const std::shared_ptr<const TDBDEFINITION> definition;
    nrstruct_sql::TDBCONNECTION con;

    // Opens the connection, with one attempt. A failure is reported.
    bool open();

    nrstruct_sql::Caller caller() { return {.context = this}; }

    // Whether the connection was found broken. It is opened again only the first time.
    bool was_broken() const { return was_broken_; }

    // --- for the SQL layer
    bool repair(const nrstruct_sql::Statement& failed) override;
    std::string describe() const override { return "CONN:" + purpose_; }

private:
    const std::string purpose_;
    bool was_broken_ = false;
};

} // namespace utility
