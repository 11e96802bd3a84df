// Opens logical connects. A logical connect is a handle by which a client works on the rows of a table.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "quillon/worker/worker.h"

namespace utility {

struct TTABLECONNECT {
    TCONTEXTKIND kind = TCONTEXTKIND::DB_CONNECT;
    std::int32_t id = 0; // of the handle
    m::db::TOWNER owner = {};
    std::uint8_t accessMode = 1; // 2 or more asks for writing
    std::string description = {};
};

struct TOPENEDTABLE {
    TOPENHANDLE* handle = nullptr;                        // null: the connect has failed
    mess32::TRESULTCODE result = mess32::TRESULTCODE::OK; // and why
};

// Makes the connection usable, and opens the handle with the table's columns. The handle has no columns if the kernel has not
// defined the table's structure.
TOPENEDTABLE Open_Table_Connect(Worker& worker, const std::shared_ptr<TTABLEDETAIL>& table, const TTABLECONNECT& connect);

} // namespace utility
