// Measures the time and the memory for the transfer of a large BLOB. It is written to each database and read back, in blocks of
// 64 KiB:
//
//     plain    with a loop of the ODBC calls that the SQL layer makes, in a process of its own
//     bare     without a database, over a kernel connection between two message streams
//     program  from the stand-in kernel through the program; also to a kernel that reads only 10 MB per second
//
//     tests/odbc/with_databases build/release/tests/bench/blobs_bench [MEGABYTES [sqlite|bytea|lo|mariadb]]
//
// The limits for the program: 1.25 times the sum of the times of plain and bare, and a memory peak of 16 MB above that of the
// plain loop.
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <functional>
#include <future>
#include <stdexcept>
#include <string>
#include <vector>

#include "messages/packages.h"
#include "quillon/nrstruct_sql/login.h"
#include "quillon/nrstruct_sql/statement.h"
#include "streams/core/input_filters.h"
#include "streams/core/thread_pools.h"
#include "streams/tcpip/tcpip_streams.h"
#include "tests/kernel/blob_requests.h"
#include "tests/kernel/words/blob_words.h"
#include "tests/odbc/test_database.h"
#include "tests/program/quillon_process.h"
#include "tests/support/loopback.h"
#include "tests/support/test_settings.h"

using namespace nrstruct_sql;
using m::db::CDB_BLOB_DATAMSG;
using stand_in::Bytes;

namespace {

constexpr std::size_t block_size = 64 * 1024;
constexpr std::int64_t slow_kernel = 10'000'000;

void check(bool success, const std::string& what) {
    if (!success) throw std::runtime_error("failed: " + what);
}

// --- figures

// A value from the process's status file, in MB.
double memory(std::int32_t process, const std::string& name) {
    std::ifstream file("/proc/" + std::to_string(process) + "/status");
    for (std::string line; std::getline(file, line);) {
        if (line.starts_with(name)) return std::stod(line.substr(name.size())) * 1024 / 1e6;
    }
    throw std::runtime_error("no " + name);
}

struct Figures {
    double seconds = 0;
    double peak = 0, kept = 0; // MB above what the process had before
};

Figures measure(std::int32_t process, const std::function<void()>& work) {
    std::ofstream("/proc/" + std::to_string(process) + "/clear_refs") << 5; // resets the peak
    const double before = memory(process, "VmRSS:");
    const auto start = std::chrono::steady_clock::now();
    work();
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    return {time.count(), memory(process, "VmHWM:") - before, memory(process, "VmRSS:") - before};
}

// --- the plain loop

void plain_upload(TDBCONNECTION& connection, std::size_t size) {
    auto block = stand_in::some_bytes(block_size);
    SQLLEN length = SQL_LEN_DATA_AT_EXEC(static_cast<SQLLEN>(size));
    SQLPOINTER which = nullptr;
    Statement statement;
    check(MyAllocStmt(connection, statement) == SQL_SUCCESS &&
              statement.prepare(SqlText("UPDATE pictures SET data = ? WHERE id = 1")) == SQL_SUCCESS &&
              SQLBindParameter(statement.handle(), 1, SQL_PARAM_INPUT, SQL_C_BINARY, SQL_LONGVARBINARY, size, 0, block.data(),
                               0, &length) == SQL_SUCCESS &&
              SQLExecute(statement.handle()) == SQL_NEED_DATA && SQLParamData(statement.handle(), &which) == SQL_NEED_DATA,
          "the update");
    for (std::size_t sent = 0; sent < size; sent += block_size)
        check(SQLPutData(statement.handle(), block.data(), static_cast<SQLLEN>(std::min(block_size, size - sent))) ==
                  SQL_SUCCESS,
              "a piece");
    check(SQLParamData(statement.handle(), &which) == SQL_SUCCESS, "the last piece");
    statement.free();
    check(Commit(connection), "commit");
}

void plain_download(TDBCONNECTION& connection, std::size_t size) {
    std::vector<std::uint8_t> block(block_size);
    Statement statement;
    check(MyAllocStmt(connection, statement) == SQL_SUCCESS &&
              statement.prepare(SqlText("SELECT data FROM pictures WHERE id = 1")) == SQL_SUCCESS &&
              SQLExecute(statement.handle()) == SQL_SUCCESS && SQLFetch(statement.handle()) == SQL_SUCCESS,
          "the select");
    SQLLEN length = 0;
    for (std::size_t got = 0; got < size; got += block_size)
        check(SQL_SUCCEEDED(SQLGetData(statement.handle(), 1, SQL_C_BINARY, block.data(), block_size, &length)), "a block");
    statement.free();
    check(Commit(connection), "commit");
}

// The main function of the separate process: --plain up|down DATA-SOURCE BYTES
void plain_process(const std::string& direction, const std::string& data_source, std::size_t size) {
    Initialize();
    TDBCONNECTION connection;
    check(OpenDatabase(data_source, connection, "", "", "", false), connection.last_error);
    const Figures figures = measure(getpid(), [&] { (direction == "up" ? plain_upload : plain_download)(connection, size); });
    std::printf("%f %f %f\n", figures.seconds, figures.peak, figures.kept);
}

Figures plain(const std::string& direction, const TestDatabase& database, std::size_t size) {
    const std::string command = "/proc/" + std::to_string(getpid()) + "/exe --plain " + direction + " " +
                                database.data_source() + " " + std::to_string(size);
    std::FILE* const pipe = popen(command.c_str(), "r");
    Figures figures;
    check(pipe && std::fscanf(pipe, "%lf %lf %lf", &figures.seconds, &figures.peak, &figures.kept) == 3 && pclose(pipe) == 0,
          command);
    return figures;
}

// --- the program

struct Store {
    std::string name;
    Engine engine;
    std::string type;
};

struct Program {
    explicit Program(const TestDatabase& database) {
        kernel.wait_for<m::CCONNECTMESS>();
        words.run("database PLANT " + database.data_source());
        words.run("structure PICTURE id:INT");
        words.run(std::string("table PICTURES PLANT PICTURE ") + (database.engine() == Engine::postgresql ? "public." : "") +
                  "pictures");
        words.run("defined");
        check(words.run("open h PICTURES").outcome == "OK", "the connect");
    }

    m::db::CDB_BLOB_CTRLMSG request(const std::string& target = "h") {
        return blob_request(words.names(), target + " data " + std::to_string(block_size) + " (1)");
    }
    Figures upload(Bytes blob) {
        return measure(quillon.id(), [&] {
            const std::string outcome = stand_in::outcome_of(*put_blob(kernel, request(), blob));
            check(outcome == "OK", outcome);
        });
    }
    Figures download(Bytes blob) {
        return measure(quillon.id(), [&] {
            const auto answer = get_blob(kernel, request(), [&](Bytes block) {
                check(block.size() <= blob.size() && std::ranges::equal(block, blob.first(block.size())), "the same bytes");
                blob = blob.subspan(block.size());
            });
            check(blob.empty() && stand_in::outcome_of(*answer) == "OK", stand_in::outcome_of(*answer));
        });
    }

    stand_in::Kernel kernel;
    QuillonProcess quillon{kernel.options()};
    stand_in::DatabaseWords words{kernel};
};

// --- a bare connection

struct Side final : dcsp_stream_queuedmsg::Receiver {
    using Stream = dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG;
    std::promise<void> ended;
    std::shared_ptr<Stream> stream;

    Side(const commsocket::TSOCKET& socket, const char* name) {
        dico_commsock::Set_No_Delay(socket, true);
        auto chain = tcpip_streams::make_chain(socket);
        t3streamchain::push_scrambler(*chain);
        stream = std::make_shared<Stream>(dcsp_stream_queuedmsg::kernel_client, std::move(chain), name, *this);
        stream->Start_Tasks(workertask::Get_Task(taskpool_pools::Small_Stack()),
                            workertask::Get_Task(taskpool_pools::Big_Stack()));
    }
    void Message_Received(Stream&, std::unique_ptr<m::CMESSAGE>) override {}
    void Disconnected(Stream&, std::unique_ptr<t3inputstream::CT3INPUTSTREAMEXCEPTION>) override {
        auto kept = std::move(ended); // this object may be destroyed before the call returns
        kept.set_value();
    }
};

double bare(Bytes blob) {
    const Loopback loopback;
    commsocket::TSOCKET socket;
    check(dico_commsock::OpenAndConnectSocket("127.0.0.1", socket, loopback.port()), "a connection");
    Side sender(socket, "sender"), receiver(loopback.accept(), "receiver");
    const auto sender_end = sender.ended.get_future(), receiver_end = receiver.ended.get_future();
    const Figures figures = measure(getpid(), [&] {
        for (CDB_BLOB_DATAMSG message; !blob.empty(); blob = blob.subspan(message.data.size())) {
            const Bytes block = blob.first(std::min(block_size, blob.size()));
            message.data.assign(block.begin(), block.end());
            sender.stream->Wait_For_Room(block.size(), std::chrono::minutes(1));
            sender.stream->Send(message);
        }
        sender.stream->Send_End();
        receiver_end.wait();
    });
    sender_end.wait();
    return figures.seconds;
}

void show(const char* name, const Figures& loop, double bare_seconds, const Figures& program) {
    std::printf("  %-9s plain %5.2f s, bare %4.2f s, program %5.2f s: %4.2f times; peak %4.0f MB, program %4.0f MB: %+3.0f MB; "
                "kept %3.0f MB, program %3.0f MB\n",
                name, loop.seconds, bare_seconds, program.seconds, program.seconds / (loop.seconds + bare_seconds), loop.peak,
                program.peak, program.peak - loop.peak, loop.kept, program.kept);
}

void compare(const Store& store, Bytes blob) {
    const TestDatabase database(store.engine);
    database.client(std::string(store.type == "lo" ? "CREATE EXTENSION lo;" : "") +
                    "CREATE TABLE pictures (id INTEGER PRIMARY KEY, data " + store.type +
                    "); INSERT INTO pictures VALUES (1, NULL);");
    std::printf("%s, %zu MB\n", store.name.c_str(), blob.size() / 1'000'000);
    const double bare_seconds = bare(blob);

    const Figures plain_up = plain("up", database, blob.size());
    database.client("UPDATE pictures SET data = NULL;");
    show("upload", plain_up, bare_seconds, Program(database).upload(blob));

    const Figures plain_down = plain("down", database, blob.size());
    show("download", plain_down, bare_seconds, Program(database).download(blob));
    Program slowly(database);
    slowly.kernel.read_slowly(slow_kernel);
    show("slowly", plain_down, static_cast<double>(blob.size()) / slow_kernel, slowly.download(blob));
    std::fflush(stdout);
}

} // namespace

int main(int count, char** arguments) try {
    if (count == 5 && std::string(arguments[1]) == "--plain")
        return plain_process(arguments[2], arguments[3], std::stoull(arguments[4])), 0;
    const TestSettings settings;
    messages::register_packages();
    taskpool_pools::Create_Pools();
    const auto blob = stand_in::some_bytes((count > 1 ? std::stoull(arguments[1]) : 200) * 1'000'000);
    for (const Store& store : {Store{"sqlite", Engine::sqlite, "BLOB"},
                               {"bytea", Engine::postgresql, "BYTEA"},
                               {"lo", Engine::postgresql, "lo"},
                               {"mariadb", Engine::mariadb, "LONGBLOB"}}) {
        if (count < 3 || store.name == arguments[2]) compare(store, blob);
    }
    return 0;
} catch (const std::exception& failure) {
    std::fprintf(stderr, "%s\n", failure.what());
    return 1;
}
