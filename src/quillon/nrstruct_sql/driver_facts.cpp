#include "quillon/nrstruct_sql/driver_facts.h"

#include <string_view>

namespace nrstruct_sql {

DriverFacts facts_of(const DriverDescription& driver) {
    using enum TDATABASEKIND;
    const auto is = [&](std::string_view name) { return driver.file_name.find(name) != std::string::npos; };
    const bool sqlite = is("sqlite3odbc"), postgresql = is("psqlodbc"), mariadb = is("maodbc");
    // MariaDB's driver reports either MySQL or MariaDB as the name of its server.
    const bool like_mysql = mariadb || driver.kind == MYSQL;
    using sql_text::Dialect;
    return {
        .dialect = sqlite                                  ? Dialect::sqlite
                   : like_mysql                            ? Dialect::mariadb
                   : postgresql || driver.kind == DB_PGSQL ? Dialect::postgresql
                                                           : Dialect::unknown,

        .lacks_wide_calls = sqlite || is("psqlodbca"),
        .miscounts_wide_texts = mariadb,
        .wants_utf8_values = sqlite || (mariadb && driver.collation.starts_with("utf8")) || is("psqlodbca"),
        .character_set = mariadb ? driver.collation.substr(0, driver.collation.find('_')) : "",
        .cuts_texts_at_nul = sqlite || postgresql,

        .lacks_wide_integers = driver.kind == ORACLE,
        .wraps_unsigned = like_mysql,
        .has_loose_types = sqlite,
        .takes_texts_for_digits = postgresql,
        .sends_numbers_as_such = like_mysql,
        .takes_texts_for_numbers = like_mysql,
        .compares_floats_as_doubles = mariadb && driver.kind != MYSQL,
        .compares_bits_as_numbers = like_mysql,
        .loses_infinity = like_mysql,
        .spells_reals_long = postgresql,
        .guesses_at_outputs = postgresql,
        .misplaces_outputs = mariadb,
        .zeroes_infinite_dates = postgresql,
        .guesses_at_times = postgresql || mariadb,
        .refuses_parts_of_times = mariadb,
        .crashes_on_time_as_number = postgresql,
        .crashes_on_long_reals = mariadb,

        .fetches_by_odbc_2 = driver.kind == ORACLE,
        .takes_names_for_texts = sqlite,
        .only_goes_forward = driver.kind == MYSQL,
        .schema_is_catalogue = !driver.has_schemas && driver.has_catalogues,
        .counts_changed_rows_only = like_mysql || (driver.kind == UNKNOWN && !sqlite), // an unknown one may behave like MySQL's
        .passes_over_new_rows = mariadb,
        .calls_errors_remarks = mariadb,
        .calls_block_connection = like_mysql,
        .describes_by_catalogue = postgresql,
        .hides_later_errors = mariadb,
        .prepare_checks_nothing = postgresql,
        .sends_arrays_at_once = postgresql,
        .time_outs = sqlite       ? std::vector<std::int32_t>{5, 6}
                     : like_mysql ? std::vector<std::int32_t>{1205, 1969}
                                  : std::vector<std::int32_t>{},
        .knows_two_quotes = sqlite,
        .judges_by_text = mariadb && driver.kind != MYSQL,
        .crashes_in_direct_execution = mariadb,
        .expects_too_many_results = mariadb && driver.kind == MYSQL,
        .hangs_in_client_copy = postgresql,
        .cuts_pieces_of_texts = postgresql,
        .loses_pieces_of_oid = postgresql,
        .forgets_pieces = sqlite,

        .cannot_edit_by_cursor = driver.kind == UNKNOWN || driver.kind == MYSQL || driver.kind == DB_PGSQL,
        .prints_values = postgresql,
        .commits_edits_later = driver.kind == MSACCESS || driver.kind == MSSQL,

        .gets_out_of_step = mariadb,
        .commit_notices_loss = like_mysql,
        .keeps_replaced_file = sqlite,
        .rollback_closes_cursors = !driver.rollback_keeps_cursors,
        .deadlock_ends_transaction = like_mysql || driver.kind == MSSQL,
        .ends_transactions_unasked = sqlite,
        .refuses_to_write_after_reading = sqlite,
        .errors_end_transactions = like_mysql,
        .follows_autocommit = like_mysql,
        .rolls_back_unasked = postgresql,
        .hides_failed_removals = postgresql,
        .syntax_error_rolls_back = postgresql,
        .overlooks_prepared_ends = postgresql,
        .overlooks_deallocation = postgresql,
        .counts_deleted_rows = like_mysql,
    };
}

} // namespace nrstruct_sql
