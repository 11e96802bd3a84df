// The program as a service of the manager that tests/service/with_manager has started, with TLS towards its kernel and its
// consoles.
#pragma once

#include <cstdint>
#include <string>

#include "tests/support/temporary_directory.h"

// Runs a line of the shell and gives its output. A std::runtime_error when it fails.
std::string shell(const std::string& command);

class Service {
public:
    // Returns when the program has reached its kernel. It gets the data sources that are there by then.
    Service(const std::string& program, const std::string& options);

    // The unit's state behind an orderly stop: "success", or how it has failed.
    std::string stop() const;

    struct Figures {
        double megabytes = 0; // resident
        double threads = 0;
        double descriptors = 0;
    };
    // A std::runtime_error when the program has ended.
    Figures figures() const;
    double processor_seconds() const;

    std::string log() const { return content_of(directory_ / "logs/QLN-SELF.log"); }
    // Copies settings, logs and the report of a fault to where they outlast this object, and gives that place.
    std::string keep_files() const;

private:
    TemporaryDirectory directory_;
    std::int32_t id_ = 0;
};
