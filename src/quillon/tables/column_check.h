// The columns of a table as its database has them: read once for each definition, and compared with the structure.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "quillon/state/databases.h"
#include "quillon/state/definitions.h"
#include "quillon/worker/worker.h"

namespace utility {

enum class AskDatabase : bool { when_changed, always };

// The table's columns; null when the database cannot say them, with the reason as the thread's last SQL error. Earlier ones
// stay then, but the next check asks again. Columns that do not fit are logged. While the kernel has not defined the structure,
// there are no columns, and the database is not asked.
//
// The connection is one of that database, on the calling thread. A table that has moved to another one has no columns there: a
// request may have been on its way meanwhile.
std::shared_ptr<const TTABLECOLUMNS> Test_Table_Columns(TTABLEDETAIL& table, const TDBDETAIL& database,
                                                        nrstruct_sql::TDBCONNECTION& connection,
                                                        const nrstruct_sql::Caller& caller,
                                                        AskDatabase ask = AskDatabase::when_changed);

// Fills the slot `renew_columns` (worker/connection.h). The handle keeps the definitions that it was opened by.
bool Renew_Columns(WorkerConnection& worker, TOPENHANDLE& handle);

// Since the request was sent to this database.
bool Has_Moved(const TTABLEDETAIL& table, const TDBDETAIL& database);

// Why a table cannot be opened whose check has failed.
Refusal After_Failed_Check(const Worker& worker, const TTABLEDETAIL& table);

// The names of columns, each with a "," behind it.
struct TCOLUMNDIFFERENCES {
    std::string text = {};     // not of the kind `TEXT`, but texts in the database
    std::string number = {};   // numbers, but nothing like that in the database
    std::string missing = {};  // neither in the database nor among the optional ones
    std::string not_null = {}; // in the database only

    bool operator==(const TCOLUMNDIFFERENCES&) const = default;
};
TCOLUMNDIFFERENCES Compare_Table_Columns(const TTABLEDEFINITION& definition,
                                         std::span<const sqlrec32::TSTRUCTITEMDATA> structure,
                                         std::span<const nrstruct_sql::TCOLUMNDESCRIPT> descriptions);

} // namespace utility
