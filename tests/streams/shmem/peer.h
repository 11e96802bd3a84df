// Runs the program of peer.cpp, which uses the same directory for named objects as the test.
#pragma once

#include <chrono>
#include <filesystem>
#include <optional>
#include <set>
#include <stdexcept>
#include <string>

#include "platform/child_process.h"
#include "tests/support/test_settings.h"

class PeerProcess {
public:
    explicit PeerProcess(const std::string& command) : process_(start(command)) {}
    ~PeerProcess() { kill(); }

    std::int32_t id() const { return process_.id(); }
    const std::string& output() const { return output_; }

    void wait_until_ready() {
        while (output_.find("ready") == std::string::npos) {
            if ((exit_code_ = process_.wait(std::chrono::milliseconds(1))))
                throw std::runtime_error("it has ended: " + output_);
        }
    }
    std::int32_t exit_code() {
        if (!exit_code_) exit_code_ = process_.wait(std::nullopt);
        return *exit_code_;
    }
    void kill() {
        if (!exit_code_) process_.kill();
        exit_code();
    }

private:
    platform::ProgramStart start(const std::string& command) {
        platform::ProgramStart start;
        start.words = platform::split_command_line("\"" PEER "\" " + command);
        start.sinks.fill([this](std::span<const std::uint8_t> bytes) { output_.append(bytes.begin(), bytes.end()); });
        return start;
    }

    std::string output_;
    platform::ChildProcess process_;
    std::optional<std::int32_t> exit_code_;
};

inline std::set<std::string> object_files(const TestSettings& settings) {
    std::set<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(settings.shared_objects()))
        names.insert(entry.path().filename());
    return names;
}
