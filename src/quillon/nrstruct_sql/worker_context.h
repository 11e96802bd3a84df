// What a thread hands to the operations of this layer: who repairs its connection, and for whom an operation works.
#pragma once

#include <cstdint>
#include <string>

namespace nrstruct_sql {

class Statement;

// Each thread that owns a connection has one.
class TWORKERCONTEXT {
public:
    // Asked after a failed call, while the connection's last error text names it. Probes the connection and, when it is broken,
    // closes and opens it again; true means that it did: all its statements are gone, and the operation starts again at its
    // allocation. `failed` is the statement of the call, empty when that was its allocation; the repair reports its diagnostics
    // by itself, unless `Quiet`.
    virtual bool repair(const Statement& failed) = 0;

    // The request being executed, as a line of every report; may be empty.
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
