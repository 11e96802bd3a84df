#include "quillon/blobs/dbblobreadwrite.h"

#include <limits>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <typeinfo>
#include <utility>

#include "client/connection/send.h"
#include "client/transactions/transaction_store.h"
#include "console/hub/hub.h"
#include "foundation/text/numbers/image.h"
#include "messages/core/class_registry.h"
#include "messages/m/roots.h"
#include "process/diagnostics/debug_categories.h"
#include "process/locks/locks.h"
#include "process/os/files_and_process.h"
#include "process/texts/text_fields.h"
#include "quillon/state/answers.h"
#include "quillon/worker/dbctx.h"

namespace dbblobreadwrite {

using cono::Line_Kind;
using m::db::CDB_BLOB_CTRLMSG;
using m::db::TDBOPERATION;
using mess32::TRESULTCODE;
using strutils::in_quotes;
using namespace transstore::data;

namespace {

std::int32_t trace_category = 0;

std::unique_ptr<m::CTRANSSTATUS> refusal(std::int32_t TransactId, std::string text,
                                         TRESULTCODE result = TRESULTCODE::OTHER_ERROR) {
    return utility::Status_Answer<m::CTRANSSTATUS>(TransactId, {.result = result, .text = std::move(text)});
}

// What the request refers to at this moment.
References references_of(const m::db::TDBCTRLREC& request) {
    References found;
    const std::int32_t id = request.bDbsOperation ? request.dbTransId : request.Handle;
    if (id != 0) found.handle = utility::Trans_Find2(id);
    if (found.handle && found.handle->Doomed) found.handle = nullptr; // its number may belong to one that is just being opened
    found.context = dbctx::Context_Now(found.handle && !request.bDbsOperation ? found.handle->owner : request.idOwner);
    found.table = utility::Find_Table(found.handle && found.handle->table ? found.handle->table->id : request.DbTableId);
    if (!found.table) return found;
    found.definitions = found.table->definitions();
    const auto database = utility::Lookup_Locked(found.definitions.table->database_id());
    if (database) found.database = database->definition.get();
    return found;
}

bool is_same_place(const References& earlier, const References& later) {
    if (!earlier.database || !later.database) return earlier.database == later.database;
    return Is_Same_Place(*earlier.database, *later.database);
}

// Whether the request still means the same row. A database transaction stays where it has begun when its database gets another
// data source.
bool mean_the_same(const References& earlier, const References& later) {
    if ((earlier.handle && earlier.handle != later.handle) || earlier.table != later.table) return false;
    if (!later.table) return true;
    const bool is_in_transaction = later.handle && later.handle->dbTransId > 0;
    return Still_Hold(earlier.definitions, later.definitions) && (is_in_transaction || is_same_place(earlier, later));
}

// One transfer. The transaction store owns it. All functions except `send` and `end_with` run on the message-processing thread.
class CCLIENT2NDHND final : public CTS_TRANS {
public:
    explicit CCLIENT2NDHND(Forward forward) : forward_(forward) {}

    void TransAccept(const CDB_BLOB_CTRLMSG& request, TTRANSSTOREDATA& store);
    void Handle_Message(const m::CMESSAGE& message) override;
    void Trans_Ended() override { TransClose("kernel crashed!"); }
    std::string Image() const override { return "DB-BLOB-CONTROL[CClient2NdHnd]"; }

    void send(m::CMESSAGE& answer) const;
    // Ends the transfer with this status. If several threads call this at the same time, only the first call has an effect.
    void end_with(m::CMESSAGE& status, std::string reason);

private:
    void begin_upload(const CDB_BLOB_CTRLMSG& request);
    void append(std::span<const std::uint8_t> block);
    void end_upload();
    void refuse(std::int32_t TransactId, const std::string& reason, TRESULTCODE result = TRESULTCODE::OTHER_ERROR);
    void TransClose(std::string reason);
    bool leave_registry(std::string reason);

    void log(const auto& text) const {
        if (debuginfo::Is_On(trace_category)) cono::Put_Line(Image() + ": " + text(), Line_Kind::D);
    }
    void log_error(std::string_view text) const { cono::Put_Line(Image().append(": ").append(text), Line_Kind::E); }

    const Forward forward_;
    // Both are set before another thread can find the transfer.
    TTRANSHANDLE transaction_;
    std::int32_t key_ = 0;
    // The reason why the transfer has ended; empty until then. Guarded by the registry's lock.
    std::string status_text_;

    // Only while the blocks of an upload arrive: the request without its bytes, what it referred to when the first block came,
    // and the file with the blocks. The file is null if writing it has failed.
    std::unique_ptr<CDB_BLOB_CTRLMSG> stored_;
    References meant_;
    std::unique_ptr<platform::NamelessFile> file_;
};

// --- the transfers that have not ended, by their keys

struct Registry {
    synchro::TCRITICALSECTION lock{synchro::LockPlace::blob_transfer};
    // These pointers are weak, because the store releases a context without notice when its transaction's number is used again.
    std::map<std::int32_t, std::weak_ptr<CCLIENT2NDHND>> transfers;
    std::int32_t last_key = 0;

    // Under the lock.
    std::int32_t insert(const std::shared_ptr<CCLIENT2NDHND>& transfer) {
        std::erase_if(transfers, [](const auto& entry) { return entry.second.expired(); });
        do {
            last_key = last_key % std::numeric_limits<std::int32_t>::max() + 1;
        } while (!transfers.emplace(last_key, transfer).second);
        return last_key;
    }

    std::shared_ptr<CCLIENT2NDHND> find(std::int32_t key) {
        const synchro::Guard guard(lock);
        const auto found = transfers.find(key);
        return found == transfers.end() ? nullptr : found->second.lock();
    }
};

Registry& registry() {
    static Registry& only = *new Registry;
    return only;
}

// --- the beginning

void CCLIENT2NDHND::TransAccept(const CDB_BLOB_CTRLMSG& request, TTRANSSTOREDATA& store) {
    transaction_ = store.Register_Context(request.header, *this);
    {
        const synchro::Guard guard(registry().lock);
        key_ = registry().insert(std::static_pointer_cast<CCLIENT2NDHND>(shared_from_this()));
    }
    const m::db::TDBCTRLREC& control = request.ctrlData;
    if (request.blockSize < 0)
        return refuse(control.TransactId, "block size " + number::image(request.blockSize) + " is wrong!");
    if (control.operation == TDBOPERATION::DB_READ) {
        log([&] { return "TransAccept - reading column " + in_quotes(request.blobColName) + " was started."; });
    } else if (control.operation != TDBOPERATION::DB_UPDATE) {
        return refuse(control.TransactId, "operation " + enumeration::image_or_number(control.operation) + " is wrong!");
    } else if (std::cmp_less(request.blobData.size(), request.blockSize)) {
        log([&] {
            return "TransAccept - updating column " + in_quotes(request.blobColName) + " ( NULL / ONE SLICE ) was started.";
        });
    } else {
        return begin_upload(request);
    }
    forward_(request, key_, {}, nullptr);
}

void CCLIENT2NDHND::begin_upload(const CDB_BLOB_CTRLMSG& request) {
    stored_ = std::make_unique<CDB_BLOB_CTRLMSG>();
    stored_->ctrlData = request.ctrlData;
    stored_->blobColName = request.blobColName;
    stored_->bBlobIsNULL = request.bBlobIsNULL;
    stored_->blockSize = request.blockSize;
    stored_->fileName = os_services::New_Guid_Text();
    meant_ = references_of(request.ctrlData);
    try {
        file_ = std::make_unique<platform::NamelessFile>(stored_->fileName);
    } catch (const platform::DEVICE_ERROR& failure) {
        log_error(failure.message());
    }
    log([&] {
        return "TransAccept - creating temporary file " + in_quotes(stored_->fileName) + (file_ ? " was started." : " failed!");
    });
    append(request.blobData);
}

// --- what the client sends

void CCLIENT2NDHND::Handle_Message(const m::CMESSAGE& message) {
    const auto name = [&] { return std::string(messages::External_Name(message)); };
    if (Is_Trans_Closing(message.header.transKind)) {
        const auto* const end = dynamic_cast<const m::CTRANSSTATUS*>(&message);
        if (!end) log_error("ended by " + name() + " in place of a status.");
        return TransClose(end ? enumeration::image_or_number(end->status.result) : name());
    }
    if (!stored_) return log_error("unexpected " + name() + " was dropped.");
    const auto* const block = dynamic_cast<const m::db::CDB_BLOB_DATAMSG*>(&message);
    if (!block) return refuse(stored_->ctrlData.TransactId, "unexpected " + name() + " in place of a data block!");
    append(block->data);
    if (std::cmp_less(block->data.size(), stored_->blockSize)) end_upload();
}

void CCLIENT2NDHND::append(std::span<const std::uint8_t> block) {
    if (!file_) return;
    try {
        file_->append(block);
    } catch (const platform::DEVICE_ERROR& failure) {
        file_.reset(); // frees the space on the disk immediately
        log_error(failure.message());
    }
    log([&] { return " DATA BLOCK size = " + number::image(block.size()); });
}

void CCLIENT2NDHND::end_upload() {
    const std::unique_ptr<const CDB_BLOB_CTRLMSG> request = std::move(stored_);
    const References meant = std::exchange(meant_, {});
    const m::db::TDBCTRLREC& control = request->ctrlData;
    if (!file_) return refuse(control.TransactId, "filling temporary file " + in_quotes(request->fileName) + " failed!");
    if (!mean_the_same(meant, references_of(control)))
        return refuse(control.TransactId, "what the request refers to has changed during the upload!",
                      TRESULTCODE::STRUCT_CHANGE);
    log([&] {
        return "request for update column " + in_quotes(request->blobColName) + " from temporary file " +
               in_quotes(request->fileName) + " was sent to DB.";
    });
    forward_(*request, key_, meant, std::move(file_));
}

// --- what the client gets

void CCLIENT2NDHND::send(m::CMESSAGE& answer) const {
    Set_Trans(answer.header, Answer_Trans(transaction_));
    client::Send_Message(answer, {.is_answer = true});
}

void CCLIENT2NDHND::end_with(m::CMESSAGE& status, std::string reason) {
    if (!leave_registry(std::move(reason))) return;
    Set_Trans(status.header, Unregister_Context(transaction_, *this));
    client::Send_Message(status, {.is_answer = true});
}

void CCLIENT2NDHND::refuse(std::int32_t TransactId, const std::string& reason, TRESULTCODE result) {
    stored_.reset();
    file_.reset();
    end_with(*refusal(TransactId, reason, result), reason);
}

// --- the end

// Returns false if the transfer has left the registry before.
bool CCLIENT2NDHND::leave_registry(std::string reason) {
    const synchro::Guard guard(registry().lock);
    if (!status_text_.empty()) return false;
    status_text_ = std::move(reason);
    registry().transfers.erase(key_);
    return true;
}

// The reason is only stored if there is none yet.
void CCLIENT2NDHND::TransClose(std::string reason) {
    leave_registry(std::move(reason)); // after that, the text does not change any more
    stored_.reset();
    file_.reset();
    log([&] { return "TransClose - " + status_text_; });
}

} // namespace

void Initialize() {
    trace_category = debuginfo::Register("DBG.QUILLON.BLOB", "Event - Kernel - Quillon BLOB transactions debug info");
    utility::Send_To_Transfer = &Blob_Result;
}

void Handle_Request(const CDB_BLOB_CTRLMSG& request, Forward forward) {
    if (request.blockSize == 0) return forward(request, 0, {}, nullptr);
    const std::uint8_t kind = request.header.transKind;
    if (kind != transstore::BEGIN && kind != transstore::BEGIN_WITHOUT_CONTEXT) {
        const auto answer = refusal(request.ctrlData.TransactId, "data blocks need a transaction that stays open!");
        Set_Trans(answer->header, Answer_At_Once(request.header));
        return client::Send_Message(*answer, {.is_answer = true});
    }
    // If there is no store, the kernel connection has ended, and with it the client's transaction.
    if (const auto store = pgTransStoreData()) std::make_shared<CCLIENT2NDHND>(forward)->TransAccept(request, *store);
}

void Blob_Result(std::int32_t key, m::CMESSAGE& answer) {
    if (key == 0) return client::Send_Message(answer, {.is_answer = true});
    const std::shared_ptr<CCLIENT2NDHND> transfer = registry().find(key);
    if (!transfer) return;
    if (typeid(answer) != typeid(m::CTRANSSTATUS)) return transfer->send(answer);
    transfer->end_with(answer, enumeration::image_or_number(static_cast<const m::CTRANSSTATUS&>(answer).status.result));
}

bool Is_Open(std::int32_t key) { return registry().find(key) != nullptr; }

} // namespace dbblobreadwrite
