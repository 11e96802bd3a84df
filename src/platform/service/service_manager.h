// The services of this computer and of others, through `systemctl`. A service NAME is the unit NAME.service.
//
// Operations give 0 or the system's error code: EINVAL for a name or text that unit_file.h refuses. Other computers are reached
// over SSH, with the keys of this process's account.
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

struct Address {
    std::string name;
    std::string computer{}; // empty: this one
    bool operator==(const Address&) const = default;
};

// In the numbering of the system.
enum class State : std::uint8_t { unknown, stopped, start_pending, stop_pending, running };

struct Facts {
    int error = 0; // ENOENT: the manager does not know the service; ECONNREFUSED: there is no manager
    State state = State::unknown;
    std::string description{};
};
Facts query(const Address& service);

// Neither waits.
int start(const Address& service);
int stop(const Address& service);

// The rest is for this computer. An automatic service starts with it. What the manager cannot load is EINVAL, and every failure
// leaves all as it was.
int install(std::string_view name, const unit_file::Service& service, bool automatic);

// The other two touch only a unit whose file stands in the manager's directory; for any other they give ENOENT.
bool has_own_file(std::string_view name);
int reconfigure(std::string_view name, const unit_file::Service& service, bool automatic);
int remove(std::string_view name);

} // namespace platform::service_manager
