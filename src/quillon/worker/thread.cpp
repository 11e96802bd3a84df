#include "quillon/worker/thread.h"

#include <algorithm>
#include <limits>
#include <string>
#include <utility>

#include "console/hub/hub.h"
#include "foundation/clocks/elapsed_time.h"
#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/connection.h"
#include "quillon/reports/connection_count.h"
#include "quillon/reports/log.h"
#include "quillon/state/db_log.h"
#include "quillon/state/process_state.h"
#include "quillon/worker/worker.h"

namespace utility {

namespace {

class WorkerThread {
public:
    explicit WorkerThread(std::shared_ptr<TCONDETAIL> con) : worker_(std::move(con)), con_(worker_.con) {}

    void run(FirstConnect first_connect) {
        con_.idle_since = rt_util::Now();
        if (con_.debug) Log_Request_Error(con_, "beginning");
        const std::string text = "<Preinit" + number::image(con_.number) + ">";
        if (first_connect == FirstConnect::by_first_request || worker_.Connect_With_Retries(Attempts::several, text)) {
            while (serve()) {
            }
        } else {
            Log_Request_Error(con_, "error connecting to database, exiting..");
        }
        end();
    }

private:
    // Returns null if no request has arrived in time.
    std::unique_ptr<TMSGQUEUEEL> next_request() {
        const IdleWait waiting(con_);
        return con_.queue.next(Wait_Time(con_));
    }

    // Waits for a request and executes it. Returns false when the thread must end.
    bool serve() {
        const auto request = next_request();
        worker_.Recheck_Connection(!request);
        worker_.Follow_Database(request.get());
        if (!request) return stays_idle();
        if (worker_.is_off()) {
            worker_.refuse_off(*request);
            Note_Served(con_);
            return true;
        }
        worker_.execute(*request);
        worker_.After_Request();
        last_contact_ = rt_util::Now();
        return true;
    }

    bool stays_idle() {
        const TDB_PARAMS parameters = con_.parameters();
        if (parameters.OFF) return false;
        worker_.vacuum_if_due();
        if (parameters.EO > 0 && con_.opening != 0 && rt_util::Seconds_Since(last_contact_) >= parameters.EO * 60.0) {
            worker_.EmptyOperation();
            last_contact_ = rt_util::Now();
            if (con_.broken) {
                worker_.After_Request();
                return true;
            }
        }
        return con_.handles.count() != 0 || stays_unused(parameters);
    }

    // Called when the connection has no handles. Returns false if its idle time is over and it must end. Until then, a
    // connection that was used for a database transaction becomes available for all work again.
    bool stays_unused(const TDB_PARAMS& parameters) {
        const bool is_due =
            !is_permanent(con_) && parameters.CLOSE >= 0 && rt_util::Seconds_Since(con_.idle_since) >= parameters.CLOSE;
        if (!con_.auto_commit) { // checking the connection may have begun a transaction
            Rollback(con_);
            worker_.set_context(TCONTEXTKIND::ROLLBACK, con_.connect_id, {});
        }
        return Note_Unused(con_, is_due);
    }

    void end() {
        End_Worker(con_);
        Send_Connection_Count(*con_.database);
        commit_pending_changes(con_); // clients were told that these changes have succeeded
        Rollback(con_);
        CloseDatabase(con_, false);
        if (con_.debug) cono::Put_Line(std::string(con_.name) + "ended", cono::Line_Kind::D);
    }

    Worker worker_;
    TCONDETAIL& con_;
    std::int64_t last_contact_ = rt_util::Now(); // the last time when the database was used
};

} // namespace

std::int32_t Wait_Time(const TCONDETAIL& con) {
    const std::int64_t period = Watchdog_Period;
    std::int64_t time = std::int64_t{con.parameters().CLOSE} * 1000;
    if (is_permanent(con)) time = period * 500;
    if (time < 0 || time > period * 1000) time = period * 990;
    return time == 0 ? 500 : static_cast<std::int32_t>(std::min<std::int64_t>(time, std::numeric_limits<std::int32_t>::max()));
}

platform::Thread Start_Worker(std::shared_ptr<TCONDETAIL> con, FirstConnect first_connect) {
    constexpr std::size_t stack_size = 12'000'000;
    return {"tdb_task", stack_size, [shared_con = std::move(con), first_connect]() mutable {
                const std::string place = std::string(shared_con->name) + " fatal error";
                try {
                    WorkerThread(std::move(shared_con)).run(first_connect);
                } catch (...) {
                    platform::report_escape(place);
                }
            }};
}

} // namespace utility
