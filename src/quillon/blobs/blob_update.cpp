#include "quillon/blobs/blob_update.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "console/monitors/database_trace.h"
#include "foundation/text/numbers/image.h"
#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/tables/rows/record_write.h"

namespace nrstruct_sql {

namespace {

constexpr std::size_t largest_piece = 1 << 20;

std::uint64_t size_of(const TNEWBLOB& blob) { return blob.is_null ? 0 : blob.file ? blob.file->size() : blob.bytes.size(); }

bool is_sent_at_execution(const TNEWBLOB& blob, const DriverFacts& driver) {
    const std::uint64_t size = size_of(blob);
    return !driver.forgets_pieces && (size > small_blob || (blob.file && size > 0));
}

class BlobWriter {
public:
    BlobWriter(const TBLOBPLACE& place, const TNEWBLOB& blob, const Operation& operation)
        : place_(place), blob_(blob), operation_(operation), connection_(operation.connection), size_(size_of(blob)) {}
    ~BlobWriter() { cancel(); }
    BlobWriter(const BlobWriter&) = delete;
    BlobWriter& operator=(const BlobWriter&) = delete;

    bool write(const std::string& text) {
        const WhereBinding condition{"UpdateBlob", place_.table, place_.where, D_UPDATEBLOB(31), 2};
        if (Bind_Where_Keys(condition, text, 1, operation_, statement_, parameters_) && bind() && count_rows() && execute() &&
            has_found_row())
            return operation_.free_and_commit(statement_, D_UPDATEBLOB(1), D_UPDATEBLOB(15));
        cancel();
        UpdateBlob_Free_Statement();
        undo_changes(connection_);
        return false;
    }

private:
    bool bind() {
        const auto length = static_cast<SQLLEN>(size_);
        const bool comes_later = is_sent_at_execution(blob_, connection_.driver);
        // SQL_DATA_AT_EXEC contains no length, and with it SQLite stores an empty BLOB.
        indicator_ = blob_.is_null ? SQL_NULL_DATA : comes_later ? SQL_LEN_DATA_AT_EXEC(length) : length;
        // Drivers treat a null address as NULL. For data at execution, they only return the address to the caller.
        const bool is_direct = size_ > 0 && !comes_later;
        if (is_direct && blob_.file) whole_file_.resize(size_);
        const std::uint8_t* const bytes = blob_.file ? whole_file_.data() : blob_.bytes.data();
        const SQLPOINTER buffer = is_direct ? const_cast<std::uint8_t*>(bytes) : &no_bytes_;
        const auto call = [&] {
            return SQLBindParameter(statement_.handle(), 1, SQL_PARAM_INPUT, SQL_C_BINARY, SQL_LONGVARBINARY,
                                    std::max<SQLULEN>(size_, 1), 0, buffer, is_direct ? length : 0, &indicator_);
        };
        return operation_.step({.position = D_UPDATEBLOB(3), .accept = Accept::with_info, .report = true}, statement_, call,
                               [] { return "[UpdateBlob] SQLBindParameter"; }) == Outcome::done;
    }

    bool execute() try {
        if (!whole_file_.empty() && blob_.file->read_at(0, whole_file_) < size_) fail_at_end(*blob_.file);
        const WholeExecution execution{
            .position = D_UPDATEBLOB(5),
            .error_text = [&](const char* remark) { return "[UpdateBlob] " + std::string(last_call_) + remark; },
            .look = [&](std::int32_t result,
                        SQLRETURN) { return result > 1 || (SQLRowCount(statement_.handle(), &affected_), true); },
            .put_data = [&] { return put_data(); }};
        if (operation_.execute_whole(statement_, execution)) return true;
        operation_.report(statement_);
        return false;
    } catch (const platform::DEVICE_ERROR& failure) {
        connection_.last_error = "[UpdateBlob] SQLPutData";
        refuse(connection_, "UpdateBlob: " + std::string(failure.message()), operation_.caller);
        return false;
    }

    // --- data at execution

    // Returns the result of the execution.
    SQLRETURN put_data() {
        needs_data_ = true;
        if (next_parameter("SQLParamData", D_UPDATEBLOB(7)) != SQL_NEED_DATA) return SQL_ERROR;
        if (!SQL_SUCCEEDED(blob_.file ? put_file(*blob_.file) : put(blob_.bytes))) return SQL_ERROR;
        const SQLRETURN result = next_parameter("SQLParamData2", D_UPDATEBLOB(13));
        needs_data_ = !SQL_SUCCEEDED(result) && result != SQL_NO_DATA;
        return result;
    }

    SQLRETURN next_parameter(const char* name, Position position) {
        SQLPOINTER which = nullptr;
        return call(name, position, [&] { return SQLParamData(statement_.handle(), &which); });
    }

    SQLRETURN put(std::span<const std::uint8_t> piece) {
        return call("SQLPutData", D_UPDATEBLOB(9), [&] {
            return SQLPutData(statement_.handle(), const_cast<std::uint8_t*>(piece.data()), static_cast<SQLLEN>(piece.size()));
        });
    }

    [[noreturn]] static void fail_at_end(const platform::NamelessFile& file) {
        throw platform::DEVICE_ERROR(file.name() + " has lost its end");
    }

    // No piece may be empty: PostgreSQL refuses an empty piece.
    SQLRETURN put_file(const platform::NamelessFile& file) {
        std::vector<std::uint8_t> piece(std::clamp<std::size_t>(blob_.piece_size, 1, largest_piece));
        SQLRETURN result = SQL_SUCCESS;
        for (std::uint64_t offset = 0; offset < size_ && SQL_SUCCEEDED(result);) {
            connection_.position = D_UPDATEBLOB(11);
            const std::size_t count = file.read_at(offset, piece);
            connection_.position = D_UPDATEBLOB(12);
            qln_trace::Trace_Data(connection_.log, [&] {
                return "Reading" + number::image(piece.size()) + " from " + file.name() + ", read" + number::image(count);
            });
            if (count == 0) fail_at_end(file);
            result = put(std::span(piece).first(count));
            qln_trace::Trace_Data(connection_.log, [&] {
                return "Writing " + number::image(count) + " to Blob from " + file.name() + " returned " +
                       number::image(result);
            });
            offset += count;
        }
        return result;
    }

    template <class Call>
    SQLRETURN call(const char* name, Position position, const Call& function) {
        last_call_ = name;
        connection_.position = position;
        const SQLRETURN result = function();
        connection_.position = position + 1;
        return result;
    }

    // While a statement waits for data, the driver manager refuses to free it, and refuses a rollback.
    void cancel() {
        if (std::exchange(needs_data_, false) && statement_) SQLCancel(statement_.handle());
    }

    // --- the end

    // A client's condition may find no row.
    bool must_find_row() const { return place_.where.keys.key_mode; }

    bool count_rows() {
        if (must_find_row()) counted_ = Count_Before_Update(place_.table, place_.where, operation_);
        return counted_.has_value();
    }

    bool has_found_row() const {
        if (!must_find_row()) return true;
        const std::optional<std::int64_t> found = Rows_Found(place_.table, place_.where, *counted_, affected_, operation_);
        if (!found) return false;
        if (*found > 0) return true;
        const std::string text = "[UpdateBlob] SqlExecute: use keys and affected no rows in the table, aborting operation.";
        threadvalue_errormsg::Set_SQL_Error(5, text);
        trace_sql(connection_, text);
        return false;
    }

    void UpdateBlob_Free_Statement() {
        if (!statement_) return;
        connection_.position = D_UPDATEBLOB(1);
        statement_.free();
        connection_.position = D_UPDATEBLOB(2);
    }

    const TBLOBPLACE& place_;
    const TNEWBLOB& blob_;
    const Operation& operation_;
    TDBCONNECTION& connection_;
    const std::uint64_t size_;
    const char* last_call_ = "SQLExecute";
    bool needs_data_ = false;
    std::optional<std::int64_t> counted_ = -1; // before the update
    SQLLEN affected_ = -1;

    SQLLEN indicator_ = 0;
    std::uint8_t no_bytes_ = 0;
    std::vector<std::uint8_t> whole_file_; // if it is bound directly
    Parameters parameters_;
    Statement statement_; // after the buffers, so that it is destroyed first
};

// Whether the column contains the numbers of large objects, as PostgreSQL's type `oid` does. Returns no value after a failure,
// which is reported: the update could succeed all the same, and would store a 0. If the session was lost, the query is repeated
// in a new one. It reads the catalogue, because the user may have no right to read the column. The query must be prepared,
// because only then does its failure leave the client's transaction intact.
std::optional<bool> holds_object_numbers(const TBLOBPLACE& place, const std::string& column, const Operation& operation) {
    const SqlText question("SELECT CAST(count(*) AS INT) FROM pg_catalog.pg_attribute WHERE attrelid = CAST(CAST(? AS text) AS "
                           "regclass) AND attname = CAST((parse_ident(CAST(? AS text)))[1] AS name) AND "
                           "atttypid = CAST('pg_catalog.oid' AS regtype)");
    TDBCONNECTION& connection = operation.connection;
    std::int64_t answer = 0;
    const Outcome outcome = repeat_after_repair([&] {
        Parameters names;
        Statement statement; // destroyed before the names
        const auto ask = [&] {
            const bool is_answered =
                MyAllocStmt(connection, statement) == SQL_SUCCESS && statement.prepare(question) == SQL_SUCCESS &&
                Bind_Texts(connection, statement, {place.table.qualified_name, column}, names) &&
                SQL_SUCCEEDED(statement.execute()) && Fetch_Integer(connection, statement, answer) == SQL_SUCCESS;
            return is_answered ? SQLRETURN{SQL_SUCCESS} : SQLRETURN{SQL_ERROR};
        };
        return operation.step({.repair = true, .report = true}, statement, ask,
                              [] { return "[UpdateBlob] the type of the column"; });
    });
    if (outcome != Outcome::done) return std::nullopt;
    return answer == 1;
}

} // namespace

bool UpdateBlob(const TBLOBPLACE& place, const TNEWBLOB& blob, TDBCONNECTION& connection, const Caller& caller) {
    const Operation operation{connection, caller};
    connection.position = D_UPDATEBLOB(0);
    const std::optional<std::string> column = Blob_Column_Text(place, "UpdateBlob", operation);
    if (!column) return false;
    commit_pending_changes(connection);
    const bool may_be_object = connection.driver.loses_pieces_of_oid && is_sent_at_execution(blob, connection.driver);
    const std::optional<bool> is_object = may_be_object ? holds_object_numbers(place, *column, operation) : false;
    if (!is_object) {
        undo_changes(connection);
        return false;
    }
    const std::string marker(Parameter_Marker());
    const std::string text = "UPDATE " + place.table.qualified_name + " SET " + *column + "= " +
                             (*is_object ? "CAST(" + marker + " AS lo)" : marker) + " WHERE " + place.where.text;
    trace_sql(connection, [&] {
        return "UpdateBlob: " + text +
               (blob.file ? " (BLOB temporary file)" : " (BLOB size:" + number::image(blob.bytes.size()) + ")");
    });
    const bool is_updated = BlobWriter(place, blob, operation).write(text);
    trace_sql(connection, "UpdateBlob end");
    return is_updated;
}

} // namespace nrstruct_sql
