// Stops the PostgreSQL server of the tests for a while, so that it does not answer.
#pragma once

#include <csignal>
#include <cstdlib>
#include <fstream>
#include <stdexcept>
#include <string>

#include <sys/types.h>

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
