// Controls the services of this computer and of others, with `systemctl`. The service NAME is the unit NAME.service.
//
// The operations return 0 or the system's error code: EINVAL for a name or text that unit_file.h refuses. Other computers are
// reached over SSH, with the keys of the account that runs this process.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/service/unit_file.h"

namespace platform::service_manager {

// Tests use a manager of their own.
struct Manager {
    std::string unit_directory = "/etc/systemd/system";
    bool of_user = false;
};
Manager& manager();

struct Address {
    std::string name;
    std::string computer{}; // empty for this computer
    bool operator==(const Address&) const = default;
};

// The numbers are those that the control system uses.
enum class State : std::uint8_t { unknown, stopped, start_pending, stop_pending, running };

struct Facts {
    int error = 0; // ENOENT: the manager does not know the service; ECONNREFUSED: there is no manager
    State state = State::unknown;
    std::string description{};
};
Facts query(const Address& service);

// `start` and `stop` do not wait until the service has started or stopped.
int start(const Address& service);
int stop(const Address& service);

// The following operations work only on this computer. An automatic service starts with the computer. The result is EINVAL when
// systemd cannot load the service. After an error, everything is as before.
int install(std::string_view name, const unit_file::Service& service, bool automatic);

// `reconfigure` and `remove` change only a service whose unit file is in the manager's directory. For other services, they
// return ENOENT.
bool has_own_file(std::string_view name);
int reconfigure(std::string_view name, const unit_file::Service& service, bool automatic);
int remove(std::string_view name);

} // namespace platform::service_manager
