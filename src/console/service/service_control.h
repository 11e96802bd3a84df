// Installs, starts, stops and deletes other services, for tools that manage them.
//
// Failures are written as error lines. All operations are aborted when the service manager stops this process. An empty
// `computer` means this computer. On other computers, services can be opened, started and stopped, but not installed or
// deleted.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "console/service/service_mode.h"

namespace mainservice {

// An open service, or nothing after a failure.
using ServiceHandle = std::optional<platform::service_manager::Address>;

// The account under which a service runs. The values are those of the start argument /X.
enum class AccountMode : std::uint8_t { no_service, system, system_with_desktop, of_installation, given };
enum class StartType : std::uint8_t { automatic = 2, on_demand };

struct ServiceDefinition {
    std::string_view Name;
    std::string_view Display_Name;
    std::string_view Binary_Path; // the program's full path and its arguments
    AccountMode Mode = AccountMode::system;
    StartType Start_Type = StartType::on_demand;
};

// Installs and opens the service. If it already exists, it is only opened. The account `of_installation` is the one in the
// setting ServiceAccount. Passwords are not necessary.
ServiceHandle Install_Service(const ServiceDefinition& service, std::string_view computer = {}, std::string_view user = {});
// Changes everything except the account. With `no_service`, nothing is changed.
ServiceHandle Reconfigure_Service(const ServiceDefinition& service);
// Stops the service and then deletes it.
void Delete_Service(std::string_view computer, std::string_view name);

ServiceHandle Open_Service(std::string_view computer, std::string_view name);
// Returns nothing if the service was closed.
ServiceHandle Close_Service(const ServiceHandle& handle);

// `Start_Service` does not wait. The other two wait, and return true if the service is running.
bool Start_Service(const ServiceHandle& handle);
bool Start_Service_And_Wait(const ServiceHandle& handle);
bool Start_Service_By_Name(std::string_view computer, std::string_view name);

// Both wait until the service has stopped. `Stop_Service_By_Handle` writes the states of the service as debug lines while it
// waits.
void Stop_Service(std::string_view computer, std::string_view name);
void Stop_Service_By_Handle(const ServiceHandle& handle);

// After a failure, the state is `unknown` and the name is empty.
State Query_Service_State(std::string_view name);
std::string Service_Display_Name(std::string_view name);

} // namespace mainservice
