// The program transfers BLOBs between other processes and real databases.
//
//     tests/odbc/with_databases build/asan/tests/program/tests-program --gtest_filter='*Blob*'
#include <signal.h>
#include <sys/resource.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <filesystem>
#include <string>
#include <thread>
#include <vector>

#include "tests/kernel/blob_requests.h"
#include "tests/kernel/words/blob_words.h"
#include "tests/program/database_run.h"
#include "tests/support/eventually.h"

namespace {

using m::db::CDB_BLOB_CTRLMSG;
using m::db::TDBOPERATION;
using stand_in::BlobTransfer;
using stand_in::outcome_of;
using stand_in::some_bytes;
using Blob = std::vector<std::uint8_t>;

// A column type that stores BLOBs in one of the databases.
struct Store {
    const char* name;
    Engine engine;
    std::string type;
    std::string as_hex; // an SQL expression for the column "data"
};
const Store sqlite_blobs{"sqlite", Engine::sqlite, "BLOB", "CASE WHEN data NOTNULL THEN hex(data) END"};
const Store bytea{"bytea", Engine::postgresql, "BYTEA", "upper(encode(data, 'hex'))"};
const Store large_objects{"lo", Engine::postgresql, "lo", "upper(encode(lo_get(data), 'hex'))"};
const Store oids{"oid", Engine::postgresql, "oid", large_objects.as_hex};
const Store mariadb{"mariadb", Engine::mariadb, "LONGBLOB", "hex(data)"};
void PrintTo(const Store& store, std::ostream* stream) { *stream << store.name; }

std::string hex(const Blob& bytes) {
    std::string text;
    for (const std::uint8_t byte : bytes) text += {"0123456789ABCDEF"[byte >> 4], "0123456789ABCDEF"[byte & 15]};
    return text;
}

// The table has the rows 1, 2 and 9 without BLOBs, and a constraint refuses BLOBs in row 9. All requests share one connection.
struct BlobRun : DatabaseRun {
    explicit BlobRun(const Store& its_store, const std::string& options = {})
        : DatabaseRun(its_store.engine, options), store(its_store) {
        database.client(std::string(store.engine == Engine::postgresql ? "CREATE EXTENSION lo;" : "") +
                        "CREATE TABLE pictures (id INTEGER PRIMARY KEY, name VARCHAR(20), data " + store.type +
                        ", CONSTRAINT no_picture CHECK (id < 9 OR data IS NULL));"
                        "INSERT INTO pictures VALUES (1, 'Úsek', NULL), (2, 'two', NULL), (9, 'nine', NULL);");
        run("database ONE " + database.data_source() + " NTC=1");
        run("structure PICTURE id:INT name:TEXT");
        run("table PICTURES ONE PICTURE " + table("pictures"));
    }

    CDB_BLOB_CTRLMSG request(const std::string& line) { return blob_request(words.names(), line); }
    CDB_BLOB_CTRLMSG upload(const std::string& line, const Blob& first_block) {
        CDB_BLOB_CTRLMSG message = request(line);
        message.ctrlData.operation = TDBOPERATION::DB_UPDATE;
        message.blobData.assign(first_block.begin(), first_block.end());
        return message;
    }
    std::string put(const std::string& line, const Blob& bytes) { return outcome_of(*put_blob(kernel, request(line), bytes)); }
    // Reads a BLOB and returns its bytes in hexadecimal, as the database's own client shows them, or the outcome of a failure.
    std::string get(const std::string& line) {
        Blob bytes;
        const auto answer = get_blob(kernel, request(line),
                                     [&](stand_in::Bytes block) { bytes.insert(bytes.end(), block.begin(), block.end()); });
        const auto* const read = dynamic_cast<const m::db::CDB_ANSREADBLOBMSG*>(answer.get());
        return !read ? outcome_of(*answer) : (read->BlobIsNull ? "NULL" : "") + hex(bytes);
    }
    std::string stored(int row) const {
        std::string text = database.client("SELECT " + store.as_hex + " FROM pictures WHERE id = " + std::to_string(row) + ";");
        text.pop_back();
        return text;
    }

    // The number of files with blocks of uploads: those that the process has open, and those that have a name in its directory.
    std::size_t files() const {
        const auto is_upload = [](const std::string& name) {
            return name[0] == '#' || (name.find_first_not_of("0123456789ABCDEF") >= 32 && name.size() >= 32);
        };
        std::size_t count = 0;
        std::error_code gone;
        for (const auto& entry : std::filesystem::directory_iterator("/proc/" + std::to_string(quillon.id()) + "/fd", gone))
            count += is_upload(std::filesystem::read_symlink(entry, gone).filename());
        for (const auto& entry : std::filesystem::directory_iterator(quillon.directory().path()))
            count += is_upload(entry.path().filename());
        return count;
    }

    // Ends the program's sessions at PostgreSQL that are in this state. Returns false when there was none.
    bool ends_sessions(const std::string& state) const {
        return !database
                    .client(
                        "SELECT pg_terminate_backend(pid, 60000) FROM pg_stat_activity WHERE datname = current_database() AND "
                        "pid <> pg_backend_pid() AND " +
                        state + ";")
                    .empty();
    }

    const Blob old = some_bytes(3000, 7);
    void store_old() { ASSERT_EQ(put("PICTURES data 0 (1)", old), "OK"); }
    void expect_no_harm() {
        EXPECT_TRUE(get("PICTURES data 1024 (1)") == hex(old));
        EXPECT_TRUE(stored(1) == hex(old));
        EXPECT_TRUE(eventually([&] { return files() == 0; }));
    }

    const Store store;
};

struct Blobs : testing::WithParamInterface<Store>, BlobRun {
    Blobs() : BlobRun(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(Stores, Blobs, testing::Values(sqlite_blobs, bytea, large_objects, oids, mariadb),
                         [](const auto& store) { return std::string(store.param.name); });

struct BlobTransfers : BlobRun {
    BlobTransfers() : BlobRun(sqlite_blobs, "/EDBG.QUILLON.BLOB") {}
};

struct BlobsBehindALock : BlobRun {
    BlobsBehindALock() : BlobRun(sqlite_blobs, "/EDBG.QUILLON") {}
};

struct BlobsAsLargeObjects : BlobRun {
    BlobsAsLargeObjects() : BlobRun(large_objects) {}
};

struct BlobsAsObjectNumbers : BlobRun {
    BlobsAsObjectNumbers() : BlobRun(oids) {}
};

struct BlobsOnMariadb : BlobRun {
    BlobsOnMariadb() : BlobRun(mariadb) {}
};

} // namespace

TEST_P(Blobs, ComeBackAsTheyWereStored) {
    expect({{"open h PICTURES", "OK"}});
    const std::string targets[] = {"PICTURES", "h"};
    const std::string rows[] = {"(1)", "key (1)", "where id = 1", "(0, 'Úsek') where id > #PAR# AND name = #PAR#"};
    std::uint32_t round = 0;
    for (const std::string block_size : {"0", "20000", "100000"}) {
        const auto line = [&] { return targets[round / 4 % 2] + " data " + block_size + " " + rows[round % 4]; };
        for (const std::size_t size : {1u, 0u, 32'000u, 32'001u, 40'000u, 64'001u}) {
            const Blob blob = some_bytes(size, ++round);
            SCOPED_TRACE(line() + ", bytes: " + std::to_string(size));
            EXPECT_EQ(put(line(), blob), "OK");
            EXPECT_TRUE(stored(1) == hex(blob));
            EXPECT_EQ(put("PICTURES data " + block_size + " (1)", blob), "OK") << "the same bytes again";
            EXPECT_TRUE(get(line()) == hex(blob));
        }
        // The key may also be where requests on whole rows can have it.
        CDB_BLOB_CTRLMSG key_apart = request("PICTURES data " + block_size + " (1)");
        key_apart.ctrlData.conditionValue = std::exchange(key_apart.ctrlData.dataValue, {});
        EXPECT_EQ(outcome_of(*put_blob(kernel, key_apart, old)), "OK");
        EXPECT_TRUE(stored(1) == hex(old));
        expect({{"put_blob h data " + block_size + " NULL (1)", "OK"}});
        EXPECT_EQ(stored(1), "NULL");
        EXPECT_EQ(get(line()), "NULL");
    }
    EXPECT_EQ(stored(2), "NULL");
    EXPECT_EQ(files(), 0U);
}

TEST_P(Blobs, AReadOfAnotherColumnEnds) {
    // PostgreSQL's driver cannot deliver a number in pieces.
    EXPECT_EQ(get("PICTURES id 2 (1)").substr(0, 19), store.engine == Engine::postgresql ? "TR_ERROR ODBC_ERROR" : "31");
    EXPECT_EQ(get("PICTURES data 2 (1)"), "NULL");
}

TEST_P(Blobs, ATextIsReadWholeInPiecesOfAnySize) {
    database.client("UPDATE pictures SET name = 'Ústí nad Labem' WHERE id = 1;");
    for (const std::string block_size : {"0", "1", "5", "8", "16", "17", "18"})
        EXPECT_EQ(get("PICTURES name " + block_size + " (1)"), "C39A7374C3AD206E6164204C6162656D") << block_size;
}

TEST_P(Blobs, BelongToTheirDatabaseTransaction) {
    store_old();
    const Blob blob = some_bytes(50'000);
    for (const std::string end : {"rollback", "commit"}) {
        expect({{"begin t ONE", "OK"}});
        EXPECT_EQ(put("PICTURES@t data 8192 (1)", blob), "OK");
        EXPECT_TRUE(get("PICTURES@t data 8192 (1)") == hex(blob));
        EXPECT_TRUE(stored(1) == hex(old));
        expect({{end + " t", "OK"}});
        EXPECT_TRUE(stored(1) == hex(end == "commit" ? blob : old));
    }
}

TEST_P(Blobs, WrongRequestsChangeNothing) {
    store_old();
    run("table READABLE ONE PICTURE " + table("pictures") + " 1 1");
    run("table HIDDEN ONE PICTURE " + table("pictures") + " 1 0");
    run("table BY_BOTH ONE PICTURE " + table("pictures") + " 1,2");
    expect({{"open reader PICTURES 1", "OK"}});
    const struct {
        std::string column, row, read, update; // read, update: how the answers begin; empty: not tried
    } cases[] = {
        {"PICTURES nothing", "(1)", "TR_ERROR ODBC_ERROR ", "TR_ERROR ODBC_ERROR "},
        {"PICTURES name='x',data", "(1)", "TR_ERROR ODBC_ERROR ", "TR_ERROR ODBC_ERROR "},
        {"PICTURES name,data", "(1)", "TR_ERROR ODBC_ERROR ", ""},
        {"PICTURES 1", "(1)", "TR_ERROR ODBC_ERROR ", ""},
        {"PICTURES id", "(1)", "", store.engine == Engine::postgresql ? "TR_ERROR ODBC_ERROR " : ""},
        {"PICTURES data", "(3)", "TR_ERROR ODBC_ERROR", "TR_ERROR ODBC_ERROR -70005"},
        {"PICTURES data", "where id = 3", "TR_ERROR ODBC_ERROR", "OK"},
        {"PICTURES data", "where id = = 1", "TR_ERROR ODBC_ERROR ", "TR_ERROR ODBC_ERROR "},
        {"PICTURES data", "", "TR_ERROR BAD_CONDITION", "TR_ERROR BAD_CONDITION"},
        {"PICTURES data", "key (NULL)", "TR_ERROR BAD_CONDITION", "TR_ERROR BAD_CONDITION"},
        {"BY_BOTH data", "key (1)", "TR_ERROR BAD_CONDITION", "TR_ERROR BAD_CONDITION"},
        {"BY_BOTH data", "(1, '" + std::string(5000, 'x') + "')", "", "TR_ERROR BAD_CONDITION"},
        {"READABLE data", "where id = 1; DELETE FROM pictures", "TR_ERROR ODBC_ERROR ", "TR_ERROR EDIT_DISABLE"},
        {"reader data", "(1)", hex(old), "TR_ERROR EDIT_DISABLE"},
        {"HIDDEN data", "(1)", "TR_ERROR INVALID_ACCESS", "TR_ERROR EDIT_DISABLE"},
        {"PICTURE data", "(1)", "TR_ERROR QLN_SEQUENCE_ERROR", "TR_ERROR QLN_SEQUENCE_ERROR"}, // a structure
    };
    for (const auto& wrong : cases) {
        for (const auto& [block_size, size] : {std::pair("0", 10u), {"0", 40'000u}, {"16000", 40'000u}}) {
            const std::string line = wrong.column + " " + block_size + " " + wrong.row;
            SCOPED_TRACE(line.substr(0, 80));
            if (!wrong.read.empty()) {
                EXPECT_EQ(get(line).substr(0, wrong.read.size()), wrong.read);
            }
            if (!wrong.update.empty()) {
                EXPECT_EQ(put(line, some_bytes(size)).substr(0, wrong.update.size()), wrong.update);
            }
        }
    }
    expect_no_harm();
    EXPECT_EQ(database.client("SELECT id, name FROM pictures ORDER BY id;"), "1|Úsek\n2|two\n9|nine\n");
}

TEST_P(Blobs, FaultsLeaveTheOldOne) {
    store_old();
    const Blob block = some_bytes(65'536);
    {
        SCOPED_TRACE("the client gives up, or is gone");
        const BlobTransfer transfer(kernel, upload("PICTURES data 65536 (1)", block));
        transfer.send_block(block);
        EXPECT_TRUE(eventually([&] { return files() == 1; }));
        transfer.end(mess32::TRESULTCODE::OTHER_ERROR);
        run("abort_put_blob PICTURES data 65536 (1)");
        expect_no_harm();
    }
    {
        SCOPED_TRACE("the disk is full");
        const rlimit small{1 << 20, RLIM_INFINITY}, none{RLIM_INFINITY, RLIM_INFINITY};
        ASSERT_EQ(prlimit(quillon.id(), RLIMIT_FSIZE, &small, nullptr), 0);
        const std::string answer = put("PICTURES data 65536 (1)", some_bytes(1'200'000));
        ASSERT_EQ(prlimit(quillon.id(), RLIMIT_FSIZE, &none, nullptr), 0);
        EXPECT_TRUE(answer.starts_with("TR_ERROR OTHER_ERROR: filling temporary file \"") && answer.ends_with("\" failed!"))
            << answer;
        expect_no_harm();
    }
    {
        SCOPED_TRACE("the database refuses it after the last piece");
        const std::string answer = put("PICTURES data 16000 (9)", block);
        EXPECT_TRUE(answer.starts_with("TR_ERROR ODBC_ERROR ") && answer.find("no_picture") != std::string::npos) << answer;
        expect_no_harm();
    }
    {
        SCOPED_TRACE("the database is switched off before the last block");
        const BlobTransfer transfer(kernel, upload("PICTURES data 65536 (1)", block));
        run("database ONE " + database.data_source() + " OFF");
        transfer.send_block({});
        EXPECT_EQ(outcome_of(*transfer.answer()), "TR_ERROR QLN_OFF");
        run("database ONE " + database.data_source());
        expect_no_harm();
    }
    SCOPED_TRACE("the process is killed");
    const BlobTransfer transfer(kernel, upload("PICTURES data 65536 (1)", block));
    EXPECT_TRUE(eventually([&] { return files() == 1; }));
    EXPECT_TRUE(get("PICTURES data 0 (1)") == hex(old)); // the upload has begun, so its file has no name any more
    kill(quillon.id(), SIGKILL);
    quillon.exit_code();
    EXPECT_EQ(files(), 0U);
    EXPECT_TRUE(stored(1) == hex(old));
}

namespace {

// The rows of the two tables are (id 1, place 2) and (id 2, place 1). A change of the key or of the columns' order changes
// which row a request means.
struct BlobTransfersAndChanges : BlobTransfers {
    BlobTransfersAndChanges() {
        for (const TestDatabase* const place : {&database, &other}) {
            for (const std::string name : {"places", "others"})
                place->client("CREATE TABLE " + name + " (id INTEGER PRIMARY KEY, place INTEGER, data BLOB);" + "INSERT INTO " +
                              name + " VALUES (1, 2, NULL), (2, 1, NULL);");
        }
        define(definitions);
    }

    void define(const std::vector<std::string>& lines) {
        for (const std::string& line : lines) run(line);
    }
    // Returns the rows that have got a BLOB since the last call.
    static std::string written_rows(const TestDatabase& place) {
        return place.client(".timeout 10000\n" // the end of a transaction is not awaited
                            "SELECT 'places', id FROM places WHERE data NOTNULL UNION ALL "
                            "SELECT 'others', id FROM others WHERE data NOTNULL;"
                            "UPDATE places SET data = NULL; UPDATE others SET data = NULL;");
    }
    // Uploads a BLOB into the row with the key 1, and makes the changes before the last block. Returns the result.
    template <class Change>
    std::string upload_during(const std::string& target, const Change& change) {
        const BlobTransfer transfer(kernel, upload(target + " data 2 key (1)", {1, 2}));
        change();
        transfer.send_block({});
        const std::string answer = outcome_of(*transfer.answer());
        return answer.substr(0, answer.find(':'));
    }
    // Opens something under the number of an earlier handle or transaction.
    template <class Request>
    void open_again(const std::string& name, Request request) {
        request.TransactId = words.number(name);
        kernel.send(request);
        EXPECT_EQ(outcome_of(*wait_for_answer(kernel, request.TransactId).message), "OK");
    }

    const TestDatabase other{Engine::sqlite};
    const std::vector<std::string> definitions = {"database ONE " + database.data_source() + " NTC=1",
                                                  "structure PLACE id:INT place:INT", "table PLACES ONE PLACE places",
                                                  "table OTHERS ONE PLACE others"};
    const std::string changed = "TR_ERROR STRUCT_CHANGE";
};

} // namespace

TEST_F(BlobTransfersAndChanges, AnUploadReachesTheRowThatItsFirstBlockHasNamed) {
    const struct {
        const char* change;
        std::vector<std::string> lines;
        std::string answer, answer_in_transaction;
    } cases[] = {
        {"none", definitions, "OK", "OK"},
        {"more columns", {"structure PLACE id:INT place:INT note:TEXT"}, "OK", "OK"},
        {"another key", {"table PLACES ONE PLACE places 2"}, changed, changed},
        {"another order of the columns", {"structure PLACE place:INT id:INT"}, changed, changed},
        {"another table", {"table PLACES ONE PLACE others"}, changed, changed},
        {"another table object", {"drop PLACES", "table PLACES ONE PLACE places"}, changed, changed},
        {"another data source", {"database ONE " + other.data_source()}, changed, "OK"},
        {"another data source after a commit", {"commit t", "database ONE " + other.data_source()}, changed, "OK"},
    };
    for (const auto& each : cases) {
        for (const std::string target : {"PLACES", "h", "PLACES@t", "g"}) {
            SCOPED_TRACE(each.change + (" during an upload to " + target));
            define(definitions);
            expect({{"open h PLACES", "OK"}, {"begin t ONE", "OK"}, {"open g PLACES@t", "OK"}});
            const bool is_in_transaction = target == "PLACES@t" || target == "g";
            const std::string expected = is_in_transaction ? each.answer_in_transaction : each.answer;
            EXPECT_EQ(upload_during(target, [&] { define(each.lines); }), expected);
            expect({{"commit t", "OK"}, {"close g", ""}, {"close t", ""}, {"close h", ""}});
            EXPECT_EQ(written_rows(database), expected == "OK" ? "places|1\n" : "");
            EXPECT_EQ(written_rows(other), "");
        }
    }
}

TEST_F(BlobTransfersAndChanges, AnUploadEndsWithItsHandleOrTransaction) {
    expect({{"open h PLACES", "OK"}, {"begin t ONE", "OK"}});
    m::db::CDB_CONNECTMSG open;
    open.DbTableId = static_cast<std::uint32_t>(words.number("PLACES"));
    open.accessMode = stand_in::Table::writable;
    m::db::CSTARTDBTRANSACTION begin;
    begin.DatabaseId = static_cast<std::uint32_t>(words.number("ONE"));

    const auto use_numbers_again = [&] {
        define({"close h", "close t"});
        open_again("h", open);
        open_again("t", begin);
    };
    EXPECT_EQ(upload_during("h", use_numbers_again), changed);
    EXPECT_EQ(upload_during("PLACES@t", use_numbers_again), changed);
    expect({{"commit t", "OK"}});
    EXPECT_EQ(written_rows(database), "");

    // The client does not wait until the transaction is open.
    run("close t");
    begin.TransactId = words.number("t");
    kernel.send(begin);
    EXPECT_EQ(upload_during("PLACES@t", [&] { wait_for_answer(kernel, begin.TransactId); }), "OK");
    expect({{"commit t", "OK"}});
    EXPECT_EQ(written_rows(database), "places|1\n");
}

TEST_F(BlobsOnMariadb, OneAboveThePacketLimitIsRefused) {
    // A session keeps the limit that was set when it began. The lower limit does not disturb other tests, because none sends as
    // much.
    database.client("SET GLOBAL max_allowed_packet = 16777216;");
    expect({{"open h PICTURES", "OK"}});
    database.client("SET GLOBAL max_allowed_packet = 1073741824;");
    store_old();
    const std::string answer = put("h data 65536 (1)", Blob(17'000'000, 'x'));
    EXPECT_TRUE(answer.starts_with("TR_ERROR ODBC_ERROR ") && answer.find("packet") != std::string::npos) << answer;
    expect_no_harm();
}

// Large objects are sent to the server piece by piece, so a session can end in the middle of one.
TEST_F(BlobsAsLargeObjects, ASessionThatEndsHalfWayFailsTheTransfer) {
    store_old();
    database.client("UPDATE pictures SET data = lo_from_bytea(0, repeat('x', 30000000)::bytea) WHERE id = 2;");
    run("read_slowly 500000");
    const BlobTransfer down(kernel, request("PICTURES data 65536 (2)"));
    down.next();
    EXPECT_TRUE(ends_sessions("true"));
    run("read_slowly 0");
    EXPECT_EQ(outcome_of(*down.answer()).substr(0, 20), "TR_ERROR ODBC_ERROR ");
    expect_no_harm();

    // The first block is longer than the block size of the request, but the program sends it to the server in pieces of that
    // size.
    const BlobTransfer up(kernel, upload("PICTURES data 1 (1)", Blob(1'000'000)));
    up.send_block({});
    EXPECT_TRUE(eventually([&] { return ends_sessions("backend_xid IS NOT NULL"); }));
    EXPECT_EQ(outcome_of(*up.answer()).substr(0, 20), "TR_ERROR ODBC_ERROR ");
    expect_no_harm();
}

TEST_F(BlobsAsObjectNumbers, AnUploadAfterTheLossOfTheSessionIsStored) {
    run("database ONE " + database.data_source() + " NTC=1;CLOSE=-1"); // an idle session is not closed before it is ended here
    store_old();
    EXPECT_TRUE(ends_sessions("true"));
    const Blob other = some_bytes(65'536);
    EXPECT_EQ(put("PICTURES data 16000 (1)", other), "OK");
    EXPECT_TRUE(stored(1) == hex(other)) << stored(1).size();

    run("begin change ONE");
    EXPECT_EQ(put("PICTURES@change data 16000 (2)", other), "OK");
    EXPECT_TRUE(ends_sessions("state = 'idle in transaction'"));
    EXPECT_NE(put("PICTURES@change data 16000 (1)", old), "OK");
    EXPECT_NE(run("commit change").text(), "OK");
    EXPECT_TRUE(stored(1) == hex(other)) << stored(1).size();
}

TEST_F(BlobsAsObjectNumbers, AnUploadByAUserWhoMayOnlyWriteThemIsStored) {
    database.client("CREATE ROLE writer; GRANT SELECT (id), UPDATE (data) ON pictures TO writer;");
    run("connect c ONE");
    run("execute c SET ROLE writer");
    EXPECT_EQ(put("PICTURES data 1000 (1)", old), "OK");
    EXPECT_TRUE(stored(1) == hex(old)) << stored(1).size();
    database.client("DROP OWNED BY writer; DROP ROLE writer;");
}

TEST_F(BlobTransfers, TheLogFollowsThem) {
    EXPECT_EQ(put("PICTURES data 512 (1)", some_bytes(100)), "OK");
    quillon.wait_for("TransClose - OK");
    EXPECT_EQ(put("PICTURES data 512 (3)", some_bytes(1200)).substr(0, 19), "TR_ERROR ODBC_ERROR");
    quillon.wait_for("TransClose - ODBC_ERROR");
    const BlobTransfer transfer(kernel, request("PICTURES data 512 (1)"));
    transfer.answer();
    transfer.abort();
    quillon.wait_for("kernel crashed!");

    std::vector<std::string> lines;
    std::istringstream output(quillon.output());
    const std::string image = "DB-BLOB-CONTROL[CClient2NdHnd]: ";
    for (std::string line; std::getline(output, line);) {
        std::erase(line, '\r');
        if (const std::size_t file = line.find("file \""); file != std::string::npos) line.replace(file + 6, 32, "F");
        if (const std::size_t at = line.find(image); at != std::string::npos) lines.push_back(line.substr(at + image.size()));
    }
    EXPECT_EQ(lines, (std::vector<std::string>{
                         "TransAccept - updating column \"data\" ( NULL / ONE SLICE ) was started.",
                         "TransClose - OK",
                         "TransAccept - creating temporary file \"F\" was started.",
                         " DATA BLOCK size =  512",
                         " DATA BLOCK size =  512",
                         " DATA BLOCK size =  176",
                         "request for update column \"data\" from temporary file \"F\" was sent to DB.",
                         "TransClose - ODBC_ERROR",
                         "TransAccept - reading column \"data\" was started.",
                         "TransClose - kernel crashed!",
                     }));
}

TEST_F(BlobTransfers, WithoutOneOnlyTheBytesComeWithTheHeaderOfTheirRequest) {
    store_old();
    for (const bool is_there : {true, false}) {
        CDB_BLOB_CTRLMSG message = request(is_there ? "PICTURES data 0 (1)" : "PICTURES data 0 (3)");
        message.header.priority = 12;
        const std::uint32_t number = kernel.begin_transaction(message);
        const mess32::THEADER header = ask(kernel, message).message->header;
        EXPECT_EQ(header.transNr, is_there ? number : 0);
        EXPECT_EQ(header.priority, is_there ? 12U : 10U);
    }
}

TEST_F(BlobTransfers, NoClientNamesAFileOrAnotherTransfer) {
    const BlobTransfer other(kernel, upload("PICTURES data 3000 (1)", old)); // this transfer has the key 1
    const std::string secret = quillon.directory().file("secret", "not for databases");
    for (const std::string column : {"data 0", "data 2", "data 512", "nothing 0"}) {
        CDB_BLOB_CTRLMSG message = request("PICTURES " + column + " (2)");
        message.fileName = secret;
        message.kContext = 1;
        EXPECT_EQ(outcome_of(*put_blob(kernel, message, Blob{1, 2, 3})) == "OK", column != "nothing 0");
        EXPECT_EQ(stored(2), "010203");
        EXPECT_EQ(content_of(secret), "not for databases");
    }
    other.send_block({});
    EXPECT_EQ(outcome_of(*other.answer()), "OK");
    expect_no_harm();
}

// SQLite refuses a lock at once to a transaction that has read. The driver then tries again until the lock is free.
TEST_F(BlobsBehindALock, AreStoredWhenItIsFree) {
    run("database ONE " + database.data_source() + " DEBUG");
    const Blob blob = some_bytes(50'000);
    std::size_t traced = 0;
    for (const std::string block_size : {"0", "4096", "100000"}) {
        SCOPED_TRACE("block size " + block_size);
        store_old();
        expect({{"begin reader ONE", "OK"},
                {"read PICTURES@reader (2)", "OK\n2|two"},
                {"begin writer ONE", "OK"},
                {"delete PICTURES@writer (2)", "OK"}});
        traced = text_log().size();
        const CDB_BLOB_CTRLMSG message = request("PICTURES@reader data " + block_size + " (1)");
        std::string outcome;
        std::jthread client([&] { outcome = outcome_of(*put_blob(kernel, message, blob)); });
        EXPECT_TRUE(eventually([&] { return text_log().find("UpdateBlob: ", traced) != std::string::npos; }));
        expect({{"rollback writer", "OK"}, {"close writer", ""}});
        client.join();
        EXPECT_EQ(outcome, "OK");
        expect({{"commit reader", "OK"}, {"close reader", ""}});
        EXPECT_TRUE(stored(1) == hex(blob)) << stored(1).substr(0, 20);
    }
}

TEST_F(BlobTransfers, WrongMessagesEndOnlyTheirOwn) {
    store_old();
    const auto is_refusal = [](const m::CMESSAGE& answer, std::uint8_t kind) {
        return outcome_of(dynamic_cast<const m::CTRANSSTATUS&>(answer)).starts_with("TR_ERROR OTHER_ERROR") &&
               answer.header.transKind == kind;
    };
    CDB_BLOB_CTRLMSG message = upload("PICTURES data 2 (1)", {1, 2});
    EXPECT_TRUE(is_refusal(*ask(kernel, message).message, 0)) << "outside a transaction";
    EXPECT_TRUE(is_refusal(*BlobTransfer(kernel, message, kernel.one_shot).next(), 6));
    EXPECT_TRUE(is_refusal(*BlobTransfer(kernel, upload("PICTURES data -1 (1)", {1})).next(), 7));
    {
        const BlobTransfer transfer(kernel, message, 2);
        m::CMESSAGE no_block;
        transfer.send(no_block);
        transfer.send_block({});
        EXPECT_TRUE(is_refusal(*transfer.next(), 7));
    }
    message.ctrlData.operation = TDBOPERATION::DB_DELETE;
    EXPECT_TRUE(is_refusal(*BlobTransfer(kernel, message).next(), 7));
    message.blockSize = 0;
    kernel.send(message); // gets no answer
    expect_no_harm();

    // Another block arrives after the last one, while the request waits for the database.
    expect(
        {{"begin t PLANT", "OK"}, {"connect c PLANT@t", "OK"}, {"execute c DELETE FROM pictures WHERE id = 2", "OK, 1 rows"}});
    const BlobTransfer transfer(kernel, upload("PICTURES data 2 (1)", {1, 2}));
    transfer.send_block(Blob{3});
    transfer.send_block({});
    quillon.wait_for("unexpected M.DB.CDB_BLOB_DATAMSG was dropped.");
    expect({{"rollback t", "OK"}});
    EXPECT_EQ(outcome_of(*transfer.answer()), "OK");
    EXPECT_EQ(stored(1), "010203");
}

TEST_F(BlobTransfers, ADownloadWaitsForTheKernelAndEndsWithItsClient) {
    store_old();
    constexpr std::size_t size = 40'000'000;
    database.client("UPDATE pictures SET data = zeroblob(" + std::to_string(size) + ") WHERE id = 2;");
    expect({{"open h PICTURES", "OK"}});
    for (const std::string block_size : {"65536", "40000"}) {
        run("read_slowly 2000000");
        const BlobTransfer transfer(kernel, request("h data " + block_size + " (2)"));
        for (int block = 0; block < 20; ++block) transfer.next();
        transfer.abort();
        quillon.wait_for("kernel crashed!");
        run("read_slowly 0");
        expect({{"read h (1)", "OK\n1|Úsek"}}); // this answer comes after all blocks that were sent
        EXPECT_LT(transfer.discard(), size / 2) << block_size;
    }
    expect_no_harm();
}

TEST_F(BlobTransfers, AbortsAndALostKernelHoldNobodyUp) {
    run("database ONE " + database.data_source() + " NTC=4");
    // The driver manager fills its caches at the first login, and the thread sanitizer cannot see its lock. So the first login
    // happens before the threads start.
    EXPECT_EQ(get("PICTURES data 0 (1)"), "NULL");
    database.client("UPDATE pictures SET data = zeroblob(3000000) WHERE id = 2;");
    const Blob block = some_bytes(4096);
    const CDB_BLOB_CTRLMSG down = request("PICTURES data 16384 (2)"), up = upload("PICTURES data 4096 (1)", block);
    std::atomic<int> rounds = 0;
    const auto transfer_and_abort = [&](bool downloads) {
        for (int round = 0;; ++round, ++rounds) {
            const BlobTransfer transfer(kernel, downloads ? down : up);
            for (int step = 0; step < round % 4 && !downloads; ++step) transfer.send_block(block);
            if (!downloads && round % 3 != 0) transfer.send_block({});
            std::this_thread::sleep_for(std::chrono::milliseconds(downloads ? 10 + round % 7 * 10 : round % 7 * 3));
            round % 2 == 0 ? transfer.abort() : transfer.end();
            transfer.discard();
        }
    };
    {
        std::vector<std::jthread> clients;
        for (const bool downloads : {true, true, false, false}) {
            clients.emplace_back([&, downloads] {
                EXPECT_THROW(transfer_and_abort(downloads), std::logic_error); // the process has ended
            });
        }
        EXPECT_TRUE(eventually([&] { return rounds > 200; }));
        kernel.cut();
    }
    EXPECT_EQ(quillon.exit_code(), 3);
    EXPECT_EQ(files(), 0U);
    EXPECT_EQ(database.client("SELECT ifnull(length(data), 0) % 4096 FROM pictures WHERE id = 1;"), "0\n");
    while (kernel.next<m::CTRANSSTATUS>()) { // answers that were sent before the abort arrived
    }
}
