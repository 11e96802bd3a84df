// The peculiarities of ODBC drivers, each with what Quillon does about it.
//
// Quillon finds the facts once, when it opens a connection (`facts_of`). All other code asks for a fact by its name, and never
// for the driver: `if (connection.driver.cuts_texts_at_nul) ...`. A driver can report success although data was lost or
// changed, so check a new fact with the database's own client.
//
// Where a comment names a database, its ODBC driver is meant. MariaDB's driver reports its server either as "MariaDB" or as
// "MySQL"; only with the second name does the connection have the kind `MYSQL`. SQLite and MariaDB under its own name have the
// kind `UNKNOWN`.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/enumeration.h"
#include "foundation/text/sql_text.h"

namespace nrstruct_sql {

// The kind of database, as the driver reports it. It decides the dialect of the SQL that Quillon writes, and which type of
// cursor it requests.
ENUMERATION(TDATABASEKIND, std::uint8_t, UNKNOWN, SYBASE, MSACCESS, ORACLE, MSSQL, FIREBIRD, FIREBIRDGM, PARADOX, MYSQL,
            DB_PGSQL, INFORMIX)

// No fact has a default value, so that the compiler reports one that `facts_of` does not set.
struct DriverFacts {
    // Whose rules apply to comments and quotes in SQL texts.
    sql_text::Dialect dialect;

    // --- texts

    // SQLite's driver and PostgreSQL's 8-bit driver have no wide-character (UTF-16) functions. The driver manager would convert
    // the texts for them and reduce each character to one byte. Quillon passes SQL texts and names as UTF-8 to the 8-bit
    // functions (statement.cpp).
    bool lacks_wide_calls;

    // MariaDB counts a UTF-16 unit whose low byte is D8 to DB, such as Ø, Ù, Ú and Û, as two units. It would then read beyond
    // the end of the text. Quillon appends one blank to an SQL text for each such unit (statement.cpp), and a "%" to a table
    // name that ends with one (catalogue.cpp).
    bool miscounts_wide_texts;

    // SQLite, PostgreSQL's 8-bit driver, and MariaDB on a connection with a UTF-8 collation damage values that are bound as
    // wide texts. Quillon binds text parameters and text columns as UTF-8 (`SQL_C_CHAR`).
    bool wants_utf8_values;

    // In which character set MariaDB's driver exchanges texts with the server. Quillon restores it after a script has chosen
    // another one (session_settings.h).
    std::string character_set;

    // PostgreSQL and SQLite cut a text at the character U+0000. Quillon refuses a value or a key that contains it.
    bool cuts_texts_at_nul;

    // --- other values

    // Oracle's driver does not support 64-bit integers. Quillon binds integers with 32 bits.
    bool lacks_wide_integers;

    // MariaDB and MySQL return a large `BIGINT UNSIGNED` as a negative number. Where Quillon needs a number, it fetches a
    // `BIGINT` as a real number.
    bool wraps_unsigned;

    // A column of SQLite can hold a value of any type, whatever its declared type. Quillon fetches all numbers and times as
    // texts and converts them itself. It writes a time in SQLite's own format. A condition on a key also finds the other ways
    // to write the same time (`Column_Condition` in tables/rows/column_parameter.h). When a BLOB is read as a text, the driver
    // returns X'...' with its bytes in hexadecimal, but it would store this text as it is. Quillon does not write such a text
    // into a column that is declared as a BLOB.
    bool has_loose_types;

    // PostgreSQL's driver reads a `bytea` column as a text of hexadecimal digits, and takes any text, number or time for it as
    // such digits: "hello" becomes two wrong bytes. It reads a large object as its number, but would store a text as a new
    // object. So Quillon writes nothing but texts of pairs of digits into a `bytea` column, and no value into a column of large
    // objects. An empty text is an empty BLOB in both.
    bool takes_texts_for_digits;

    // MariaDB and MySQL send a number as a number, even when the parameter is declared as a text. For a text column the server
    // then understands something else: it takes 2 for the second value of an `ENUM`, and finds '007' equal to 7. Quillon sends
    // a number for a text column as a text (`Column_Spelling` in tables/rows/column_parameter.h).
    bool sends_numbers_as_such;

    // MariaDB and MySQL compare a number with any text: '4711/2' is equal to 4711, and '' to 0. An empty text is also equal to
    // the date 0000-00-00 and to the time 00:00:00. If the key in a request is such a text, Quillon sends NULL in its place,
    // which finds no row (tables/rows/key_condition.cpp).
    bool takes_texts_for_numbers;

    // MariaDB compares a `FLOAT` column with a number or a text as a `DOUBLE`, so a stored 20.7 is not equal to 20.7. Where
    // Quillon looks for a row by such a column, it converts the value to `FLOAT`.
    bool compares_floats_as_doubles;

    // MariaDB and MySQL compare a `BIT(n)` column as a number, but return and store its bytes as a text. The text U+0006 stands
    // for 6, but counts as 0 in a comparison. Where Quillon looks for a row by such a column, it converts the bytes of the text
    // to their number.
    bool compares_bits_as_numbers;

    // With MariaDB and MySQL, some columns store infinity and NaN as 0. Quillon refuses such a value.
    bool loses_infinity;

    // PostgreSQL sends the real number 20.7 as 20.699999999999999, which is not equal to 20.7 in a decimal column. Quillon
    // sends a real number as the shortest text that stands for the same number.
    bool spells_reals_long;

    // PostgreSQL converts an output parameter of a procedure to a wrong value when its type is not the declared one. Quillon
    // requests all outputs as texts and converts them itself (scripts/procedure_call.cpp).
    bool guesses_at_outputs;

    // MariaDB assigns the outputs of a procedure to the wrong parameters, and damages some values. Quillon binds all parameters
    // as inputs, and reads the outputs from the result that the server sends for them (scripts/procedure_outputs.h).
    bool misplaces_outputs;

    // PostgreSQL returns an infinite date as 0000-00-00. When Quillon reads this value from a date column, the read fails. In
    // other columns, and with other databases, 0000-00-00 means that there is no value.
    bool zeroes_infinite_dates;

    // PostgreSQL and MariaDB convert any text or number to some time when the parameter is declared as a time. For a date or
    // time column, Quillon declares a text or number as a text, so the server itself reads it or refuses it.
    bool guesses_at_times;

    // MariaDB's driver refuses to convert an absolute time to a date, unless it is midnight, or to a time of day with a
    // fraction of a second. For a date or time column, Quillon sends the part that the column stores as a text
    // (`Column_Spelling` in tables/rows/column_parameter.h).
    bool refuses_parts_of_times;

    // PostgreSQL's driver crashes when a time is bound to a parameter that is declared as a number. For a number column,
    // Quillon declares a time as a time, and the server refuses it.
    bool crashes_on_time_as_number;

    // MariaDB's driver crashes when it converts a rounded real number to a text of more than 300 characters: ROUND(v, 3) of
    // 1.8e308, for example. In its own statements, Quillon lets the server convert such a column (select_text.cpp). In the
    // results of scripts, it cannot distinguish rounded numbers from others. So it first fetches each real number as such, and
    // then asks the driver for its text, unless the number is too large (scripts/script_statement.cpp).
    bool crashes_on_long_reals;

    // --- statements and results

    // Oracle needs the ODBC 2 function `SQLExtendedFetch` to fetch several rows at once. Quillon calls it instead of
    // `SQLFetchScroll`.
    bool fetches_by_odbc_2;

    // SQLite takes a name in double quotes for a text when there is no column of that name. Quillon writes names in backquotes,
    // so that an unknown name is an error. A client can give the name of a BLOB column in double quotes, so blobs/blob_read.cpp
    // also writes the table's name before it.
    bool takes_names_for_texts;

    // MySQL has no scrollable cursors. All cursors are forward-only, and a page connection may skip pages (pages/page_read.h).
    bool only_goes_forward;

    // The driver reports that its database has catalogues but no schemas, as MariaDB's does. The part of a table name before
    // the dot is then the name of a database. Quillon passes it to `SQLColumns` as the catalogue, not as the schema.
    bool schema_is_catalogue;

    // After an `UPDATE`, MariaDB and MySQL do not count a row that already had the new values. When the count is 0, Quillon
    // counts the rows that the condition selects, to learn whether the row exists. It does the same for databases of unknown
    // kind except SQLite, because they may be relatives of MySQL.
    bool counts_changed_rows_only;

    // With the isolation levels READ COMMITTED and READ UNCOMMITTED, an `UPDATE` of MariaDB can pass over a row that another
    // client is just inserting. A count behind it then finds the row, although it was not updated. With these levels, Quillon
    // counts the rows before the `UPDATE`, which also locks them (`Count_Before_Update` in tables/rows/record_write.h). The
    // driver only knows a level that was set after the login, so Quillon sets it once more.
    bool passes_over_new_rows;

    // MariaDB reports a statement as successful, with a warning, when the server has refused it with the SQL state 01000. An
    // example is a value that an `ENUM` does not have. Quillon treats a warning that has an error number of the server as a
    // failure.
    bool calls_errors_remarks;

    // With MariaDB and MySQL, no other statement can run until all results of a procedure call have been read. Quillon reads
    // the first result at once and stores its rows, and then reads and drops the other results.
    bool calls_block_connection;

    // For `SQLDescribeCol`, PostgreSQL's driver sends a query to the server's catalogue. When that query fails, the driver
    // rolls back the transaction without an error. Quillon asks for the types of result columns with `SQLColAttribute` instead,
    // which sends no query.
    bool describes_by_catalogue;

    // MariaDB does not report an error that a procedure throws after its first result. A successful procedure always ends with
    // a result without columns. When that one is missing, Quillon asks the server for the error (procedures.h).
    bool hides_later_errors;

    // PostgreSQL does not check a statement when it is prepared, and a prepared statement costs more round trips: 6 instead of
    // 2. Quillon executes a plain statement that runs only once directly. When the statement itself is wrong, Quillon prepares
    // it after all, because scripts know the error message that the driver gives then (`Statement::prepare` in statement.h).
    bool prepare_checks_nothing;

    // PostgreSQL sends many rows of parameters in few round trips. Quillon inserts 20 rows or more as arrays, except for the
    // first row. It does so only outside of client transactions, and only when the catalogue shows that a rollback undoes
    // everything that the insert does to the table. After an error or a warning it rolls back and inserts the rows one by one.
    // After an interruption, such as a timeout, the insert fails (tables/rows/row_arrays.h).
    bool sends_arrays_at_once;

    // The error numbers of a lock that was not free in time, and of a statement that has taken too long. PostgreSQL has its own
    // SQL states for them (`Statement::was_interrupted`). After such an error, an insert-or-update of several rows does not try
    // the next row, because that could wait as long again (tables/rows/record_write.cpp).
    std::vector<std::int32_t> time_outs;

    // SQLite's driver knows '...' and "...", but neither the other quotes around names nor the comments /* ... */. After an
    // apostrophe in one of them, it takes texts for SQL and the other way round. In what it takes for SQL, it changes
    // everything between braces, and from version 0.99991 on, it removes the line end behind each "--". Quillon replaces all
    // comments by blanks, and protects such names (special_statements.h).
    bool knows_two_quotes;

    // MariaDB's driver decides by the words and semicolons of a text which results its statement has. If it is wrong, the
    // process crashes, or the connection's next statement gets the result. Quillon sends such a text in another form
    // (special_statements.h).
    bool judges_by_text;

    // The same driver prepares and executes a text in one round trip when it is executed directly. The process crashes if the
    // server refuses to prepare the text with an error message that contains a "%", or if the session is lost in the middle of
    // the list of columns. Quillon first prepares all texts except those in which this cannot happen
    // (`may_crash_in_direct_execution` in special_statements.h). For the driver's own queries to the catalogue, such as
    // `SQLColumns`, the second risk remains.
    bool crashes_in_direct_execution;

    // The same driver with a MySQL server, which does not know that form. Quillon looks for no further result after a result
    // without columns.
    bool expects_too_many_results;

    // PostgreSQL's driver hangs, or loses its session, when it executes `COPY ... FROM STDIN` or `COPY ... TO STDOUT`. Quillon
    // refuses a text that contains such a statement (special_statements.h).
    bool hangs_in_client_copy;

    // When a text column of PostgreSQL is read as bytes and in pieces, the driver replaces the last byte of the text by NUL.
    // Quillon reads a text column as a text when a BLOB request names it (blobs/blob_read.cpp).
    bool cuts_pieces_of_texts;

    // PostgreSQL stores a 0 when a value for an `oid` column is sent in pieces (data at execution). Before Quillon sends a BLOB
    // in pieces, it asks the server for the column's type. For an `oid` column it casts the parameter to the type `lo`
    // (blobs/blob_update.cpp).
    bool loses_pieces_of_oid;

    // When SQLite's driver has waited for a lock, it executes the statement again without the values that were sent in pieces,
    // and stores NULL for them. Quillon binds each BLOB as a whole (blobs/blob_update.cpp).
    bool forgets_pieces;

    // --- edits of pages

    // An edit through the cursor loses parts of the row, or is reported as done although it was not. This holds for PostgreSQL
    // and MySQL, and for databases of unknown kind, such as SQLite and MariaDB. Quillon edits their pages with `INSERT`,
    // `UPDATE` and `DELETE` statements (pages/row_edit.h).
    bool cannot_edit_by_cursor;

    // PostgreSQL returns each value as the text that the server prints for it, and accepts the same text in a condition. Before
    // an edit, Quillon finds the row by these texts, so it does not matter how the page shows the values
    // (pages/row_condition.h).
    bool prints_values;

    // With MSSQL and Access, a commit would close the cursor, and two cursors of the same browser would block each other.
    // Quillon commits an edit through the cursor only when the browser is refreshed or closed.
    bool commits_edits_later;

    // --- sessions and transactions

    // After some of its own errors, MariaDB's driver stops reading in the middle of an answer. Examples are a lack of memory
    // for the result, and a result whose columns differ from those that were prepared. It would take the rest of the answer for
    // the answer to the next statement. Quillon sends nothing more on this session, and closes it.
    bool gets_out_of_step;

    // With MariaDB and MySQL, a commit fails when the session is lost. Other drivers can report such a commit as successful, so
    // Quillon first asks them whether the connection is dead (`SQL_ATTR_CONNECTION_DEAD`). They answer without a round trip;
    // MariaDB and MySQL would ask the server.
    bool commit_notices_loss;

    // When the file of an SQLite database is replaced, for example by a restored copy, open connections continue to work with
    // the old file. With a write-ahead log, they even report commits as successful. Such a connection counts as dead (`is_dead`
    // in connection.h).
    bool keeps_replaced_file;

    // The driver reports that a rollback closes open cursors (`SQL_CURSOR_ROLLBACK_BEHAVIOR`). For a handle that only reads,
    // Quillon then rolls back only after the result has been read. When a client rolls back its transaction, the results of the
    // page connections in it end.
    bool rollback_closes_cursors;

    // After a deadlock (SQL state 40001), MariaDB, MySQL and MSSQL have rolled back the whole transaction. Quillon marks the
    // client's transaction as void, so that its commit fails.
    bool deadlock_ends_transaction;

    // SQLite can end the transaction when a statement fails, for example by a trigger that rolls back, and its driver does not
    // notice. After a failure, Quillon sends a `BEGIN`. It succeeds only when there is no transaction any more; the client's
    // transaction is void then. Quillon also sends it after a commit that was refused, and after a `COMMIT` or `ROLLBACK` in
    // the text of a script.
    bool ends_transactions_unasked;

    // If a transaction of SQLite has read something, and another client commits, SQLite refuses to write in that transaction.
    // The driver tries again until its timeout, which is 100 seconds by default. When Quillon counts rows because it writes
    // them, it locks the database before that (`Count_Rows_To_Write` in tables/rows/record_read.h). When it has read the
    // columns of a table, it ends the transaction if there is nothing else in it (tables/column_check.cpp).
    bool refuses_to_write_after_reading;

    // With MariaDB and MySQL, some errors end the transaction, and a procedure can roll back and continue. After such an error,
    // Quillon asks MariaDB whether the transaction is still open; if not, the client's transaction is void. MySQL cannot be
    // asked, so its transaction counts as open. Before a procedure call inside a transaction, Quillon sets a savepoint.
    // After the call, Quillon finds out by that savepoint whether the transaction has ended (procedures.h).
    bool errors_end_transactions;

    // With MariaDB and MySQL, a statement or a procedure can switch the session's autocommit mode on. A rollback would then
    // undo nothing, so Quillon switches the mode off again (session_settings.h). The driver knows the mode without a round
    // trip, but the server does not tell it of `SET @@autocommit = 1`, and tells it nothing after a failure. In these cases,
    // Quillon asks the server. It does not notice `SET @@autocommit = 1` in a stored procedure that succeeds.
    bool follows_autocommit;

    // PostgreSQL's driver rolls back the whole transaction after some errors, and with some settings of the data source after
    // every error. After other errors, for example that of a ROLLBACK TO a missing savepoint, it leaves the transaction aborted
    // at the server, and reports the next commit as a success. After an error in a transaction that has changed something,
    // Quillon asks the server whether its transaction is a new one. If so, or if there is no answer, the client's transaction
    // is void. This includes the errors of Quillon's own statements, for example when somebody cancels one of them
    // (`note_failed_execution` in transactions.h).
    bool rolls_back_unasked;

    // PostgreSQL's driver removes a prepared statement from the server when Quillon frees it. If an operator cancels this, the
    // transaction is aborted, but the driver reports neither this nor the failure of the commit. Quillon commits by a text that
    // the server refuses then (transactions.cpp). The prepared statement stays on the server, and the driver soon gives its
    // name to another one, which the server refuses. Quillon then closes the session.
    bool hides_failed_removals;

    // PostgreSQL's driver rolls back the whole transaction, without an error of its own, when a statement has a syntax error
    // and was not prepared. Inside a client's transaction, Quillon therefore prepares selects and the statements of table
    // requests.
    bool syntax_error_rolls_back;

    // PostgreSQL's driver follows the transaction by the statements that it executes. But it overlooks a COMMIT, a ROLLBACK and
    // a statement for savepoints if they were prepared, and then loses earlier work or refuses the next statement. Quillon
    // never prepares a text that contains one of them (`Statement::prepare`).
    bool overlooks_prepared_ends;

    // PostgreSQL's DEALLOCATE ALL also removes the statements that the driver has prepared for other clients, and the driver
    // does not notice. Quillon removes only those that scripts have prepared with SQL (special_statements.h).
    bool overlooks_deallocation;

    // With MariaDB and MySQL, a transaction sees the rows as they were at its first read: also those that others have deleted
    // since, and not those that others have inserted. Only a `SELECT` that locks the rows sees them as they are now, like an
    // `UPDATE`. When Quillon counts rows because it writes them, it does so with `FOR UPDATE` (`Count_Rows_To_Write` in
    // tables/rows/record_read.h).
    bool counts_deleted_rows;
};

// What a driver reports about itself and its database.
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
