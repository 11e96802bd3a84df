#include "quillon/blobs/blob_read.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <string>
#include <utility>

#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"

namespace nrstruct_sql {

namespace {

using Block = TBLOBREADING::Block;

// The length is a signed 32-bit number in the message, and also in the envelope in which the kernel passes the message on.
constexpr std::size_t largest_answer = std::numeric_limits<std::int32_t>::max() - 1024;

class BlobReader {
public:
    BlobReader(const TBLOBREADING& reading, const Operation& operation)
        : reading_(reading), operation_(operation), connection_(operation.connection) {}

    TREADBLOB read(const std::string& text) {
        TREADBLOB result;
        if (find_row(text)) {
            result.success = reading_.block_size == 0 ? read_whole(result.data) : read_blocks();
            result.is_null = result.success && is_null_;
            if (!result.success) result.data = Block();
            trace_sql(connection_, [&] { return "ReadBlob end" + remark(result); });
        }
        ReadBlob_Free_Statement();
        end_reading(connection_);
        return result;
    }

private:
    bool find_row(const std::string& text) {
        const TBLOBPLACE& place = reading_.place;
        if (!Bind_Where_Keys({"ReadBlob", place.table, place.where, D_READBLOB(31)}, text, 1, operation_, statement_,
                             parameters_))
            return false;
        begin_reading(connection_);
        const Outcome executed = operation_.step(
            {.position = D_READBLOB(3), .accept = Accept::no_data, .report = true}, statement_,
            [&] { return statement_.execute(); }, [] { return "[ReadBlob] SQLExecDirect"; });
        if (executed != Outcome::done) return false;
        const Outcome fetched = operation_.step(
            {.position = D_READBLOB(5), .accept = Accept::no_data, .report = true}, statement_,
            [&] { return SQLFetch(statement_.handle()); }, [] { return "[ReadBlob] SQLFetch"; });
        if (fetched == Outcome::failed) trace_sql(connection_, "ReadBlob end with SQLFetch error");
        is_read_as_text_ = connection_.driver.cuts_pieces_of_texts && is_text();
        return fetched == Outcome::done;
    }

    bool is_text() const {
        SQLLEN type = SQL_UNKNOWN_TYPE;
        SQLColAttributeW(statement_.handle(), 1, SQL_DESC_TYPE, nullptr, 0, nullptr, &type);
        return is_any_text_type(static_cast<std::int32_t>(type));
    }

    bool read_whole(Block& data) {
        while (rest_ != 0) {
            if (data.size() + rest_.value_or(1) > largest_answer) return fail("the BLOB is too large for one answer");
            if (!read_more(data, largest_answer, D_READBLOB(7))) return false;
        }
        return true;
    }

    bool read_blocks() {
        // Sending the blocks can take long. The driver has the row already, so the table need not stay locked until then.
        if (!ending_closes_cursors(connection_)) end_reading(connection_);
        const std::size_t size = reading_.block_size;
        for (Block block;; block.clear()) {
            bool is_read = true;
            while (is_read && rest_ != 0 && block.size() < size) is_read = read_more(block, size, D_READBLOB(9));
            const bool is_last = block.size() < size;
            is_unwanted_ = !reading_.send_block(block);
            if (is_last || is_unwanted_) return is_read && !is_unwanted_;
        }
    }

    // Appends the next bytes, up to `limit` in total. Reads as many bytes as the driver has announced. If the driver has not
    // announced a number, doubles the length of `bytes`.
    bool read_more(Block& bytes, std::size_t limit, Position position) {
        const std::size_t before = bytes.size();
        const std::size_t room = std::min(limit - before, rest_.value_or(std::max(before, small_blob)));
        const std::size_t terminator = is_read_as_text_ ? 1 : 0;
        bytes.reserve(before + room + terminator);
        bytes.resize(before + room + terminator);
        SQLLEN length = 0; // of the bytes that were left before the call
        const Outcome outcome = operation_.step(
            {.position = position, .accept = Accept::no_data, .report = true}, statement_,
            [&] {
                return SQLGetData(statement_.handle(), 1, is_read_as_text_ ? SQL_C_CHAR : SQL_C_BINARY, &bytes[before],
                                  static_cast<SQLLEN>(room + terminator), &length);
            },
            [] { return "[ReadBlob] SQLGetData"; });
        if (outcome == Outcome::done && length == SQL_NO_TOTAL) {
            rest_.reset();
            return true;
        }
        is_null_ = outcome == Outcome::done && length == SQL_NULL_DATA;
        const auto left = static_cast<std::size_t>(outcome == Outcome::done && !is_null_ ? length : 0);
        // A driver that cannot deliver a column in pieces announces the length of the whole column each time.
        const bool is_wrong = outcome != Outcome::failed && (length < SQL_NULL_DATA || left != rest_.value_or(left));
        const std::size_t got = is_wrong ? 0 : std::min(left, room);
        bytes.resize(before + got);
        rest_ = left - got;
        return is_wrong ? fail("the driver has not delivered the bytes that it had announced") : outcome != Outcome::failed;
    }

    bool fail(const std::string& reason) const {
        refuse(connection_, "ReadBlob: table " + reading_.place.table.qualified_name + ", " + reason + ", aborting operation.",
               operation_.caller);
        return false;
    }

    std::string remark(const TREADBLOB& result) const {
        if (is_unwanted_) return " (the transfer has ended)";
        if (!result.success) return " with SQLGetData error";
        return " (BLOB size" + (result.is_null ? " null" : number::image(result.data.size())) + ")";
    }

    void ReadBlob_Free_Statement() {
        if (!statement_) return;
        connection_.position = D_READBLOB(1);
        statement_.free();
        connection_.position = D_READBLOB(2);
    }

    const TBLOBREADING& reading_;
    const Operation& operation_;
    TDBCONNECTION& connection_;
    Parameters parameters_;
    Statement statement_;             // after the buffers, so that it is destroyed first
    std::optional<std::size_t> rest_; // bytes; none if the driver has not announced their number
    bool is_read_as_text_ = false;
    bool is_null_ = false;
    bool is_unwanted_ = false;
};

} // namespace

TREADBLOB ReadBlob(const TBLOBREADING& reading, TDBCONNECTION& connection, const Caller& caller) {
    const Operation operation{connection, caller};
    const std::string& table = reading.place.table.qualified_name;
    connection.position = D_READBLOB(0);
    std::optional<std::string> column = Blob_Column_Text(reading.place, "ReadBlob", operation);
    if (!column) return {};
    if (connection.driver.takes_names_for_texts) column->insert(0, table + ".");
    const std::string text = "SELECT " + *column + " FROM " + table + " WHERE " + reading.place.where.text;
    trace_sql(connection, [&] { return "ReadBlob: " + text; });
    return BlobReader(reading, operation).read(text);
}

} // namespace nrstruct_sql
