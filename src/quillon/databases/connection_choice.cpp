#include "quillon/databases/connection_choice.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <tuple>
#include <utility>

#include "foundation/text/numbers/image.h"
#include "quillon/reports/log.h"
#include "quillon/state/db_log.h"
#include "quillon/state/queued_request.h"

namespace utility {

using mess32::TRESULTCODE;
using Connection = std::shared_ptr<TCONDETAIL>;

namespace {

// --- the present connections of a database; call these functions under its lock

using Load = std::tuple<bool, bool, std::int32_t, bool, bool, std::int64_t>;

struct Pool {
    std::int32_t count = 0;
    Connection free;         // the one that has been idle for the longest time
    Connection least_loaded; // the one with the least work, if none is free
    Load least_load = {};
};

struct Connections {
    Connection free_transactional;
    Pool pool;
    Pool browsers;
};

void offer_free(Connection& best, const Connection& con) {
    const auto age = [](const TCONDETAIL& each) { return std::pair(!each.queue.is_idle(), each.last_alive.load()); };
    if (!best || age(*con) < age(*best)) best = con;
}

// A connection with locked tables comes last, because the database refuses to use all other tables there. Before it come those
// whose requests are hanging.
Load load(const TCONDETAIL& con) {
    const bool is_busy = con.busy;
    return Load(con.lock_holder.load().has_value(), con.queue.is_hanging(), con.queue.length(), !con.queue.is_idle(), is_busy,
                is_busy ? 0 : con.last_alive.load());
}

void offer_loaded(Pool& pool, const Connection& con) {
    const Load own = load(*con);
    if (pool.least_loaded && own >= pool.least_load) return;
    pool.least_loaded = con;
    pool.least_load = own;
}

Connections survey(const TDBDETAIL& database) {
    Connections found;
    database.connects.Iterate([&](const CLOGCONNECT& element) {
        const Connection& con = element.Det;
        const TCONNECTSTATE state = con->state;
        const bool is_free = state == TCONNECTSTATE::AVAIL;
        if (!con->Task_NTC) {
            if (is_free) offer_free(found.free_transactional, con);
            return;
        }
        Pool& pool = con->IsBrowseConn ? found.browsers : found.pool;
        if (is_free) offer_free(pool.free, con);
        if (element.connect_id > 0) return;
        ++pool.count;
        if (state == TCONNECTSTATE::NORMAL) offer_loaded(pool, con);
    });
    return found;
}

// --- for database transactions

class TransactionChoice {
public:
    TransactionChoice(const std::shared_ptr<TDBDETAIL>& database, std::int32_t dbTransId, const std::string& creation_text)
        : database_(database), parameters_(database->definition.get()->parameters), id_(dbTransId),
          creation_text_(creation_text) {}

    TCHOSENCONNECTION choose() {
        const Connections found = survey(*database_);
        const std::string pool = number::image(found.pool.count), browsers = number::image(found.browsers.count);
        if (found.free_transactional) return take(found.free_transactional, "(Y1) got free TC");
        if (found.pool.free && found.pool.count > 1) {
            return take(found.pool.free, "(Y2) has" + pool + " NTC,reusing NTC con");
        }
        if (found.browsers.free && found.browsers.count > 1) {
            return take(found.browsers.free, "(Y6) has" + browsers + " browse NTC,reusing NTC con");
        }
        const auto count = static_cast<std::int64_t>(database_->connects.Count());
        const std::int32_t limit = parameters_.MAX;
        if (limit != 0 && found.pool.count == 0 && count + 1 >= limit) {
            trace("(Y5) has" + number::image(count) + " T cons,limit is" + number::image(limit) +
                  ",one is reserved for NTC,can't create new T con");
            return {.result = TRESULTCODE::QLN_MAX_CONNECTIONS};
        }
        trace("(Y3) has" + number::image(count) + " cons," + pool + " NTC,creating new TC");
        const auto created = CreateNewTDB_Task({.database = database_, .connect_id = id_, .creation_text = creation_text_},
                                               FirstConnect::by_first_request);
        if (!created) {
            trace("(Y4) has" + number::image(count) + " cons,limit is" + number::image(limit) + ",error creating new T con");
        }
        return created;
    }

private:
    // Reserves the connection for the transaction. If it belongs to a pool, it leaves the pool until the transaction has ended.
    TCHOSENCONNECTION take(const Connection& con, const std::string& text) {
        Change_Connect_Id(*con, id_);
        con->Task_NTC = false;
        con->IsBrowseConn = false;
        con->creation_text = creation_text_;
        trace(text + number::image(con->number));
        return {.con = con};
    }

    void trace(const std::string& text) const {
        if (parameters_.DEBUG) Db_Log_Database(*database_, text);
    }

    const std::shared_ptr<TDBDETAIL>& database_;
    const TDB_PARAMS parameters_;
    const std::int32_t id_;
    const std::string& creation_text_;
};

// --- for everything else

// The ways to get a connection, in the order in which they are tried. The last three are used when creating a new connection
// has failed. The traces contain these numbers, after "Z" for browsers and after "X" for other work.
enum Way : std::uint8_t {
    free_one,
    free_of_other_pool,
    free_transactional,
    new_one,
    loaded_one,
    none,
    loaded_instead,
    none_instead,
    loaded_of_other_pool,
};

using WayTexts = std::array<std::string_view, 9>;
constexpr WayTexts browser_texts = {"got free browser NTC",
                                    " browser NTC,reusing NTC con",
                                    " browser NTC,reusing T con",
                                    " browser NTC,creating new",
                                    " browser NTC,reusing con",
                                    " browser NTC,not found any good, hardpanic!",
                                    ",can't create browser NTC, reusing browser con",
                                    ",can't create NTC, not found any good, hardpanic!",
                                    ",can't create browser NTC, not found any browser (softpanic), reusing con"};
constexpr WayTexts pool_texts = {"got free NTC",
                                 " NTC,reusing browser NTC con",
                                 " NTC,reusing T con",
                                 " NTC,creating new",
                                 " NTC,reusing con",
                                 " NTC,not found any good, hardpanic!",
                                 ",can't create NTC, reusing con",
                                 ",can't create NTC, not found any good, hardpanic!",
                                 ",can't create NTC (softpanic), reusing browser con"};

class PoolChoice {
public:
    PoolChoice(const std::shared_ptr<TDBDETAIL>& database, std::int32_t browse_limit, const std::string& creation_text)
        : database_(database), parameters_(database->definition.get()->parameters), for_browser_(browse_limit > 0),
          limit_(for_browser_ ? browse_limit : parameters_.NTC), creation_text_(creation_text), found_(survey(*database)),
          own_(for_browser_ ? found_.browsers : found_.pool), other_(for_browser_ ? found_.pool : found_.browsers) {}

    TCHOSENCONNECTION choose() {
        const bool has_room = own_.count < limit_;
        if (own_.free) return take(free_one, own_.free);
        if (has_room && other_.free) return take_over(free_of_other_pool, other_.free);
        if (has_room && found_.free_transactional) {
            Change_Connect_Id(*found_.free_transactional, Unique_Pool_Key(*database_, found_.free_transactional->number));
            return take_over(free_transactional, found_.free_transactional);
        }
        if (has_room) return create();
        if (own_.least_loaded) return take(loaded_one, own_.least_loaded);
        return fail(none);
    }

private:
    TCHOSENCONNECTION create() {
        trace(new_one, nullptr);
        const auto created = CreateNewTDB_Task({.database = database_,
                                                .connect_id = Unique_Pool_Key(*database_, 0),
                                                .is_browse = for_browser_,
                                                .creation_text = creation_text_},
                                               FirstConnect::by_first_request);
        if (created) return created;
        if (own_.least_loaded) return take(loaded_instead, own_.least_loaded);
        if (other_.least_loaded) return take(loaded_of_other_pool, other_.least_loaded);
        return fail(none_instead);
    }

    TCHOSENCONNECTION take_over(Way way, const Connection& con) {
        con->Task_NTC = true;
        con->IsBrowseConn = for_browser_;
        return take(way, con);
    }

    TCHOSENCONNECTION take(Way way, const Connection& con) {
        trace(way, con.get());
        const bool stays_in_other_pool = way == loaded_of_other_pool;
        Check_Free_Connection_Flags(label(way), for_browser_ != stays_in_other_pool, *con);
        con->creation_text = creation_text_;
        return {.con = con};
    }

    TCHOSENCONNECTION fail(Way way) {
        log(way, nullptr);
        return {.result = TRESULTCODE::OTHER_ERROR};
    }

    std::string label(Way way) const { return std::string(for_browser_ ? "(Z" : "(X") + number::decimal(+way) + ")"; }

    void trace(Way way, const TCONDETAIL* con) const {
        if (parameters_.DEBUG) log(way, con);
    }

    void log(Way way, const TCONDETAIL* con) const {
        std::string text = label(way) + " ";
        if (way > none) {
            text += "has" + number::image(database_->connects.Count()) + " cons,limit is" + number::image(parameters_.MAX);
        } else if (way > free_one) {
            text += "has" + number::image(own_.count) + "/" + number::decimal(limit_);
        }
        text += (for_browser_ ? browser_texts : pool_texts)[way];
        if (con) text += number::image(con->number);
        Db_Log_Database(*database_, text);
    }

    const std::shared_ptr<TDBDETAIL>& database_;
    const TDB_PARAMS parameters_;
    const bool for_browser_;
    const std::int32_t limit_;
    const std::string& creation_text_;
    const Connections found_;
    const Pool& own_;
    const Pool& other_;
};

// --- independent connections

// Under the lock.
Connection free_independent(const TDBDETAIL& database, std::string_view connect_string) {
    Connection best;
    database.connects.Iterate([&](const CLOGCONNECT& element) {
        const bool fits = element.Det->state == TCONNECTSTATE::AVAIL && element.Det->connect_string == connect_string;
        if (fits) offer_free(best, element.Det);
    });
    return best;
}

} // namespace

TCHOSENCONNECTION XGetMyConnect(const std::shared_ptr<TDBDETAIL>& database, std::int32_t dbTransId, MayCreate may_create,
                                const std::string& creation_text) {
    const TCHOSENCONNECTION no_transaction{.result = TRESULTCODE::QLN_SEQUENCE_ERROR};
    if (dbTransId <= 0) { // the connections in the pools have negative ids
        Db_Log_Database(*database, "(Y6) XGetMyConnect was called with DBTransactId=" + number::decimal(dbTransId));
        return no_transaction;
    }
    const synchro::Guard guard(database->lock);
    const CLOGCONNECT* const known = database->connects.Get(dbTransId);
    if (may_create == MayCreate::yes) {
        if (!known) return TransactionChoice(database, dbTransId, creation_text).choose();
        known->Det->creation_text = creation_text;
        return {.con = known->Det};
    }
    if (known && known->Det->state != TCONNECTSTATE::AVAIL) return {.con = known->Det}; // an idle one has no transaction
    Db_Log_Database(*database, "(Y7) XGetMyConnect: Mismatch transaction and database connection");
    return no_transaction;
}

TCHOSENCONNECTION Get_Free_Connection(const std::shared_ptr<TDBDETAIL>& database, std::int32_t browse_limit,
                                      const std::string& creation_text) {
    const synchro::Guard guard(database->lock);
    return PoolChoice(database, browse_limit, creation_text).choose();
}

TCHOSENCONNECTION Get_Independent_Connection(std::string_view connect_string, std::int32_t TransactId,
                                             const std::string& creation_text) {
    const std::shared_ptr<TDBDETAIL>& database = Independent_Db();
    const synchro::Guard guard(database->lock);
    if (const Connection con = free_independent(*database, connect_string)) {
        if (TransactId == 0 || !Change_Connect_Id(*con, TransactId)) {
            Change_Connect_Id(*con, Unique_Pool_Key(*database, con->number));
        }
        con->creation_text = creation_text;
        return {.con = con};
    }
    const bool is_free = TransactId != 0 && !database->connects.Get(TransactId);
    TCHOSENCONNECTION created = CreateNewTDB_Task({.database = database,
                                                   .connect_id = is_free ? TransactId : Unique_Pool_Key(*database, 0),
                                                   .creation_text = creation_text,
                                                   .connect_string = std::string(connect_string)},
                                                  FirstConnect::by_first_request);
    if (!created) created.result = TRESULTCODE::OTHER_ERROR;
    return created;
}

std::vector<TENDEDOPENING> End_Openings(const std::function<bool(const TMSGQUEUEEL&)>& is_wanted) {
    std::vector<TENDEDOPENING> ended;
    std::vector<std::unique_ptr<TMSGQUEUEEL>> withdrawn; // answered after the locks have been released
    const auto look_in = [&](const std::shared_ptr<TDBDETAIL>& database) {
        const synchro::Guard guard(database->lock);
        database->connects.Iterate([&](const CLOGCONNECT& element) {
            for (const std::int32_t id : element.Det->queue.end_openings(is_wanted, withdrawn))
                ended.push_back({element.Det, id});
        });
    };
    look_in(Independent_Db());
    databases().Iterate([&](const CDB_CONNECTOBJ& element) { look_in(element.Det); });
    for (const auto& request : withdrawn) Refuse(*request, {});
    return ended;
}

} // namespace utility
