#include "streams/tls/tls_settings.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <string_view>
#include <utility>

#include "foundation/text/letters/case_map.h"
#include "platform/files/path.h"
#include "process/arguments/arguments.h"
#include "process/os/files_and_process.h"
#include "process/settings/settings.h"
#include "values/lines.h"

namespace tls_params {

namespace {

std::string_view Role_Section(TTLSROLE role) { return role == TTLSROLE::TLS_CLIENT_CONNECT ? "TLS_Client" : "TLS_Server"; }

std::string read_file(const std::string& name) {
    if (name.empty()) return {};
    if (const auto bytes = os_services::Read_File_To_Bytes(name)) return {bytes->begin(), bytes->end()};
    cono::Put_Line("TLS: The file " + platform::native_path(name) + " cannot be read.", cono::Line_Kind::E);
    return {};
}

// Returns the content of the file that a setting names. "[test]" means the installation's test file.
std::string read_credential(const std::string& file, TTLSROLE role, std::string_view test_file) {
    if (file != "[test]") return read_file(file);
    const std::string side = role == TTLSROLE::TLS_CLIENT_CONNECT ? "client_" : "server_";
    return read_file(registrykey::Get_Install_Dir() + "\\tls_test\\" + side + std::string(test_file));
}

TTLSLEVEL level_of(TTLSROLE role, bool has_own_certificate, bool has_trusted) {
    if (role == TTLSROLE::TLS_CLIENT_CONNECT) return has_trusted ? TTLSLEVEL::TLSL_TLSPEERAUTH : TTLSLEVEL::TLSL_NONE;
    if (!has_own_certificate) return TTLSLEVEL::TLSL_NONE;
    return has_trusted ? TTLSLEVEL::TLSL_TLSPEERAUTH : TTLSLEVEL::TLSL_TLSNOPEERAUTH;
}

TTLSLEVEL level_named(const std::string& name) {
    const std::string level = krvu::sfutf8::utils::To_Upper(name);
    if (level == "TLSNOPEERAUTH") return TTLSLEVEL::TLSL_TLSNOPEERAUTH;
    if (level == "TLSPEERAUTH") return TTLSLEVEL::TLSL_TLSPEERAUTH;
    return TTLSLEVEL::TLSL_NONE;
}

struct Section {
    std::string key_file, certificate_file, trusted_file;
    TTLSLEVEL level = TTLSLEVEL::TLSL_NONE;
    TTLSLEVEL required = TTLSLEVEL::TLSL_NONE;
};

Section read_section(const std::string& application, TTLSROLE role) {
    const std::string key = registrykey::Base_Key() + "cfg_" + application + "\\" + std::string(Role_Section(role)) + "\\";
    const auto value = [&](const char* name) { return registrykey::Read_String(key + name, ""); };
    Section section{value("TLS_KeyFile"), value("TLS_CertFile"), value("TLS_TrustedCerts"), TTLSLEVEL::TLSL_NONE,
                    level_named(value("TLS_RequiredLevel"))};
    section.level =
        level_of(role, !section.key_file.empty() && !section.certificate_file.empty(), !section.trusted_file.empty());
    return section;
}

// Returns the later section, unless it asks for less than the earlier one in any respect. The required level is the higher one
// of the two.
Section without_loss(const Section& earlier, const Section& later) {
    Section section = later.level < earlier.level || later.required < earlier.required ? earlier : later;
    section.required = std::max(earlier.required, later.required);
    return section;
}

// The application name that a kernel sends must not weaken the settings with which the process was started.
Section read_sections(TTLSROLE role) {
    return without_loss(read_section(arguments::Application_Name_At_Start, role),
                        read_section(arguments::Application_Name, role));
}

struct Held {
    std::mutex lock; // guards what follows
    std::array<Section, 2> sections;

    Section& operator[](TTLSROLE role) { return sections[enumeration::code(role)]; }
};

Held& held() {
    static auto& sections = *new Held;
    return sections;
}

Section section_in_force(TTLSROLE role) {
    const Section now = read_sections(role);
    const std::scoped_lock guard(held().lock);
    return without_loss(held()[role], now);
}

} // namespace

TTLSPARAMS Get_Params(TTLSROLE role) {
    const Section section = section_in_force(role);
    TTLSPARAMS params;
    params.Level = section.level;
    if (params.Level == TTLSLEVEL::TLSL_NONE) return params;
    params.Role = role;
    params.Certificate = read_credential(section.certificate_file, role, "certificate.pem");
    params.Private_Key = read_credential(section.key_file, role, "key.pem");
    if (!section.trusted_file.empty()) params.Trusted.push_back(read_file(section.trusted_file));
    return params;
}

TTLSLEVEL Read_Level(TTLSROLE role) { return section_in_force(role).level; }

TTLSLEVEL Read_Required_Level(TTLSROLE role) { return section_in_force(role).required; }

void Hold_Level(TTLSROLE role) {
    Section now = read_sections(role);
    const std::scoped_lock guard(held().lock);
    held()[role] = std::move(now);
}

} // namespace tls_params
