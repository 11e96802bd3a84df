#include "quillon/blobs/executors.h"

#include <cstddef>
#include <exception>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "messages/m-db/answers.h"
#include "quillon/blobs/blob_read.h"
#include "quillon/blobs/blob_update.h"
#include "quillon/blobs/dbblobreadwrite.h"
#include "quillon/reports/log.h"
#include "quillon/state/db_log.h"
#include "quillon/tables/rows/table_request.h"
#include "quillon/worker/large_answers.h"

namespace utility {

using namespace nrstruct_sql;
using m::db::TDBOPERATION;
using mess32::TRESULTCODE;
using mess32::TTRANSSTATUS;

namespace {

TCONTEXTKIND context_kind(const m::db::TDBCTRLREC& request) {
    using enum TCONTEXTKIND;
    if (request.operation == TDBOPERATION::DB_READ) return request.bDbsOperation ? DBS_READ_BLOB : DB_READ_BLOB;
    return request.bDbsOperation ? DBS_UPDATE_BLOB : DB_UPDATE_BLOB;
}

class BlobControl {
public:
    BlobControl(Worker& worker, const m::db::CDB_BLOB_CTRLMSG& message, TMSGQUEUEEL& element)
        : worker_(worker), con_(worker.con), message_(message), request_(message.ctrlData), upload_(std::move(element.upload)),
          rows_(worker, request_, element.table, context_kind(request_)) {}

    void run() {
        const std::optional<Refusal> refusal = execute();
        upload_.reset();
        if (refusal) worker_.refuse(*refusal);
    }

private:
    std::optional<Refusal> execute() {
        if (auto refusal = rows_.open(rows_.is_reading() ? TRESULTCODE::INVALID_ACCESS : TRESULTCODE::EDIT_DISABLE))
            return refusal;
        if (auto refusal = rows_.make_ready()) return refusal;
        const bool is_key_apart = request_.dataValue.kind() == global::TUNIVALKIND::NAN_;
        const global::TUNIVAL& key = is_key_apart ? request_.conditionValue : request_.dataValue;
        const bool is_bare_key = request_.Condition.empty() && key.kind() != global::TUNIVALKIND::REC;
        const TWHERE where = is_bare_key ? Where_Only_Key(rows_.columns(), key, con_) : rows_.condition(key);
        if (where.text.empty()) return After_SQL_Error(TRESULTCODE::BAD_CONDITION);
        const TBLOBPLACE place{rows_.columns(), message_.blobColName, where};
        if (rows_.is_reading()) return read(place);
        if (auto refusal = rows_.check_keys(where, key, is_bare_key ? 0 : 1)) return refusal;
        return update(place);
    }

    template <class Status>
    std::unique_ptr<Status> success() const {
        return Status_Answer<Status>(request_.TransactId, {.result = TRESULTCODE::OK}, TTRANSSTATUS::TR_SUCCESS);
    }

    // --- reading

    std::optional<Refusal> read(const TBLOBPLACE& place) {
        const std::int32_t transfer = message_.kContext;
        if (transfer != 0 && !dbblobreadwrite::Is_Open(transfer)) return Refusal{}; // nobody receives this answer
        const TBLOBREADING reading{.place = place,
                                   .block_size = transfer == 0 ? 0 : static_cast<std::size_t>(message_.blockSize),
                                   .send_block = [this](TBLOBREADING::Block& block) { return send_block(block); }};
        worker_.at(U_BLOBCONTROL(1));
        TREADBLOB result = ReadBlob(reading, con_, worker_.caller());
        worker_.at(U_BLOBCONTROL(2));
        if (!result.success) return After_SQL_Error(TRESULTCODE::ODBC_ERROR);
        try {
            auto answer = success<m::db::CDB_ANSREADBLOBMSG>();
            answer->data.swap(result.data);
            answer->BlobIsNull = result.is_null;
            if (transfer == 0) answer->header = message_.header;
            worker_.answer({.message = std::move(answer), .priority = message_.header.priority, .transfer = transfer});
        } catch (const std::exception&) {
            Log_And_Alarm({.log = con_.log, .name = con_.label, .also_main = con_.debug},
                          std::string(con_.name) + "exception in ReadBlob: ");
            return Refusal{};
        }
        return std::nullopt;
    }

    // Sends as many blocks together as one turn allows. So a download gets the network as often as a large result.
    bool send_block(TBLOBREADING::Block& block) {
        constexpr std::size_t object = 256; // what each block needs besides; some clients ask for blocks of a few bytes
        const bool is_last = std::cmp_less(block.size(), message_.blockSize);
        unsent_bytes_ += block.size() + object;
        auto message = std::make_unique<m::db::CDB_BLOB_DATAMSG>();
        message->data.swap(block);
        unsent_.push_back({.message = std::move(message), .transfer = message_.kContext});
        if (!is_last && unsent_bytes_ < most_in_turn) return true;
        unsent_bytes_ = 0;
        std::vector<Answer> blocks = std::exchange(unsent_, {});
        return Send_When_There_Is_Room(con_, blocks, [&] { return dbblobreadwrite::Is_Open(message_.kContext); });
    }

    // --- replacing

    std::optional<Refusal> update(const TBLOBPLACE& place) {
        const TNEWBLOB blob{.is_null = message_.bBlobIsNULL,
                            .file = upload_.get(),
                            .bytes = message_.blobData,
                            .piece_size = static_cast<std::size_t>(message_.blockSize)};
        worker_.at(U_BLOBCONTROL(3));
        const bool is_updated = UpdateBlob(place, blob, con_, worker_.caller());
        worker_.at(U_BLOBCONTROL(4));
        if (!is_updated) return After_SQL_Error(TRESULTCODE::ODBC_ERROR);
        worker_.answer({.message = success<m::CTRANSSTATUS>(), .transfer = message_.kContext});
        return std::nullopt;
    }

    Worker& worker_;
    TCONDETAIL& con_;
    const m::db::CDB_BLOB_CTRLMSG& message_;
    const m::db::TDBCTRLREC& request_;
    std::unique_ptr<platform::NamelessFile> upload_;
    TableRequest rows_;
    std::vector<Answer> unsent_; // blocks of a download
    std::size_t unsent_bytes_ = 0;
};

} // namespace

void Set_Blob_Executors() { Set_Executor<m::db::CDB_BLOB_CTRLMSG, Exec_Blob_Ctrl>(); }

void Exec_Blob_Ctrl(Worker& worker, const m::db::CDB_BLOB_CTRLMSG& request, TMSGQUEUEEL& element) {
    const TDBOPERATION operation = request.ctrlData.operation;
    const std::string name(Blob_Operation_Image(operation, request.ctrlData.bDbsOperation));
    Db_Trace(worker.con, name + " BEG");
    if (operation == TDBOPERATION::DB_READ || operation == TDBOPERATION::DB_UPDATE) {
        BlobControl(worker, request, element).run();
    } else {
        worker.needs_no_answer();
    }
    Db_Trace(worker.con, name + " END");
}

} // namespace utility
