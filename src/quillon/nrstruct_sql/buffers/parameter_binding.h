// Binds the values of a record to the parameter markers of a statement.
#pragma once

#include <cstdint>
#include <string_view>

#include "quillon/nrstruct_sql/buffers/parameter_buffer.h"

namespace nrstruct_sql {

struct InputParameters {
    std::string_view operation_name; // as error texts call it
    const global::TUNIVAL& values;   // a record; its first row has a value for each marker
    Position position;               // the first of nine codes
    SQLUSMALLINT first_number = 1;   // of the parameters of the statement
};

// Puts the values into the buffers, and binds those that need it. If there are no buffers yet, this function makes them. The
// caller must keep them as long as the statement. A failure is reported, and the statement must not be executed until it is
// bound again. After a failure there are no buffers, except when only their number was wrong.
bool BindInParams(Parameters& parameters, const InputParameters& input, const Operation& operation, const Statement& statement);

} // namespace nrstruct_sql
