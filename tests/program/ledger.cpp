#include "tests/program/ledger.h"

#include <algorithm>
#include <chrono>
#include <sstream>
#include <stdexcept>
#include <thread>
#include <utility>

#include "tests/kernel/rows_text.h"
#include "values/global/record.h"

using namespace m::db;
using namespace std::chrono_literals;

namespace {

// The table has no key, so that an audit can find a row that was written twice.
constexpr const char* of_postgresql = R"(
    CREATE TABLE ledger (n INTEGER);
    CREATE PROCEDURE enter(a INTEGER) LANGUAGE SQL AS 'INSERT INTO ledger VALUES (a)';
    CREATE PROCEDURE refuse(a INTEGER) LANGUAGE SQL AS 'INSERT INTO ledger VALUES (a); SELECT 1 / 0';
    CREATE PROCEDURE end_sessions() LANGUAGE plpgsql AS $$ BEGIN
        FOR turn IN 1..5 LOOP
            PERFORM pg_sleep(random() / 20), pg_stat_clear_snapshot();
            PERFORM pg_terminate_backend(pid) FROM (
                SELECT pid FROM pg_stat_activity WHERE datname = current_database() AND pid <> pg_backend_pid()
                AND backend_start < clock_timestamp() - INTERVAL '0.2 s' ORDER BY random() LIMIT 1) one;
        END LOOP;
    END $$;)";

constexpr const char* of_mariadb = R"(
    CREATE TABLE ledger (n INTEGER);
    DELIMITER //
    CREATE PROCEDURE enter(a INTEGER) BEGIN SELECT a; INSERT INTO ledger VALUES (a); SELECT a, a; END//
    CREATE PROCEDURE refuse(a INTEGER) BEGIN
        SELECT a; SELECT CAST(seq AS SIGNED) + 9223372036854775807 FROM seq_1_to_2; INSERT INTO ledger VALUES (a);
    END//
    CREATE PROCEDURE end_sessions() BEGIN
        DECLARE CONTINUE HANDLER FOR SQLEXCEPTION BEGIN END;
        FOR turn IN 1..5 DO
            DO SLEEP(RAND() / 20);
            SET @one = (SELECT id FROM information_schema.processlist WHERE db = DATABASE() AND id <> CONNECTION_ID()
                        AND id < CONNECTION_ID() ORDER BY RAND() LIMIT 1);
            KILL @one;
        END FOR;
    END//
)";

global::TUNIVAL record_of(const Ledger::Numbers& numbers) {
    global::TUNIVAL record(global::TUNIVALKIND::REC);
    Rec_Set_Size(record, static_cast<std::int32_t>(numbers.size()), 1);
    record.record().word = Ledger::structure_id;
    std::int32_t row = 0;
    for (const std::int32_t number : numbers) {
        global::TUNIVAL value(global::TUNIVALKIND::INT);
        value.integer() = number;
        value.status = global::TSTATUSBIT::VALID;
        Rec_Set_Element(record, value, ++row, 1);
    }
    return record;
}

bool is_success(const stand_in::Answer& answer) {
    const mess32::TTRANSSTATUSDATA& status = answer.message->status;
    return status.status == mess32::TTRANSSTATUS::TR_SUCCESS && status.result == mess32::TRESULTCODE::OK;
}

constexpr std::int32_t most_fetched = 100;

void expect_rows(const stand_in::Answer& answer, const Ledger::Numbers& rows, const std::string& statement) {
    std::string wanted, found;
    for (const std::int32_t row : rows) wanted += " " + std::to_string(row);
    for (const global::TUNIVAL& block : answer.blocks) {
        for (const auto& cells : stand_in::cells_of(block)) found += " " + cells.at(0);
    }
    if (found != wanted) throw std::runtime_error(statement + " has returned the rows" + found);
}

std::string when_it_answers(const TestDatabase& database, std::string_view statements) {
    const auto deadline = std::chrono::steady_clock::now() + stand_in::Kernel::patience;
    for (;; std::this_thread::sleep_for(100ms)) {
        try {
            return database.client(statements);
        } catch (const std::runtime_error&) {
            if (std::chrono::steady_clock::now() > deadline) throw;
        }
    }
}

} // namespace

// --- the ledger

Ledger::Ledger(stand_in::Kernel& its_kernel, const TestDatabase& database, std::uint32_t its_database_id)
    : kernel(its_kernel), database_id(its_database_id), database_(database) {
    database.client(database.engine() == Engine::postgresql ? of_postgresql : of_mariadb);
    define(kernel, stand_in::Structure{structure_id, "ENTRY", {{"n", global::TCOLUMNKIND::INT}}});
    define(kernel, stand_in::Table{table_id, "LEDGER", database_id, structure_id, "ledger"});
}

Ledger::Numbers Ledger::new_numbers(std::size_t count) {
    Numbers numbers(count);
    for (std::int32_t& number : numbers) number = ++last_number_;
    return numbers;
}

void Ledger::enter(Numbers rows, Told told, std::string how) {
    if (rows.empty()) return;
    ++counts_[static_cast<std::size_t>(told)];
    const std::scoped_lock guard(lock_);
    entries_.push_back({std::move(rows), told, std::move(how)});
}

void Ledger::end_some_sessions() const try { database_.client("CALL end_sessions();"); } catch (const std::runtime_error&) {
    std::this_thread::sleep_for(100ms);
}

Ledger::Audit Ledger::audit() const {
    std::vector<int> times(static_cast<std::size_t>(last_number_) + 1);
    std::istringstream rows(when_it_answers(database_, "SELECT n FROM ledger;"));
    std::size_t stored = 0, stored_though_failed = 0, wrong = 0;
    for (std::size_t number = 0; rows >> number; ++stored) ++times.at(number);

    Audit audit;
    for (const Entry& entry : entries_) {
        const auto times_of = [&](std::int32_t number) { return times[static_cast<std::size_t>(number)]; };
        const int wanted = entry.told == Told::failed ? std::min(times_of(entry.rows[0]), 1) : entry.told == Told::done;
        if (entry.told == Told::failed && wanted == 1) ++stored_though_failed;
        for (const std::int32_t number : entry.rows) {
            if (times_of(number) == wanted || ++wrong > 10) continue;
            audit.faults.push_back("row " + std::to_string(number) + " (" + entry.how + ") is there " +
                                   std::to_string(times_of(number)) + " times, not " + std::to_string(wanted));
        }
    }
    audit.summary = std::to_string(entries(Told::done)) + " done, " + std::to_string(entries(Told::rolled_back)) +
                    " rolled back, " + std::to_string(entries(Told::failed)) + " failed (" +
                    std::to_string(stored_though_failed) + " of them stored); " + std::to_string(stored) + " rows stored, " +
                    std::to_string(wrong) + " wrong";
    return audit;
}

// --- its clients

template <class Request>
bool LedgerClient::succeeds(Request& request) {
    return is_success(ask(ledger_.kernel, request));
}

void LedgerClient::work() {
    const std::size_t choice = one_of(10);
    if (choice == 0) return give_up_opening();
    if (choice < 5) return work_in_transaction();
    for (Write& each : write(0)) {
        const Told told = each.is_done ? Told::done : each.can_succeed ? Told::failed : Told::rolled_back;
        ledger_.enter(std::move(each.rows), told, each.how);
    }
}

void LedgerClient::work_in_transaction() {
    CSTARTDBTRANSACTION start;
    start.DatabaseId = ledger_.database_id;
    if (!succeeds(start)) return;
    for (std::size_t turns = 1 + one_of(2); turns > 0; --turns) {
        Ledger::Numbers written;
        std::vector<Write> refused;
        for (std::size_t count = 1 + one_of(3); count > 0; --count) {
            for (Write& each : write(start.TransactId)) {
                if (each.is_done) written.insert(written.end(), each.rows.begin(), each.rows.end());
                if (!each.is_done) refused.push_back(std::move(each));
            }
        }
        const std::size_t end = one_of(5); // 0: the client only closes the transaction; 1: it rolls back
        CDBTRANSACTIONCONTROL control;
        control.dbTransId = start.TransactId;
        control.control = end == 1 ? TDBTRANSCONTROL::DBTRANS_ROLLBACK : TDBTRANSCONTROL::DBTRANS_COMMIT;
        const bool is_ended = end > 0 && succeeds(control);
        const Told told = end <= 1 ? Told::rolled_back : is_ended ? Told::done : Told::failed;
        ledger_.enter(std::move(written), told, "in a transaction");
        // When a write fails that could have succeeded, its session has ended, and the database has rolled back the
        // transaction.
        for (Write& each : refused) ledger_.enter(std::move(each.rows), Told::rolled_back, each.how);
        if (!is_ended) break;
    }
    stand_in::close(ledger_.kernel, start.TransactId);
}

void LedgerClient::give_up_opening() {
    CSQL_CONNECTMSG connect;
    connect.DbTableId = ledger_.database_id;
    connect.TransactId = stand_in::next_request();
    ledger_.kernel.send(connect);
    stand_in::close(ledger_.kernel, connect.TransactId);
    wait_for_answer(ledger_.kernel, connect.TransactId);
}

std::vector<LedgerClient::Write> LedgerClient::write(std::int32_t transaction) {
    const std::size_t way = one_of(5);
    if (way == 0) return {insert(transaction)};
    CSQL_CONNECTMSG connect;
    connect.DbTableId = ledger_.database_id;
    connect.dbTransId = transaction;
    if (!succeeds(connect)) return {};
    const std::int32_t handle = connect.TransactId;
    const std::vector<Write> writes = way == 1   ? bind(handle)
                                      : way == 4 ? go_back(transaction, handle)
                                                 : std::vector{way == 2 ? execute(transaction, handle) : call(handle)};
    if (transaction == 0 || one_of(2) == 0) stand_in::close(ledger_.kernel, handle);
    return writes;
}

LedgerClient::Write LedgerClient::execute(std::int32_t transaction, std::int32_t handle) {
    const Ledger::Numbers rows = some_rows();
    std::string statement = "INSERT INTO ledger VALUES ";
    for (const std::int32_t row : rows) statement += (row == rows[0] ? "(" : ", (") + std::to_string(row) + ")";
    const bool returns = one_of(2) == 0;
    if (returns) statement += " RETURNING n";
    return {rows, runs(transaction, handle, statement, returns ? rows : Ledger::Numbers()), "executed"};
}

std::vector<LedgerClient::Write> LedgerClient::bind(std::int32_t handle) {
    CSQL_PREPARE prepare;
    prepare.Handle = handle;
    prepare.Statement = "INSERT INTO ledger VALUES (#PAR#)";
    prepare.bBindIn = true;
    if (!succeeds(prepare)) return {};
    std::vector<Write> writes;
    for (const std::int32_t row : some_rows()) {
        CSQL_BINDIN request;
        request.Handle = handle;
        request.bindValues = record_of({row});
        writes.push_back({{row}, succeeds(request), "bound"});
    }
    CSQL_CLOSE free;
    free.Handle = handle;
    if (one_of(2) == 0) ledger_.kernel.send(free);
    return writes;
}

LedgerClient::Write LedgerClient::call(std::int32_t handle) {
    const Ledger::Numbers rows = some_rows();
    CSQL_EXECPROC request;
    const bool is_refused = one_of(5) == 0;
    request.Handle = handle;
    request.Statement = is_refused ? "CALL refuse(in ?)" : "CALL enter(in ?)";
    request.procParams = record_of(rows);
    return {rows, succeeds(request), "called", !is_refused};
}

LedgerClient::Write LedgerClient::insert(std::int32_t transaction) {
    const Ledger::Numbers rows = some_rows();
    CDB_CTRLMSG request;
    request.ctrlData.operation = TDBOPERATION::DB_INSERT;
    request.ctrlData.bDbsOperation = true;
    request.ctrlData.DbTableId = Ledger::table_id;
    request.ctrlData.dbTransId = transaction;
    request.ctrlData.dataValue = record_of(rows);
    return {rows, succeeds(request), "inserted"};
}

// Sends the statement by one of the three kinds of requests that scripts have for this. Its rows must be the `result`, if the
// request returns rows.
bool LedgerClient::runs(std::int32_t transaction, std::int32_t handle, const std::string& statement,
                        const Ledger::Numbers& result) {
    const std::size_t way = one_of(3);
    if (way == 0) {
        CSQL_EXECDIRECT request;
        request.Handle = handle;
        request.Statement = statement;
        return succeeds(request);
    }
    if (way == 1) {
        CSQL_PREPARE request;
        request.Handle = handle;
        request.Statement = statement;
        request.colKinds.push_back(global::TUNIVALKIND::INT);
        const bool is_done = succeeds(request);
        if (is_done) fetch(handle, statement, result);
        return is_done;
    }
    CSQL_SELECTMSG request;
    request.DbTableId = ledger_.database_id;
    request.dbTransId = transaction;
    request.MaxRows = most_fetched;
    request.colKinds.push_back(global::TUNIVALKIND::INT);
    request.Statement = statement;
    const stand_in::Answer answer = ask(ledger_.kernel, request);
    if (is_success(answer)) expect_rows(answer, result, statement);
    return is_success(answer);
}

// The session can end before the fetch, but nothing else may make it fail.
void LedgerClient::fetch(std::int32_t handle, const std::string& statement, const Ledger::Numbers& result) {
    CSQL_FETCH request;
    request.Handle = handle;
    request.MaxRows = most_fetched;
    const stand_in::Answer answer = ask(ledger_.kernel, request);
    using enum mess32::TRESULTCODE;
    const mess32::TRESULTCODE code = answer.message->status.result;
    if (is_success(answer)) {
        expect_rows(answer, result, statement);
    } else if (code != QLN_CONNECTION_BROKEN_ERROR && code != OBJECT_NOT_FOUND) {
        throw std::runtime_error("the fetch after " + statement + " has failed: " + std::string(enumeration::image(code)) +
                                 " " + std::string(answer.message->status.text));
    }
}

// Writes a row behind a savepoint, goes back, and writes another row. The database refuses a row before that. Outside a
// transaction, each request is committed by itself, so there is no way back.
std::vector<LedgerClient::Write> LedgerClient::go_back(std::int32_t transaction, std::int32_t handle) {
    const Ledger::Numbers numbers = ledger_.new_numbers(2);
    const auto insert = [&](std::int64_t row) {
        return runs(transaction, handle, "INSERT INTO ledger VALUES (" + std::to_string(row) + ")");
    };
    runs(transaction, handle, "SAVEPOINT s");
    if (insert(9'999'999'999)) throw std::runtime_error("a number that is too large was accepted");
    const bool is_written = insert(numbers[0]);
    if (one_of(5) == 0) runs(transaction, handle, "RELEASE SAVEPOINT wrong"); // PostgreSQL then rolls the transaction back
    runs(transaction, handle, "ROLLBACK TO SAVEPOINT s");
    return {{{numbers[0]}, transaction == 0 && is_written, "written before going back", transaction == 0},
            {{numbers[1]}, insert(numbers[1]), "written after it"}};
}
