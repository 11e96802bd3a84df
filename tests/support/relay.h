// Simulates a network that can fail: accepts connections on a port of its own and forwards each of them to the target port on
// this computer.
#pragma once

#include <array>
#include <condition_variable>
#include <cstdint>
#include <list>
#include <mutex>
#include <span>
#include <thread>
#include <utility>

#include "streams/sockets/tcp_sockets.h"

class Relay {
public:
    explicit Relay(std::int32_t target_port) : target_port_(target_port) {}
    ~Relay() {
        cut();
        listener_.Handle.close();
        accepting_.join();
    }
    Relay(const Relay&) = delete;
    Relay& operator=(const Relay&) = delete;

    std::int32_t port() const { return port_; }

    // From now on nothing is forwarded, not even the end of a connection. New connections are accepted, but nothing passes on
    // them either.
    void freeze() { set(Path::frozen); }
    // Closes every connection, and closes new ones at once. Data that has not been forwarded yet is lost.
    void cut() { set(Path::cut); }
    void restore() { set(Path::open); }

    // The sum of both directions.
    std::size_t bytes_passed() const {
        const std::scoped_lock guard(lock_);
        return bytes_passed_;
    }

private:
    enum class Path : std::uint8_t { open, frozen, cut };
    struct Connection {
        platform::Socket near;
        platform::Socket far;
        bool is_cut = false;
        int directions = 2; // that have not ended
        std::jthread there{};
        std::jthread back{};
    };

    void set(Path path) {
        const std::scoped_lock guard(lock_);
        path_ = path;
        if (path == Path::cut) {
            for (Connection& connection : connections_) end(connection);
        }
        changed_.notify_all();
    }

    static void end(Connection& connection) {
        connection.is_cut = true;
        connection.near.close();
        connection.far.close();
    }

    void accept_connections() {
        platform::EndPoint peer;
        for (commsocket::TSOCKET near; listener_.Handle.accept(near.Handle, peer) == 0;) {
            commsocket::TSOCKET far;
            if (!dico_commsock::OpenAndConnectSocket("127.0.0.1", far, target_port_)) continue;
            dico_commsock::Set_No_Delay(near, true);
            dico_commsock::Set_No_Delay(far, true);
            const std::scoped_lock guard(lock_);
            if (path_ == Path::cut) {
                near.Handle.close();
                continue;
            }
            connections_.remove_if([](const Connection& connection) { return connection.directions == 0; });
            Connection& added = connections_.emplace_back(Connection{std::exchange(near.Handle, {}), far.Handle});
            added.there = std::jthread([this, &added] { pass(added, added.near, added.far); });
            added.back = std::jthread([this, &added] { pass(added, added.far, added.near); });
        }
    }

    void pass(Connection& connection, const platform::Socket& from, const platform::Socket& to) {
        std::array<std::uint8_t, 20'000> buffer{}; // smaller than many frames, so these arrive in pieces
        std::unique_lock guard(lock_, std::defer_lock);
        for (bool failed = false;; guard.unlock()) {
            const platform::Transferred got = failed ? platform::Transferred{0, 1} : from.receive(buffer);
            guard.lock();
            changed_.wait(guard, [&] { return path_ != Path::frozen || connection.is_cut; });
            if (got.count == 0 || connection.is_cut) {
                to.shutdown(platform::ShutdownMode::SH_OUT);
                if (--connection.directions == 0 || got.error) end(connection);
                return;
            }
            bytes_passed_ += got.count;
            guard.unlock();
            failed = !send_all(to, std::span(buffer).first(got.count));
            guard.lock();
        }
    }

    static bool send_all(const platform::Socket& to, std::span<const std::uint8_t> bytes) {
        while (!bytes.empty()) {
            const platform::Transferred sent = to.send(bytes);
            if (sent.error) return false;
            bytes = bytes.subspan(sent.count);
        }
        return true;
    }

    const std::int32_t target_port_;
    commsocket::TSOCKET listener_;
    const std::int32_t port_ = dico_commsock::CreateListenSocket(listener_, 0).value();

    mutable std::mutex lock_; // guards what follows
    std::condition_variable changed_;
    Path path_ = Path::open;
    std::size_t bytes_passed_ = 0;
    std::list<Connection> connections_;

    std::jthread accepting_{[this] { accept_connections(); }};
};
