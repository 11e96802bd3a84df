// Reads the columns of a table from its database, once for each definition, and compares them with the table's structure.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "quillon/state/databases.h"
#include "quillon/state/definitions.h"
#include "quillon/worker/worker.h"

namespace utility {

enum class AskDatabase : bool { when_changed, always };

// Returns the table's columns, or null when the database cannot name them; the thread's last SQL error has the reason then.
// Columns that were read earlier stay in that case, but the next check asks again. Columns that do not fit the structure are
// logged. While the kernel has not defined the structure, the table has no columns, and the database is not asked.
//
// The connection must belong to that database and to the calling thread. If the table has moved to another database while the
// request was on its way, it has no columns in this one.
std::shared_ptr<const TTABLECOLUMNS> Test_Table_Columns(TTABLEDETAIL& table, const TDBDETAIL& database,
                                                        nrstruct_sql::TDBCONNECTION& connection,
                                                        const nrstruct_sql::Caller& caller,
                                                        AskDatabase ask = AskDatabase::when_changed);

// The function for `renew_columns` (worker/connection.h). The handle keeps the definitions with which it was opened.
bool Renew_Columns(WorkerConnection& worker, TOPENHANDLE& handle);

// Whether the table has moved to another database since the request was sent to this one.
bool Has_Moved(const TTABLEDETAIL& table, const TDBDETAIL& database);

// The refusal of a request to open a table whose check has failed.
Refusal After_Failed_Check(const Worker& worker, const TTABLEDETAIL& table);

// The columns that do not fit, by the kind of the difference: their names, each with a "," after it. With a driver that
// `has_loose_types`, a column can contain any value, so `text` and `number` stay empty.
struct TCOLUMNDIFFERENCES {
    std::string text = {};     // not of the kind `TEXT`, but texts in the database
    std::string number = {};   // numbers, but nothing like that in the database
    std::string missing = {};  // neither in the database nor among the optional ones
    std::string not_null = {}; // in the database only

    bool operator==(const TCOLUMNDIFFERENCES&) const = default;
};
TCOLUMNDIFFERENCES Compare_Table_Columns(const TTABLEDEFINITION& definition,
                                         std::span<const sqlrec32::TSTRUCTITEMDATA> structure,
                                         std::span<const nrstruct_sql::TCOLUMNDESCRIPT> descriptions,
                                         const nrstruct_sql::DriverFacts& driver);

} // namespace utility
