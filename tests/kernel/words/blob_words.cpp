#include "tests/kernel/words/blob_words.h"

#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string_view>
#include <vector>

#include "tests/kernel/blob_requests.h"
#include "tests/kernel/rows_text.h"
#include "values/global/record.h"

namespace stand_in {

using m::db::CDB_BLOB_CTRLMSG;

namespace {

std::vector<std::uint8_t> bytes_of_file(const std::string& name) {
    std::vector<std::uint8_t> bytes(std::filesystem::file_size(name));
    if (!std::ifstream(name, std::ios::binary).read(reinterpret_cast<char*>(bytes.data()), std::ssize(bytes)))
        throw std::runtime_error("cannot read " + name);
    return bytes;
}

void write(std::ofstream& file, Bytes bytes) {
    if (!file.write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes))) throw std::runtime_error("cannot write");
}

// Removes the name of the file from the arguments of put_blob or get_blob, and returns it.
std::string next_file(std::string& words) {
    std::string before;
    for (int word = 0; word < 3; ++word) before += next_word(words) + " ";
    const std::string file = next_word(words);
    words.insert(0, before);
    return file;
}

Reply put(Names& names, std::string words) {
    const std::string file = next_file(words);
    CDB_BLOB_CTRLMSG request = blob_request(names, words);
    request.bBlobIsNULL = file == "NULL";
    const auto bytes = request.bBlobIsNULL ? std::vector<std::uint8_t>() : bytes_of_file(file);
    return {outcome_of(*put_blob(names.kernel, request, bytes)), {}, {}};
}

Reply get(Names& names, std::string words) {
    std::ofstream file(next_file(words), std::ios::binary);
    std::size_t count = 0;
    const auto answer = get_blob(names.kernel, blob_request(names, words), [&](Bytes block) {
        write(file, block);
        count += block.size();
    });
    Reply reply{outcome_of(*answer), {}, {}};
    if (const auto* const read = dynamic_cast<const m::db::CDB_ANSREADBLOBMSG*>(answer.get()))
        reply.outcome += read->BlobIsNull && count == 0 ? ", NULL" : ", " + std::to_string(count) + " bytes";
    return reply;
}

Reply abort_put(Names& names, std::string words) {
    CDB_BLOB_CTRLMSG request = blob_request(names, words);
    const auto block = some_bytes(static_cast<std::size_t>(request.blockSize));
    request.ctrlData.operation = m::db::TDBOPERATION::DB_UPDATE;
    request.blobData.assign(block.begin(), block.end());
    const BlobTransfer transfer(names.kernel, request);
    transfer.send_block(block);
    transfer.abort();
    return {};
}

Reply abort_get(Names& names, std::string words) {
    const BlobTransfer transfer(names.kernel, blob_request(names, words));
    transfer.next();
    transfer.abort();
    return {};
}

Reply read_slowly(Names& names, std::string words) {
    names.kernel.read_slowly(std::stoll(words));
    return {};
}

Reply make_file(Names&, std::string words) {
    std::ofstream file(next_word(words), std::ios::binary);
    write(file, some_bytes(std::stoull(words)));
    return {};
}

Reply compare(Names&, std::string words) {
    const std::string first = next_word(words);
    return {bytes_of_file(first) == bytes_of_file(words) ? "equal" : "different", {}, {}};
}

constexpr DatabaseWord words_on_blobs[] = {
    {"put_blob", put},
    {"get_blob", get},
    {"abort_put_blob", abort_put},
    {"abort_get_blob", abort_get},
    {"read_slowly", read_slowly},
    {"make_file", make_file},
    {"compare", compare},
};

} // namespace

CDB_BLOB_CTRLMSG blob_request(const Names& names, std::string words) {
    CDB_BLOB_CTRLMSG request;
    m::db::TDBCTRLREC& data = request.ctrlData;
    const Named target = object(names, next_word(words), data.dbTransId);
    data.bDbsOperation = target.table == 0;
    data.DbTableId = data.bDbsOperation ? target.id() : target.table;
    data.Handle = data.bDbsOperation ? 0 : target.number;
    request.blobColName = krvu::sbutf8::BOUNDED_64(std::string_view(next_word(words)));
    request.blockSize = std::stoi(next_word(words));
    if (const std::size_t where = words.find("where "); where != std::string::npos) {
        data.Condition = words.substr(where + 6);
        if (where > 0) data.conditionValue = next_rows(words);
    } else if (words.starts_with("key ")) {
        next_word(words);
        data.dataValue = global::Rec_Get_Element(next_rows(words), 1, 1);
    } else if (!words.empty()) {
        data.dataValue = next_rows(words, target.kinds);
        data.dataValue.record().word = target.structure;
    }
    return request;
}

std::span<const DatabaseWord> blob_words() { return words_on_blobs; }

} // namespace stand_in
