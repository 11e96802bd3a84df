// The words for what surrounds database work. They know the objects of database_words.h by their names; a number stands for
// an object that nobody has defined.
//
//     hark LINE                     an operator's command: "TR_SUCCESS", "TR_ERROR: Invalid number of arguments"
//     commands                      a row for each that the process knows
//     ping BYTES                    "OK" when it has come back as it was
//
//     withdraw STRUCTURE            drop TABLE|DATABASE
//     variable ROW-NAME ...         makes the performance variable; the process opens it after "defined"
//
//     test TABLE                    "OK ;;;"
//     test DATABASE [alone]         a row for each table that has failed: name, result, report
//     columns DATABASE TABLE-NAME   a row for each: name, kind
//
// TRIGGER and CONTEXT are names for the transaction that the word begins. OWNER is a number, as for the word "owner":
//
//     trigger TRIGGER TABLE         gives its first notice
//     notice TRIGGER                gives its next one
//     declare CONTEXT OWNER NAME=VALUE ...
//     redeclare OWNER NAME=VALUE|NAME ...
//     finish TRIGGER|CONTEXT        by a closing message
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

    // Waits for the answer, where there is one. A std::runtime_error when none comes.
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
