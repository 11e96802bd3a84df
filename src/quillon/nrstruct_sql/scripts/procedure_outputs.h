// The outputs of a procedure, for a driver that `misplaces_outputs`.
//
// That driver writes times beyond their buffer and texts in the wrong encoding, delivers no NULL, and gives the first output to
// the first marker that may take one, even to that of an input. But the server sends the outputs as a result of one row, named
// after the procedure. So all parameters are bound as inputs, and that row is read like any other.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "quillon/nrstruct_sql/buffers/fetch_buffer.h"
#include "quillon/nrstruct_sql/scripts/parameter_directions.h"

namespace nrstruct_sql {

class OutputResult {
public:
    // The text as the script wrote it, and the kinds of its parameters.
    OutputResult(std::string_view text, std::vector<global::TCOLUMNKIND> kinds);

    // Reads the current result of the statement, if it is that of the outputs; what an earlier one has left is forgotten then.
    SQLRETURN look_at(const TDBCONNECTION& connection, const Statement& statement);

    // After the last result: the outputs, each with the place of its parameter. Raises a failure for a value that the system
    // cannot hold, and when the text does not say which markers they belong to.
    std::vector<std::pair<std::size_t, global::TUNIVALELEM>> take(const TDBCONNECTION& connection);

private:
    using Places = std::vector<std::size_t>;

    bool is_called(const std::string& name) const;

    const std::vector<global::TCOLUMNKIND> kinds_;
    const std::string text_; // in upper case
    const Places possible_;  // all but those with "in"
    const Places declared_;  // those with "out" or "inout"

    std::size_t count_ = 0; // of the outputs that have come
    const Places* places_ = nullptr;
    std::vector<CFETCHDATA> buffers_;
};

} // namespace nrstruct_sql
