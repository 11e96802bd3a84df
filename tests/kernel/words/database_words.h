// Text commands for database requests, for demonstrations and tests. Each line is one command, which begins with its name:
//
//     DatabaseWords words(kernel);
//     words.run("database PLANT plant PRE=1");
//     words.run("defined");
//     words.run("connect c PLANT");                                   // "OK"
//     words.run("execute c DELETE FROM samples").text();              // "OK, 3 rows"
//     words.run("select PLANT INT,TXT SELECT id, name FROM samples"); // "OK\n1|plug\n2|NULL"
//
// Definitions. Defining a name again changes its object:
//
//     database NAME DATA-SOURCE [PARAMETERS]
//     structure NAME COLUMN:KIND ...
//     table NAME DATABASE STRUCTURE TABLE-NAME [KEYS [ACCESS [TIME-COLUMN HOURS [NOT-NULL-COLUMNS]]]]
//     defined
//
// Requests. HANDLE and TRANSACTION are names that you choose for what the request opens. DATABASE and TABLE may be followed by
// a transaction in which the request runs, as in PLANT@t. VALUES and ROWS have the form of rows_text.h:
//
//     connect HANDLE DATABASE|TABLE|CONNECT-STRING
//     execute HANDLE STATEMENT            call HANDLE VALUES STATEMENT
//     prepare HANDLE KINDS STATEMENT      bind HANDLE VALUES        fetch HANDLE ROW-COUNT       free HANDLE
//     select DATABASE|TABLE KINDS STATEMENT
//
//     begin TRANSACTION DATABASE          commit TRANSACTION        rollback TRANSACTION
//
//     open HANDLE TABLE [ACCESS]
//     insert|update|upsert|delete|read|read_counted TABLE|HANDLE [ROWS | where CONDITION]
//
//     close HANDLE|TRANSACTION
//     owner NUMBER                        the owner that all later requests name; 0: none
//
// The commands for browsers and page connections are in page_words.h, those for BLOBs in blob_words.h.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "tests/kernel/database_requests.h"

namespace stand_in {

// Removes the first word of a text and returns it.
std::string next_word(std::string& text);

// The result of a command.
struct Reply {
    std::string outcome; // empty when the request has no answer
    std::vector<std::vector<std::string>> rows;
    std::vector<std::size_t> blocks; // the number of rows in each block of the answer

    // The outcome, followed by a line for each row, with "|" between the cells.
    std::string text() const;
};

// An answer's result code, error code and message of the database, and number of changed rows, as far as it has them. The
// status stands first when it is not "success".
std::string outcome_of(const m::CTRANSSTATUS& answer);

class DatabaseWords {
public:
    explicit DatabaseWords(Kernel& kernel);
    // For use in another thread: copies the names that `other` knows now. Later names are not shared.
    DatabaseWords(const DatabaseWords& other);
    ~DatabaseWords();

    // Sends all later requests through another kernel of the redundancy group, which has the same objects.
    void turn_to(Kernel& kernel);

    static bool knows(std::string_view word);

    // Executes a command and waits for the answer. Throws std::runtime_error when no answer comes or the line is not a valid
    // command.
    Reply run(std::string line);

    // The number of an object, a handle or a transaction, for tests that make their requests themselves.
    std::int32_t number(const std::string& name) const;

    struct Names;
    const Names& names() const { return *names_; }

private:
    std::unique_ptr<Names> names_;
};

} // namespace stand_in
