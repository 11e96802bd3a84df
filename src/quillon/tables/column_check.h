// The columns of a table as its database has them: read once for each definition, and compared with the structure.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "quillon/records/databases.h"
#include "quillon/records/definitions.h"
#include "quillon/worker/worker.h"

namespace utility {

enum class AskDatabase : bool { when_changed, always };

// The table's columns; null when the database cannot say them, with the reason as the thread's last SQL error. Earlier ones
// stay then, but the next check asks again. Columns that do not fit are logged. While the kernel has not defined the structure,
// there are no columns, and the database is not asked.
//
// The connection is one of that database, on the calling thread. What another database than the table's own says is not kept: a
// request may have been on its way while the table was moved.
std::shared_ptr<const TTABLECOLUMNS> Test_Table_Columns(TTABLEDETAIL& table, const TDBDETAIL& database,
                                                        nrstruct_sql::TDBCONNECTION& connection,
                                                        const nrstruct_sql::Caller& caller,
                                                        AskDatabase ask = AskDatabase::when_changed);

// Why a browser cannot show a table whose check has failed.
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
