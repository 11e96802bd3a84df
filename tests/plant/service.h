// Runs the program as a service of the systemd that tests/service/with_manager has started. It uses TLS for the kernel and for
// remote consoles.
#pragma once

#include <cstdint>
#include <string>

#include "tests/support/temporary_directory.h"

// Runs a shell command and returns its output. Throws std::runtime_error when it fails.
std::string shell(const std::string& command);

class Service {
public:
    // Starts the service, and returns when the program is connected to its kernel. The program can use the data sources that
    // exist at this time.
    Service(const std::string& program, const std::string& options);

    // Stops the service properly, and returns the result of the systemd unit: "success", or how it has failed.
    std::string stop() const;

    struct Figures {
        double megabytes = 0; // resident memory
        double threads = 0;
        double descriptors = 0;
    };
    // Throws std::runtime_error when the program has ended.
    Figures figures() const;
    double processor_seconds() const;

    std::string log() const { return content_of(directory_ / "logs/QLN-SELF.log"); }
    // Copies the settings, the logs and a fault report to a directory that is not deleted with this object, and returns its
    // path.
    std::string keep_files() const;

private:
    TemporaryDirectory directory_;
    std::int32_t id_ = 0;
};
