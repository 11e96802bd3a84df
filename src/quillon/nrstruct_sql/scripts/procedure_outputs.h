// Reads the output parameters of a procedure, for a driver that `misplaces_outputs`.
//
// Such a driver writes times beyond the end of their buffer and texts in the wrong encoding, and returns no NULL. It assigns
// the first output to the first marker that may be an output, even if the parameter is an input. But the server sends the
// outputs as a result of one row, with the name of the procedure. So all parameters are bound as inputs, and this row is read
// like any other.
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

    // Reads the current result of the statement, if it contains the outputs. Outputs of an earlier result are dropped then.
    SQLRETURN look_at(const TDBCONNECTION& connection, const Statement& statement);

    // Returns the outputs, each with the place of its parameter. Call this after the last result. Throws an exception for a
    // value that the system cannot hold, and if the text does not say to which markers the outputs belong.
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
