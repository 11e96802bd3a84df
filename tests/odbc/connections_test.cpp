// Connections to real servers: they work at the same time, and a lost session or a server that does not answer disturbs no
// other connection.
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <future>

#include "quillon/nrstruct_sql/direct.h"
#include "tests/odbc/script.h"
#include "tests/support/eventually.h"

using namespace nrstruct_sql;

class Servers : public testing::TestWithParam<Engine> {
protected:
    const TestDatabase database_{GetParam()};

    std::string statement(const char* postgresql, const char* mariadb) const {
        return GetParam() == Engine::postgresql ? postgresql : mariadb;
    }
    static std::int64_t value(WorkerAtWork& worker, const std::string& text) {
        const ExecuteCommandResult result = ExecuteCommand(text, worker.connection, worker.caller);
        EXPECT_TRUE(result.success) << text;
        return result.value;
    }
};

// One connection waits for a lock that the other one holds. If the driver or the driver manager allowed only one call at a
// time, the other connection could not execute its query meanwhile.
TEST_P(Servers, WorkForTwoConnectionsAtOnce) {
    WorkerAtWork first(database_.data_source()), second(database_.data_source());
    value(first, statement("SELECT 1 FROM pg_advisory_lock(1)", "SELECT GET_LOCK('one', 0)"));
    const auto waiting = std::async(std::launch::async, [&] {
        return value(second, statement("SELECT 2 FROM pg_advisory_lock(1)", "SELECT 1 + GET_LOCK('one', 30)"));
    });
    const std::string look = statement("SELECT COUNT(*) FROM pg_locks WHERE locktype = 'advisory' AND NOT granted",
                                       "SELECT COUNT(*) FROM information_schema.processlist WHERE state = 'User lock'");
    while (value(first, look) == 0) {
    }
    value(first, statement("SELECT CAST(pg_advisory_unlock(1) AS INTEGER)", "SELECT RELEASE_LOCK('one')"));
}

TEST_P(Servers, LogInAsTheDataSourceSaysWhenNobodyIsNamed) {
    TDBCONNECTION connection;
    ASSERT_TRUE(OpenDatabase(database_.data_source(), connection, "", "", "", false));
    const std::string user = statement("CAST(current_user AS VARCHAR)", "USER()");
    EXPECT_EQ(ExecuteCommand("SELECT COUNT(*) FROM (SELECT 1) one WHERE " + user + " LIKE 'user%'", connection, {}).value, 1);
}

TEST_P(Servers, EndASessionBetweenTwoCalls) {
    const WrittenLines lines;
    Script worker(database_);
    ASSERT_TRUE(worker.prepare("SELECT #PAR#", {global::TUNIVALKIND::INT}, true));
    const std::int64_t session = value(worker, statement("SELECT pg_backend_pid()", "SELECT CONNECTION_ID()"));
    database_.client(statement("SELECT pg_terminate_backend(", "KILL (") + std::to_string(session) + ");");

    EXPECT_FALSE(ExecuteCommand("SELECT 1", worker.connection, worker.caller).success);
    EXPECT_TRUE(worker.connection.broken);
    EXPECT_TRUE(IsConnectionBroken(worker.connection));
    worker.repairs = 1;
    EXPECT_TRUE(worker.repair({}));
    EXPECT_EQ(value(worker, "SELECT 1"), 1);
    EXPECT_FALSE(worker.bind({::value(global::TUNIVALKIND::INT, 1)})); // this statement was prepared before the repair
    EXPECT_FALSE(worker.fetch(1).success);
}

INSTANTIATE_TEST_SUITE_P(, Servers, testing::Values(Engine::postgresql, Engine::mariadb), engine_name);

// The login waits for the lock of another process. It has opened the file before that.
TEST(Sqlite, AFileThatIsReplacedDuringTheLoginIsNotTakenForTheOpenOne) {
    const TestDatabase database(Engine::sqlite);
    std::string file = database.client("CREATE TABLE t (v INTEGER); SELECT file FROM pragma_database_list;");
    file.pop_back();
    database.client("VACUUM INTO '" + file + ".copy';");
    std::FILE* const locker = popen(("sqlite3 '" + file + "'").c_str(), "w");
    ASSERT_TRUE(locker);
    std::fprintf(locker, "BEGIN EXCLUSIVE;\n.system touch '%s.locked'\n", file.c_str());
    std::fflush(locker);
    ASSERT_TRUE(eventually([&] { return std::filesystem::exists(file + ".locked"); }));

    TDBCONNECTION connection;
    auto login =
        std::async(std::launch::async, [&] { return OpenDatabase(database.data_source(), connection, "", "", "", false); });
    const auto is_open = [&] {
        return std::ranges::any_of(std::filesystem::directory_iterator("/proc/self/fd"), [&](const auto& each) {
            std::error_code is_closed;
            return std::filesystem::read_symlink(each.path(), is_closed) == file;
        });
    };
    ASSERT_TRUE(eventually(is_open));
    std::filesystem::rename(file + ".copy", file);
    pclose(locker);
    ASSERT_TRUE(login.get());
    EXPECT_TRUE(is_dead(connection));
}

TEST(SilentServer, CostsALoginNoMoreThanItsTimeOut) {
    const WrittenLines lines;
    const TemporaryDirectory directory;
    sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
    (directory / ".s.PGSQL.5432").copy(address.sun_path, sizeof address.sun_path - 1);
    const int server = socket(AF_UNIX, SOCK_STREAM, 0);
    ASSERT_EQ(bind(server, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    ASSERT_EQ(listen(server, 1), 0); // the system accepts connections, but nobody answers

    TDBCONNECTION connection;
    connection.time_out = 2; // the smallest value that the driver supports
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_FALSE(OpenDatabase(add_data_source("postgresql", "Servername=" + directory.path() + "\n"), connection, "user", "",
                              "", false));
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(4));
    close(server);
}
