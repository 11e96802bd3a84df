// What a thread passes to the operations of this layer: who repairs its connection, and for whom an operation works.
#pragma once

#include <cstdint>
#include <string>

namespace nrstruct_sql {

class Statement;

// Repairs a thread's connection and describes its request. Each thread that owns a connection has one.
class TWORKERCONTEXT {
public:
    // Called after a failed ODBC call. Tests the connection and, if it is broken, closes and opens it again. Returns true if it
    // has done so: then all statements of the connection are lost, and the operation must start again by allocating its
    // statement. `failed` is the statement of the call; it is empty if its allocation has failed. The repair reports the
    // diagnostics itself, unless `Quiet` is set.
    virtual bool repair(const Statement& failed) = 0;

    // Describes the current request, as a line of every report. The text may be empty.
    virtual std::string describe() const = 0;

    bool Quiet = false;

protected:
    ~TWORKERCONTEXT() = default;
};

// For whom an operation works.
struct Caller {
    TWORKERCONTEXT* context = nullptr; // null: nobody repairs, and reports have no line about the request
    bool debug_message = false;        // whether the requester gets the reports, too
    std::int32_t requester = 0;        // the id that the requester knows its request by
};

} // namespace nrstruct_sql
