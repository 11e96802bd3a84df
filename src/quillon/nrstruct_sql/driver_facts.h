// What is special about the driver of a connection. It is found once, when the connection is opened; the operations ask for a
// fact by its name, and never which driver it is. docs/architecture.md tells what happens without each of them.
#pragma once

#include <cstdint>
#include <string>

#include "base/enumeration.h"

namespace nrstruct_sql {

// Decides the dialect of the SQL that is written here, and the cursors that are asked for.
ENUMERATION(TDATABASEKIND, std::uint8_t, UNKNOWN, SYBASE, MSACCESS, ORACLE, MSSQL, FIREBIRD, FIREBIRDGM, PARADOX, MYSQL,
            DB_PGSQL, INFORMIX)

struct DriverFacts {
    // --- texts
    bool lacks_wide_calls = false;     // SQL and names go through the 8-bit calls, as UTF-8
    bool miscounts_wide_texts = false; // takes a unit whose low byte is D8 to DB for the first of two
    bool wants_utf8_values = false;    // parameters and columns are bound as SQL_C_CHAR
    bool cuts_texts_at_nul = false;    // a value with U+0000 is refused

    // --- other values
    bool lacks_wide_integers = false;
    bool wraps_unsigned = false;            // gives a large BIGINT UNSIGNED as a negative number
    bool has_loose_types = false;           // a column holds anything, whatever its type
    bool sends_numbers_as_such = false;     // whatever they are announced as: a text column means something else by them
    bool loses_infinity = false;            // and NaN: some columns store them as 0
    bool spells_reals_long = false;         // sends 20.7 as 20.699999999999999, which no decimal column equals
    bool guesses_at_outputs = false;        // converts an output of another type into any value
    bool misplaces_outputs = false;         // so they are read from the result in which the server sends them
    bool zeroes_infinite_dates = false;     // gives them as 0000-00-00
    bool guesses_at_times = false;          // makes some time of whatever is announced as one
    bool crashes_on_time_as_number = false; // so a time is never announced as one

    // --- statements and results
    bool fetches_by_odbc_2 = false;
    bool takes_names_for_texts = false;    // those in double quotes that stand alone and are no columns
    bool only_goes_forward = false;        // has no scrollable cursor
    bool schema_is_catalogue = false;      // has no schemas: what stands before a table's name is a catalogue
    bool counts_changed_rows_only = false; // an UPDATE does not count a row that has the new values already
    bool calls_errors_remarks = false;     // the server's errors with a state that begins as a warning's does
    bool calls_block_connection = false;   // nothing else works until all results of a procedure are taken
    bool describes_by_catalogue = false;   // which rolls back, without a word, when that query fails
    bool hides_later_errors = false;       // those of a procedure behind its first result
    bool prepare_checks_nothing = false;   // and costs round trips later: what runs once is executed directly
    bool sends_arrays_at_once = false;     // many rows of parameters need few round trips
    bool hangs_in_client_copy = false;     // or loses its session: such a text is refused
    bool loses_pieces_of_oid = false;      // of data at execution for such a column it stores a 0

    // --- edits of pages
    bool cannot_edit_by_cursor = false; // loses parts of the row, or calls an edit done that is not
    bool prints_values = false;         // gives each value, and takes it back, as the server prints it
    bool commits_edits_later = false;   // a commit would close the cursor, and two cursors of one browser block each other

    // --- sessions and transactions
    bool gets_out_of_step = false;    // by some of its own errors: the rest of an answer passes for the next one
    bool commit_notices_loss = false; // and the question whether the connection is dead would go to the server
    bool rollback_closes_cursors = false;
    bool deadlock_ends_transaction = false;
    bool ends_transactions_unasked = false; // after a failed statement, and the driver does not notice
    bool errors_end_transactions = false;   // some of the server's, and any of a procedure that has rolled back
    bool rolls_back_unasked = false;        // after some failed statements, and after all with some settings
    bool syntax_error_rolls_back = false;   // the whole transaction, without a word, unless the text was prepared
    bool counts_deleted_rows = false;       // a transaction still sees what others have deleted, unless its SELECT locks
};

// What a driver says about itself and its database.
struct DriverDescription {
    TDATABASEKIND kind = TDATABASEKIND::UNKNOWN;
    std::string file_name;
    std::string collation;
    bool has_schemas = true;
    bool has_catalogues = false;
    bool rollback_keeps_cursors = true;
};

DriverFacts facts_of(const DriverDescription& driver);

} // namespace nrstruct_sql
