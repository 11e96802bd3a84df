// Database work in words, one request a line, for demonstrations and for tests:
//
//     DatabaseWords words(kernel);
//     words.run("database PLANT plant PRE=1");
//     words.run("defined");
//     words.run("connect c PLANT");                                   // "OK"
//     words.run("execute c DELETE FROM samples").text();              // "OK, 3 rows"
//     words.run("select PLANT INT,TXT SELECT id, name FROM samples"); // "OK\n1|plug\n2|NULL"
//
// Definitions; whoever defines a name again changes its object:
//
//     database NAME DATA-SOURCE [PARAMETERS]
//     structure NAME COLUMN:KIND ...
//     table NAME DATABASE STRUCTURE TABLE-NAME [KEYS [ACCESS [TIME-COLUMN HOURS [NOT-NULL-COLUMNS]]]]
//     defined
//
// Requests. HANDLE and TRANSACTION are names for what the request opens. DATABASE and TABLE may have a transaction behind them,
// as in PLANT@t. VALUES and ROWS are those of rows_text.h:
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
//     owner NUMBER                        on whose behalf the requests are made from now on; 0: nobody's
//
// Those of browsers and page connections are in page_words.h, those of BLOBs in blob_words.h.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "tests/kernel/database_requests.h"

namespace stand_in {

// Cuts off the first word of a text.
std::string next_word(std::string& text);

// What has come of a request.
struct Reply {
    std::string outcome; // empty where nobody answers
    std::vector<std::vector<std::string>> rows;
    std::vector<std::size_t> blocks; // how many of them came in each answer

    // The outcome, and a line for each row with "|" between its cells.
    std::string text() const;
};

// The result code, behind the status where that is no success; the database's error; the number of rows that were changed.
std::string outcome_of(const m::CTRANSSTATUS& answer);

class DatabaseWords {
public:
    explicit DatabaseWords(Kernel& kernel);
    // For another thread: begins with the names that the other one has by now.
    DatabaseWords(const DatabaseWords& other);
    ~DatabaseWords();

    // Goes on with another kernel of the group, which has the same objects.
    void turn_to(Kernel& kernel);

    static bool knows(std::string_view word);

    // Waits for the answer. A std::runtime_error when none comes, and for a line that says nothing.
    Reply run(std::string line);

    // Of an object, a handle or a transaction, for requests that need no words.
    std::int32_t number(const std::string& name) const;

    struct Names;
    const Names& names() const { return *names_; }

private:
    std::unique_ptr<Names> names_;
};

} // namespace stand_in
