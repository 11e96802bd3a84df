// Tells the browsers and the triggers of a table that its rows have changed.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "messages/records/shared_records.h"
#include "quillon/state/definitions.h"

namespace utility {

struct TCONDETAIL;
struct TREFRESHBATCH; // state/queued_request.h
struct TTRANSDETAIL;

struct TREFRESHPAR {
    std::uint32_t table_id = 0;
    std::string Comment = {};
    std::uint32_t user = 0;      // only the browsers that this one has opened; 0: all
    bool refreshed = false;      // on request, or after a change of definitions; else the rows were changed
    std::int32_t TransactId = 0; // who is answered when all browsers are refreshed; 0: nobody
    std::uint32_t priority = mess32::THEADER::default_priority; // of that answer
};

// Queues a refresh to every browser of the table that wants them, and tells the table's triggers. Returns the number of the
// browsers.
std::int32_t Refresh_Table(const TREFRESHPAR& refresh);

// Queues a refresh to one browser. Returns false if the browser's worker has just ended.
bool Forward_Refresh(const std::shared_ptr<TTRANSDETAIL>& browser, const std::shared_ptr<const TREFRESHBATCH>& batch);

// Refreshes all tables after a change of definitions. Only those with a browser or a trigger need it.
void Refresh_All_Tables(const std::string& Comment);

struct TCOMMITREFRESH {
    std::int32_t tables = 0;
    std::int32_t refreshes = 0;
};
// Refreshes each table that the database transaction has changed since its last commit. Call this after a commit, on the
// connection's thread.
TCOMMITREFRESH Refresh_After_Commit(TCONDETAIL& con, const std::string& Comment);

// Refreshes the table of a handle if its browsers have not been told of the handle's changes yet. Call this when a handle
// outside of database transactions is closed. Returns the number of the browsers.
std::int32_t Refresh_After_End(const TTRANSDETAIL& handle);

} // namespace utility
