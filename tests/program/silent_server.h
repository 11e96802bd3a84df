// Stops the database servers of the tests for a while, so that they do not answer.
#pragma once

#include <csignal>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include <sys/types.h>

#include "tests/odbc/test_database.h"
#include "tests/support/temporary_directory.h"

// While this object exists, no new session can begin. Open sessions go on.
class SilentServer {
public:
    SilentServer() {
        std::ifstream(std::string(std::getenv("QUILLON_DATABASES")) + "/postgresql/data/postmaster.pid") >> process_;
        if (process_ <= 0 || ::kill(process_, SIGSTOP) != 0) throw std::runtime_error("no server to stop");
    }
    ~SilentServer() { ::kill(process_, SIGCONT); }

private:
    pid_t process_ = 0;
};

// While this object exists, nobody answers on the sessions that the database had before. This is how a host that has failed
// looks to its clients.
class SilentSessions {
public:
    explicit SilentSessions(const TestDatabase& database) {
        std::istringstream numbers(processes(database));
        for (pid_t process; numbers >> process;) {
            if (::kill(process, SIGSTOP) == 0) processes_.push_back(process);
        }
        if (processes_.empty()) throw std::runtime_error("no sessions to stop");
    }
    ~SilentSessions() {
        for (const pid_t process : processes_) ::kill(process, SIGCONT);
    }
    SilentSessions(const SilentSessions&) = delete;
    SilentSessions& operator=(const SilentSessions&) = delete;

private:
    static std::string processes(const TestDatabase& database) {
        if (database.engine() == Engine::postgresql) {
            return database.client(
                "SELECT pid FROM pg_stat_activity WHERE datname = current_database() AND pid <> pg_backend_pid();");
        }
        std::string file = database.client("SELECT @@pid_file;"); // one process serves all sessions
        file.pop_back();
        return content_of(file);
    }

    std::vector<pid_t> processes_;
};
