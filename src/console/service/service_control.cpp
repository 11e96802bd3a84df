#include "console/service/service_control.h"

#include <cerrno>
#include <chrono>
#include <thread>

#include "base/enumeration.h"
#include "foundation/text/numbers/image.h"
#include "platform/absent.h"
#include "platform/process_figures.h"
#include "process/settings/settings.h"
#include "values/lines.h"

namespace mainservice {

using namespace std::chrono_literals;
namespace manager = platform::service_manager;
using manager::Address;
using manager::Facts;

namespace {

std::string call(const char* name, std::string_view argument) { return name + ("(" + std::string(argument) + ")"); }

bool failed(std::string_view text, std::int32_t error) {
    if (error != 0) Report_Error(text, error);
    return error != 0;
}

Address address(std::string_view computer, std::string_view name) {
    return {std::string(name), platform::is_this_computer(computer) ? "" : std::string(computer)};
}

// Returns nothing if the service manager cannot be reached.
std::optional<Facts> ask_manager(const Address& service) {
    if (Service_Operations_Abort) return std::nullopt;
    Facts facts = manager::query(service);
    if (facts.error == ECONNREFUSED && failed("OpenSCManager", facts.error)) return std::nullopt;
    return facts;
}

std::optional<Facts> open(const Address& service) {
    auto facts = ask_manager(service);
    return facts && failed(call("OpenService", service.name), facts->error) ? std::nullopt : facts;
}

std::string account_of(AccountMode mode, std::string_view user) {
    if (mode == AccountMode::given) return user.starts_with(".\\") ? std::string(user) : ".\\" + std::string(user);
    if (mode != AccountMode::of_installation) return {};
    return registrykey::Read_String(registrykey::Base_Key() + "ServiceAccount", ".\\NordaAdmin");
}

std::int32_t start(const ServiceHandle& handle) {
    if (!handle) return EBADF;
    return manager::query(*handle).state == State::running ? already_running : manager::start(*handle);
}

// Returns true only if the service has certainly stopped.
bool stop_and_wait(const Address& service, bool show_states) {
    for (bool first = true; !Service_Operations_Abort; first = false) {
        const Facts facts = manager::query(service);
        if (failed(call("QueryServiceStatus", service.name), facts.error)) return false;
        if (show_states && !first)
            cono::Put_Line("Service status = " + number::image(enumeration::code(facts.state)), cono::Line_Kind::D);
        if (facts.state == State::stopped) return true;
        if (first && failed(call("ControlService", service.name), manager::stop(service))) return false;
        std::this_thread::sleep_for(first ? 1s : 100ms);
    }
    return false;
}

} // namespace

ServiceHandle Install_Service(const ServiceDefinition& service, std::string_view computer, std::string_view user) {
    if (service.Mode == AccountMode::no_service) return std::nullopt;
    const Address handle = address(computer, service.Name);
    const auto facts = ask_manager(handle);
    if (!facts) return std::nullopt;
    if (facts->error == 0) return handle;

    const bool has_account = service.Mode >= AccountMode::of_installation;
    const std::string account = account_of(service.Mode, user);
    const std::string login = account.substr(account.starts_with(".\\") ? 2 : 0);
    const auto install = [&]() -> int {
        if (!handle.computer.empty()) return platform::absent::services_elsewhere;
        if (has_account && login.empty()) return EINVAL; // without a login, the service would run as root
        return manager::install(service.Name, {service.Display_Name, service.Binary_Path, login},
                                service.Start_Type == StartType::automatic);
    };
    if (failed(call("CreateService", has_account ? handle.name + ",User:" + account : handle.name), install()))
        return std::nullopt;
    return handle;
}

ServiceHandle Reconfigure_Service(const ServiceDefinition& service) {
    const ServiceHandle handle = Open_Service({}, service.Name);
    if (!handle || service.Mode == AccountMode::no_service) return handle;
    const int error = manager::reconfigure(service.Name, {service.Display_Name, service.Binary_Path},
                                           service.Start_Type == StartType::automatic);
    return failed(call("ChangeServiceConfig", service.Name), error) ? std::nullopt : handle;
}

void Delete_Service(std::string_view computer, std::string_view name) {
    const Address service = address(computer, name);
    if (!open(service)) return;
    const bool is_here = service.computer.empty();
    // A service that cannot be deleted is not stopped either.
    if (is_here && manager::has_own_file(name) && !stop_and_wait(service, false)) return;
    failed(call("DeleteService", name), is_here ? manager::remove(name) : platform::absent::services_elsewhere);
}

ServiceHandle Open_Service(std::string_view computer, std::string_view name) {
    const Address service = address(computer, name);
    return open(service) ? ServiceHandle(service) : std::nullopt;
}

ServiceHandle Close_Service(const ServiceHandle& handle) { return Service_Operations_Abort ? handle : std::nullopt; }

bool Start_Service(const ServiceHandle& handle) { return !Service_Operations_Abort && !failed("StartService", start(handle)); }

bool Start_Service_And_Wait(const ServiceHandle& handle) {
    if (Service_Operations_Abort) return false;
    if (const std::int32_t error = start(handle); error == already_running || error == ETIMEDOUT) {
        cono::Put_Line(error_text("StartService", error) + ". Ignoring and CONTINUE.", cono::Line_Kind::I);
    } else if (failed("StartService", error)) {
        return false;
    }
    for (; !Service_Operations_Abort; std::this_thread::sleep_for(500ms)) {
        const Facts facts = manager::query(*handle);
        if (failed("QueryServiceStatus", facts.error)) return false;
        if (facts.state == State::running) return true;
        if (facts.state == State::start_pending) continue;
        std::this_thread::sleep_for(1s);
        cono::Put_Line("StartService failed. QueryServiceStatus has detected an unexpected service status: " +
                           number::image(enumeration::code(facts.state)),
                       cono::Line_Kind::E);
        break;
    }
    return false;
}

bool Start_Service_By_Name(std::string_view computer, std::string_view name) {
    const ServiceHandle handle = Open_Service(computer, name);
    return handle && Start_Service_And_Wait(handle);
}

void Stop_Service(std::string_view computer, std::string_view name) {
    const Address service = address(computer, name);
    if (open(service)) stop_and_wait(service, false);
}

void Stop_Service_By_Handle(const ServiceHandle& handle) { stop_and_wait(handle.value_or(Address()), true); }

State Query_Service_State(std::string_view name) { return open(address({}, name)).value_or(Facts{}).state; }

std::string Service_Display_Name(std::string_view name) { return open(address({}, name)).value_or(Facts{}).description; }

} // namespace mainservice
