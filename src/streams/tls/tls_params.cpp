#include "streams/tls/tls_params.h"

#include <string_view>

#include "foundation/text/case_map.h"
#include "process/arguments.h"
#include "process/os_services.h"
#include "process/registrykey.h"

namespace tls_params {

namespace {

std::string_view Role_Section(TTLSROLE role) { return role == TTLSROLE::TLS_CLIENT_CONNECT ? "TLS_Client" : "TLS_Server"; }

std::string read_value(TTLSROLE role, std::string_view name) {
    std::string path = registrykey::Base_Key() + "cfg_" + arguments::Application_Name.get() + "\\";
    path.append(Role_Section(role)).append("\\").append(name);
    return registrykey::Read_String(path, "");
}

std::string read_file(const std::string& name) {
    const auto bytes = os_services::Read_File_To_Bytes(name);
    return bytes ? std::string(bytes->begin(), bytes->end()) : std::string();
}

// The file that a setting names, or the installation's test file in its place.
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

} // namespace

TTLSPARAMS Get_Params(TTLSROLE role) {
    const std::string key_file = read_value(role, "TLS_KeyFile");
    const std::string certificate_file = read_value(role, "TLS_CertFile");
    const std::string trusted_file = read_value(role, "TLS_TrustedCerts");

    TTLSPARAMS params;
    params.Level = level_of(role, !key_file.empty() && !certificate_file.empty(), !trusted_file.empty());
    if (params.Level == TTLSLEVEL::TLSL_NONE) return params;
    params.Role = role;
    params.Certificate = read_credential(certificate_file, role, "certificate.pem");
    params.Private_Key = read_credential(key_file, role, "key.pem");
    if (!trusted_file.empty()) params.Trusted.push_back(read_file(trusted_file));
    return params;
}

TTLSLEVEL Read_Required_Level(TTLSROLE role) {
    const std::string level = krvu::sfutf8::utils::To_Upper(read_value(role, "TLS_RequiredLevel"));
    if (level == "TLSNOPEERAUTH") return TTLSLEVEL::TLSL_TLSNOPEERAUTH;
    if (level == "TLSPEERAUTH") return TTLSLEVEL::TLSL_TLSPEERAUTH;
    return TTLSLEVEL::TLSL_NONE;
}

} // namespace tls_params
