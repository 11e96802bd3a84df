// Installs, starts, stops and deletes other services, for tools that manage them.
//
// Failures are error lines. Every operation gives up once this process's own service is to stop. `computer` is empty for this
// one. On others, services can be opened, started and stopped, but not installed or deleted.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "console/service/service_mode.h"

namespace mainservice {

// An open service; none after a failure.
using ServiceHandle = std::optional<platform::service_manager::Address>;

// Under which account a service runs: the values of the start argument /X.
enum class AccountMode : std::uint8_t { no_service, system, system_with_desktop, of_installation, given };
enum class StartType : std::uint8_t { automatic = 2, on_demand };

struct ServiceDefinition {
    std::string_view Name;
    std::string_view Display_Name;
    std::string_view Binary_Path; // the program's full path and its arguments
    AccountMode Mode = AccountMode::system;
    StartType Start_Type = StartType::on_demand;
};

// A service that exists is only opened. The installation's account is the setting ServiceAccount; no account needs a password.
ServiceHandle Install_Service(const ServiceDefinition& service, std::string_view computer = {}, std::string_view user = {});
// The account stays; with `no_service` everything does.
ServiceHandle Reconfigure_Service(const ServiceDefinition& service);
// Stops it first.
void Delete_Service(std::string_view computer, std::string_view name);

ServiceHandle Open_Service(std::string_view computer, std::string_view name);
// None when it is closed.
ServiceHandle Close_Service(const ServiceHandle& handle);

// The first does not wait; the others are True when the service runs.
bool Start_Service(const ServiceHandle& handle);
bool Start_Service_And_Wait(const ServiceHandle& handle);
bool Start_Service_By_Name(std::string_view computer, std::string_view name);

// Both wait for the end; the second writes the states as debug lines meanwhile.
void Stop_Service(std::string_view computer, std::string_view name);
void Stop_Service_By_Handle(const ServiceHandle& handle);

// Unknown and empty after a failure.
State Query_Service_State(std::string_view name);
std::string Service_Display_Name(std::string_view name);

} // namespace mainservice
