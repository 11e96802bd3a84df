// Text commands for everything except database requests: operator commands, withdrawn definitions, tests of tables, table
// triggers and the parameters of owners. They use the names of the objects that database_words.h has defined. A number in place
// of a name stands for an object that is not defined.
//
//     hark LINE                     an operator's command: "TR_SUCCESS", "TR_ERROR: Invalid number of arguments"
//     commands                      a row for each operator command that the process knows
//     ping BYTES                    "OK" when the same bytes have come back
//
//     withdraw STRUCTURE            drop TABLE|DATABASE
//     variable ROW-NAME ...         creates the performance variable; the process opens it after "defined"
//
//     test TABLE                    "OK ;;;"
//     test DATABASE [alone]         a row for each table that has failed: name, result, report
//     columns DATABASE TABLE-NAME   a row for each column: name, kind
//
// TRIGGER and CONTEXT are names that you choose for the transaction that the command begins. OWNER is a number, as in the
// command "owner":
//
//     trigger TRIGGER TABLE         returns its first notice
//     notice TRIGGER                returns its next notice
//     declare CONTEXT OWNER NAME=VALUE ...
//     redeclare OWNER NAME=VALUE|NAME ...
//     finish TRIGGER|CONTEXT        ends its transaction properly
//     abort TRIGGER|CONTEXT
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "tests/kernel/words/database_words.h"

namespace stand_in {

class UpkeepWords {
public:
    UpkeepWords(Kernel& kernel, const DatabaseWords& objects) : known_{kernel, objects} {}

    static bool knows(std::string_view word);

    // Executes a command, and waits for the answer if the request has one. Throws std::runtime_error when no answer comes.
    Reply run(std::string line);

    // The number of a trigger's or a context's transaction.
    std::uint32_t transaction(const std::string& name) const { return known_.transactions.at(name); }

    struct Known {
        Kernel& kernel;
        const DatabaseWords& objects;
        std::map<std::string, std::uint32_t> transactions = {};
    };

private:
    Known known_;
};

} // namespace stand_in
