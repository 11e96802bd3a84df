// Support for tests in which two processes exchange a large number of bytes.
#pragma once

#include <algorithm>
#include <csignal>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <random>
#include <span>
#include <vector>

#include <sys/wait.h>
#include <unistd.h>

// The number of bytes or attempts in a test. Tests are short by default; the environment variable makes them longer.
inline std::uint64_t amount(const char* variable, std::uint64_t usual) {
    const char* const wanted = std::getenv(variable);
    return wanted ? std::strtoull(wanted, nullptr, 10) : usual;
}

// An endless sequence of bytes that both processes can compute: text, runs of one byte and random bytes in turn. The length of
// its period is a prime number, so every byte that is lost, doubled or moved is noticed.
class MixedBytes {
public:
    MixedBytes() : bytes_(1'000'003) {
        std::mt19937 random(7);
        for (std::size_t start = 0; start < bytes_.size();) {
            const std::size_t end = std::min<std::size_t>(bytes_.size(), start + 1 + random() % 20'000);
            const auto kind = random() % 3;
            for (; start < end; ++start) bytes_[start] = byte_of(kind, start, random);
        }
    }

    void copy(std::uint64_t position, std::span<std::uint8_t> to) const {
        pieces(position, to, [](auto piece, auto part) {
            std::memcpy(part.data(), piece, part.size());
            return true;
        });
    }

    bool matches(std::uint64_t position, std::span<const std::uint8_t> found) const {
        return pieces(position, found, [](auto piece, auto part) { return std::memcmp(part.data(), piece, part.size()) == 0; });
    }

private:
    static std::uint8_t byte_of(std::uint64_t kind, std::size_t position, std::mt19937& random) {
        static constexpr char text[] = "SELECT name, value FROM measurements WHERE station = 'P4' ORDER BY time; ";
        if (kind == 0) return static_cast<std::uint8_t>(text[position % (sizeof text - 1)]);
        return kind == 1 ? std::uint8_t{0} : static_cast<std::uint8_t>(random());
    }

    template <class Byte, class F>
    bool pieces(std::uint64_t position, std::span<Byte> bytes, F&& each) const {
        while (!bytes.empty()) {
            const std::size_t offset = position % bytes_.size();
            const auto part = bytes.first(std::min(bytes.size(), bytes_.size() - offset));
            if (!each(bytes_.data() + offset, part)) return false;
            bytes = bytes.subspan(part.size());
            position += part.size();
        }
        return true;
    }

    std::vector<std::uint8_t> bytes_;
};

// A second process that runs `body` and then ends. The destructor kills it if it is still running.
class Child {
public:
    template <class F>
    explicit Child(F&& body) : id_(fork()) {
        if (id_ != 0) return;
        try {
            body();
        } catch (...) {
            _exit(1);
        }
        _exit(0);
    }
    ~Child() {
        if (id_ > 0) kill_now();
    }
    Child(const Child&) = delete;
    Child& operator=(const Child&) = delete;

    void kill_now() {
        kill(id_, SIGKILL);
        ended_well();
    }

    bool ended_well() {
        int status = -1;
        waitpid(id_, &status, 0);
        id_ = 0;
        return status == 0;
    }

    // Whether the process is still running.
    bool runs() const {
        siginfo_t info{};
        return waitid(P_PID, static_cast<id_t>(id_), &info, WEXITED | WNOHANG | WNOWAIT) == 0 && info.si_pid == 0;
    }

private:
    pid_t id_;
};
