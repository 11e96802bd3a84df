// Collects the error reports of the socket layer, such as "7 recv error '...' - WSA_ECONNRESET [ 10054]". The first number is
// the identifier; the name of the task is left out.
#pragma once

#include <mutex>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "streams/sockets/socket.h"

class SocketReports {
public:
    SocketReports() {
        take();
        commsocket::Error_Hook = &keep;
    }
    ~SocketReports() { commsocket::Error_Hook = nullptr; }
    SocketReports(const SocketReports&) = delete;
    SocketReports& operator=(const SocketReports&) = delete;

    // The reports since the last call.
    static std::vector<std::string> take() {
        const std::scoped_lock guard(lock());
        return std::exchange(texts(), {});
    }

private:
    static std::mutex& lock() {
        static std::mutex mutex;
        return mutex;
    }
    static std::vector<std::string>& texts() {
        static std::vector<std::string> kept;
        return kept;
    }
    static void keep(std::uint32_t ObjId, std::string_view text) {
        const std::scoped_lock guard(lock());
        texts().push_back(std::to_string(ObjId) + " " + std::string(text.substr(0, text.find(" Task: "))));
    }
};
