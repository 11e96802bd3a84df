// The services of this computer, through `systemctl`. A service NAME is the unit NAME.service.
//
// Operations give 0 or the system's error code: EINVAL for a name or text that unit_file.h refuses.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/service/unit_file.h"

namespace platform::service_manager {

// Tests name a manager of their own.
struct Manager {
    std::string unit_directory = "/etc/systemd/system";
    bool of_user = false;
};
Manager& manager();

// In the numbering of the system.
enum class State : std::uint8_t { unknown, stopped, start_pending, stop_pending, running };

struct Facts {
    int error = 0; // ENOENT: the manager does not know the service; ECONNREFUSED: there is no manager
    State state = State::unknown;
    std::string description{};
};
Facts query(std::string_view name);

// Neither waits.
int start(std::string_view name);
int stop(std::string_view name);

// An automatic service starts with the computer.
int install(std::string_view name, const unit_file::Service& service, bool automatic);

// The other two touch only a unit whose file stands in the manager's directory; for any other they give ENOENT.
bool has_own_file(std::string_view name);
int reconfigure(std::string_view name, const unit_file::Service& service, bool automatic);
int remove(std::string_view name);

} // namespace platform::service_manager
