#include "tests/plant/service.h"

#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>

#include "platform/process_figures.h"
#include "tests/support/credentials.h"

namespace {

std::string settings_in(const TemporaryDirectory& directory) {
    const std::string both_ways = "TLS_RequiredLevel=\"TLSPeerAuth\"\n";
    std::ostringstream text;
    text << "[HKEY_LOCAL_MACHINE\\Software\\Korvane\\NordaV70]\n"
         << "InstallDir=\"" << directory.path() << "\"\nApplDir=\"" << directory / "appl"
         << "\"\nLog_Dir=\"" << directory / "logs"
         << "\"\nPreferredNetNr=1\n"
         << credentials::client_settings() << both_ways << "TLS_CertFile=\"" << credentials::path("own/client_certificate.pem")
         << "\"\nTLS_KeyFile=\"" << credentials::path("own/client_key.pem") << "\"\n"
         << credentials::server_settings("Sample") << credentials::trusted() << both_ways;
    return text.str();
}

std::string property(const std::string& name) {
    std::string value = shell("systemctl --user show --value --property=" + name + " quillon");
    value.pop_back();
    return value;
}

} // namespace

std::string shell(const std::string& command) {
    std::FILE* const pipe = popen((command + " 2>&1").c_str(), "re");
    if (!pipe) throw std::runtime_error("cannot run " + command);
    std::string output;
    for (int byte; (byte = std::getc(pipe)) != EOF;) output += static_cast<char>(byte);
    if (pclose(pipe) != 0) throw std::runtime_error(command + ": " + output);
    return output;
}

Service::Service(const std::string& program, const std::string& options) {
    const char* const units = std::getenv("QUILLON_UNITS");
    if (!units) throw std::runtime_error("there is no service manager");
    std::ofstream unit(std::string(units) + "/quillon.service");
    unit << "[Service]\nType=notify\nExecStart=\"" << program << "\" /X1 /T20 " << options << "\n"
         << "WorkingDirectory=" << directory_.path() << "\nStandardError=file:" << directory_ / "errors"
         << "\nEnvironment=QUILLON_SETTINGS=" << directory_.file("quillon.settings", settings_in(directory_)) << "\n";
    for (const char* name : {"QUILLON_SHARED_DIR", "ODBCINI", "ODBCSYSINI"})
        unit << "Environment=" << name << "=" << std::getenv(name) << "\n";
    unit.close();
    try {
        shell("systemctl --user daemon-reload && systemctl --user start quillon");
    } catch (const std::runtime_error& failure) {
        throw std::runtime_error(failure.what() + log());
    }
    id_ = std::stoi(property("MainPID"));
}

std::string Service::stop() const {
    shell("systemctl --user stop quillon");
    return property("Result");
}

Service::Figures Service::figures() const {
    double address_space = 0, pages = 0;
    if (!(std::ifstream("/proc/" + std::to_string(id_) + "/statm") >> address_space >> pages) || pages == 0)
        throw std::runtime_error("the program has ended: " + property("Result") + " " + property("ExecMainStatus"));
    return {pages * getpagesize() / 1e6, static_cast<double>(platform::thread_count(id_)),
            static_cast<double>(platform::descriptor_count(id_))};
}

double Service::processor_seconds() const {
    const std::string line = content_of("/proc/" + std::to_string(id_) + "/stat");
    std::istringstream fields(line.substr(line.rfind(')') + 1));
    std::string skipped;
    for (int field = 3; field < 14; ++field) fields >> skipped;
    double user = 0, system = 0;
    fields >> user >> system;
    return (user + system) / static_cast<double>(sysconf(_SC_CLK_TCK));
}

std::string Service::keep_files() const {
    const std::string place = directory_.path() + "-kept";
    std::filesystem::copy(directory_.path(), place, std::filesystem::copy_options::recursive);
    return place;
}
