// Definitions of databases and of the tables in them, as the kernel sends them.
#pragma once

#include "messages/m/roots.h"

namespace m::d {

struct CDB_CONNECTDEFMSG : COBJDESCRIPT {
    sqlrec32::TDBCONNECTDATA connection;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(connection);
    }
    bool operator==(const CDB_CONNECTDEFMSG&) const = default;
};

struct CDB_TABLEMSG : COBJDESCRIPT {
    sqlrec32::TDBTABLEDATA table;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(table);
    }
    bool operator==(const CDB_TABLEMSG&) const = default;
};

void register_database();

} // namespace m::d
