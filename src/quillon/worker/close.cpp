#include "quillon/worker/close.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/select_statement.h"
#include "quillon/reports/refresh.h"
#include "quillon/state/db_log.h"
#include "quillon/state/worker_position.h"

namespace utility {

namespace {

class Closing {
public:
    Closing(WorkerConnection& worker, std::shared_ptr<TTRANSDETAIL> handle, bool is_traced)
        : worker_(worker), con_(worker.con), handle_(std::move(handle)), label_(Close_Label(handle_->kind)),
          is_traced_(is_traced) {}

    void run() {
        at(0);
        if (is_traced_) trace(" BEG" + number::image(handle_->id));
        commit_pending_change();
        if (handle_->kind == THANDLEKIND::TRANSACTION) {
            end_transaction();
        } else {
            end_handle(*handle_, con_.is_independent() ? 2 : 6);
            if (con_.is_independent() && con_.handles.count() == 0) roll_back(4);
            refresh_others();
        }
        release_table_locks();
        if (is_traced_) trace(" END");
    }

private:
    void at(int number) const { con_.utility_position = U_ENDOFTRANSACTION(number); }
    void trace(const std::string& text) const { Db_Trace(con_, label_ + text); }

    void commit_pending_change() const {
        if (!con_.auto_commit || !con_.transaction.commit_pending) return;
        at(1);
        if (!Commit(con_)) trace(" BEG - COMMIT FAILED " + number::image(handle_->id));
        at(2);
    }

    // `position` is the first of three position codes.
    void end_handle(const TTRANSDETAIL& handle, int position) const {
        if (TOPENHANDLE* const open = con_.handles.find(handle.id)) {
            at(position);
            if (open->browser) FreeSelectStmt(con_, std::move(open->browser->select));
            at(position + 1);
            open->script.reset();
            at(position + 2);
        }
        Trans_Free(handle);
        con_.handles.close(handle.id);
    }

    void roll_back(int position) const {
        at(position);
        worker_.set_context(TCONTEXTKIND::TRANS_CLOSE, *handle_);
        Rollback(con_);
        at(position + 1);
    }

    void end_transaction() const {
        roll_back(9);
        trace_sql(con_, "Trans Close, auto rollback:" + handle_->comment);
        std::vector<std::shared_ptr<TTRANSDETAIL>> members; // everything else on this connection
        con_.handles.iterate([&](const TOPENHANDLE& open) {
            if (open.Det != handle_) members.push_back(open.Det);
        });
        for (const auto& member : members) {
            end_handle(*member, 11);
            trace(" killing trans" + number::image(member->id));
        }
        end_handle(*handle_, 6);
        con_.changed_tables.clear();
        at(14);
    }

    // Ends the locks of a LOCK TABLES when the handle that has taken them is closed. Otherwise, all others would wait for a
    // client that has forgotten its locks, or is gone. The release commits, so it is put off while other handles can have work
    // in this session that is not committed.
    void release_table_locks() const {
        const std::optional<std::int32_t> holder = con_.lock_holder;
        if (!holder || con_.handles.find(*holder)) return;
        const bool is_shared = con_.Task_NTC && !con_.is_independent();
        if (con_.handles.count() > 0 && !is_shared) return;
        con_.lock_holder = std::nullopt;
        if (Is_Not_Open(con_)) return;
        nrstruct_sql::Exec_Direct_Once(con_, "UNLOCK TABLES");
        Rollback(con_);
    }

    void refresh_others() const {
        at(15);
        const std::int32_t refreshes = Refresh_After_End(*handle_);
        at(16);
        if (refreshes > 0) trace(" triggered" + number::image(refreshes) + " refresh(s)");
    }

    WorkerConnection& worker_;
    TCONDETAIL& con_;
    const std::shared_ptr<TTRANSDETAIL> handle_;
    const std::string label_;
    const bool is_traced_;
};

} // namespace

void Close_Transaction(WorkerConnection& worker, std::int32_t handle_id, bool is_traced) {
    Trans_Find2(handle_id); // this call only writes its trace: another handle may have the id by now
    const TOPENHANDLE* const open = worker.con.handles.find(handle_id);
    if (!open) {
        Db_Trace(worker.con, " panic2: transaction " + number::image(handle_id) + " not found, cannot close!");
        return;
    }
    Closing(worker, open->Det, is_traced).run();
}

} // namespace utility
