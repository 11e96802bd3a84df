// The part of each open handle that only its worker uses: the statement, the buffers and the table's columns.
//
// Only the worker's thread creates, uses and destroys it, and always destroys it before the connection closes. What other
// threads need to know of a handle is in its shared record (handle_registry.h).
#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "quillon/nrstruct_sql/scripts/script_statement.h"
#include "quillon/state/browser_state.h"
#include "quillon/state/definitions.h"

namespace utility {

struct TREFRESHBATCH; // state/queued_request.h
struct TTRANSDETAIL;

using TREFRESHBATCHES = std::vector<std::shared_ptr<const TREFRESHBATCH>>;

struct TOPENHANDLE {
    std::shared_ptr<TTRANSDETAIL> Det;
    // The number of the connection's opening under which the handle was made, or last repaired. If the connection has another
    // number now, the work of a database transaction is lost. A statement has its own number.
    std::uint64_t opening = 0;

    std::unique_ptr<nrstruct_sql::TSCRIPTSTMT> script; // with the buffers of its parameters and columns
    std::shared_ptr<const TTABLECOLUMNS> columns;      // of the handle's table
    std::unique_ptr<TBROWSERSTATE> browser;            // also of a page connection

    // Of a browser, for its refreshes after changes of the table:
    std::int64_t renewed = 0;                 // when the last one began to read the rows; a reading of rt_util::Now()
    std::int64_t refreshed = 0;               // when its page was sent; of several at once, the first one
    client::TimeToCome last_refresh;          // when its page is written to the network
    std::weak_ptr<TREFRESHBATCHES> postponed; // what the refresh that waits until then will answer
};

class OpenHandles {
public:
    // An entry with the same id is replaced, and what it held is destroyed.
    TOPENHANDLE& open(std::shared_ptr<TTRANSDETAIL> handle, std::uint64_t opening);
    TOPENHANDLE* find(std::int32_t id); // null when there is none
    void close(std::int32_t id);
    void close_all();

    // Calls `visit(handle)` for all in ascending order of their ids.
    void iterate(auto&& visit) {
        for (auto& [id, handle] : handles_) visit(handle);
    }

    // Any thread may ask for the number.
    std::int32_t count() const { return count_; }

private:
    std::map<std::int32_t, TOPENHANDLE> handles_;
    std::atomic<std::int32_t> count_ = 0;
};

} // namespace utility
