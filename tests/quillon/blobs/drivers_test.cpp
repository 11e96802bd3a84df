// BLOBs with ODBC drivers that behave differently from the three real ones, which tests/program/blobs_test.cpp uses.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "process/threads/last_sql_error.h"
#include "quillon/blobs/blob_read.h"
#include "quillon/blobs/blob_update.h"
#include "tests/quillon/nrstruct_sql/sql_layer.h"

namespace nrstruct_sql {
namespace {

using Texts = std::vector<std::string>;

struct BlobDrivers : testing::Test {
    BlobDrivers() {
        table.qualified_name = "t";
        where.text = "id = 1";
    }

    // Reads a BLOB and returns its blocks, or the whole BLOB when the block size is 0. After a failure, the error message
    // follows.
    Texts read(std::size_t block_size) {
        Texts got;
        const auto keep = [&](const TBLOBREADING::Block& block) { return got.emplace_back(block.begin(), block.end()), true; };
        const TREADBLOB result = ReadBlob({place, block_size, keep}, worker.connection, worker.caller);
        if (block_size == 0) keep(result.data);
        if (!result.success) got.push_back(threadvalue_errormsg::SQLERROR_ATTRIBUTE);
        return got;
    }

    // Writes a BLOB and returns the driver's calls that matter here. After a failure, the error message follows.
    Texts update(const TNEWBLOB& blob) {
        driver.calls();
        const bool is_updated = UpdateBlob(place, blob, worker.connection, worker.caller);
        Texts calls = driver.calls({"SQLExecute", "SQLParamData", "SQLPutData", "SQLCancel", "SQLFreeHandle", "SQLEndTran"});
        if (!is_updated) calls.push_back(threadvalue_errormsg::SQLERROR_ATTRIBUTE);
        return calls;
    }

    const WrittenLines written;
    const ScriptedDriver driver;
    WorkerAtWork worker;
    utility::TTABLECOLUMNS table;
    TWHERE where;
    const TBLOBPLACE place{table, "data", where};
};

TEST_F(BlobDrivers, NeedNotTellTheLength) {
    std::string blob;
    for (int number = 0; blob.size() < 130'000; ++number) blob += std::to_string(number);
    for (const std::size_t size : {0u, 32'000u, 64'001u, 130'000u}) {
        const std::string bytes = blob.substr(0, size);
        driver.add("no_total\nalways SQLExecute SUCCESS\nrow " + bytes + "|more");
        EXPECT_TRUE(read(0) == Texts{bytes}) << size;
        for (const std::size_t block_size : {32'000u, 50'000u}) {
            Texts blocks;
            for (std::size_t at = 0; at <= size; at += block_size) blocks.push_back(bytes.substr(at, block_size));
            EXPECT_TRUE(read(block_size) == blocks) << size << " in blocks of " << block_size;
        }
    }
}

TEST_F(BlobDrivers, AReadThatBreaksOffIsNoBlob) {
    driver.add("always SQLExecute INFO 01000 0 a remark\nrow abcdefg");
    EXPECT_EQ(read(3), (Texts{"abc", "def", "g"}));
    driver.add("answer SQLGetData SUCCESS\nanswer SQLGetData ERROR HY000 5 gone");
    EXPECT_EQ(read(3), (Texts{"abc", "", "(HY000)gone ErrorCode= 5"}));
    driver.add("answer SQLGetData SUCCESS\nanswer SQLGetData NO_DATA");
    EXPECT_EQ(read(3).back(),
              "ReadBlob: table t, the driver has not delivered the bytes that it had announced, aborting operation.");
    driver.add("announce 7");
    EXPECT_EQ(read(3), (Texts{"abc", "",
                              "ReadBlob: table t, the driver has not delivered the bytes that it had announced, aborting "
                              "operation."}));
    driver.add("announce 3000000000");
    EXPECT_EQ(read(0), (Texts{"", "ReadBlob: table t, the BLOB is too large for one answer, aborting operation."}));
}

TEST_F(BlobDrivers, OnlyLargeOnesAreSentAtExecution) {
    const std::vector<std::uint8_t> bytes(32'001);
    driver.add("always SQLExecute INFO 01000 0 a remark");
    EXPECT_EQ(update({.bytes = std::span(bytes).first(32'000)}),
              (Texts{"SQLExecute 32000 bytes -> INFO", "SQLFreeHandle STMT", "SQLEndTran COMMIT"}));
    driver.add("always SQLExecute SUCCESS");
    EXPECT_EQ(update({.bytes = bytes}), (Texts{"SQLExecute 32001 bytes to come", "SQLParamData", "SQLPutData 32001",
                                               "SQLParamData", "SQLFreeHandle STMT", "SQLEndTran COMMIT"}));
}

TEST_F(BlobDrivers, NothingIsCommittedAfterAFailingPiece) {
    const TemporaryDirectory directory;
    platform::NamelessFile file(directory / "upload");
    file.append(std::vector<std::uint8_t>(2 << 20));
    const TNEWBLOB blob{.file = &file, .piece_size = 5 << 20};
    const std::string execute = "SQLExecute 2097152 bytes to come", piece = "SQLPutData 1048576";

    driver.add("answer SQLPutData INFO 01000 0 a remark\nanswer SQLPutData ERROR HY000 28 no room");
    EXPECT_EQ(update(blob), (Texts{execute, "SQLParamData", piece + " -> INFO", piece + " -> ERROR", "SQLCancel",
                                   "SQLFreeHandle STMT", "SQLEndTran ROLLBACK", "(HY000)no room ErrorCode= 28"}));
    EXPECT_EQ(worker.connection.last_error, "[UpdateBlob] SQLPutData");

    driver.add("answer SQLParamData SUCCESS\nanswer SQLParamData ERROR 23000 2 refused");
    EXPECT_EQ(update(blob), (Texts{execute, "SQLParamData", piece, piece, "SQLParamData -> ERROR", "SQLCancel",
                                   "SQLFreeHandle STMT", "SQLEndTran ROLLBACK", "(23000)refused ErrorCode= 2"}));
    EXPECT_EQ(worker.connection.last_error, "[UpdateBlob] SQLParamData2");

    EXPECT_EQ(update(blob),
              (Texts{execute, "SQLParamData", piece, piece, "SQLParamData", "SQLFreeHandle STMT", "SQLEndTran COMMIT"}));
}

} // namespace
} // namespace nrstruct_sql
