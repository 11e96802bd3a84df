// The PostgreSQL server of the tests, while it answers nobody.
#pragma once

#include <csignal>
#include <cstdlib>
#include <fstream>
#include <stdexcept>
#include <string>

#include <sys/types.h>

// No new session can begin while it exists; those that are open go on.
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
