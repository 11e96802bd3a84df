// TLS certificates and keys for tests. The build creates them; a program that uses them links the library `credentials`.
#pragma once

#include <fstream>
#include <sstream>
#include <string>

#include "streams/tls/tls_settings.h"

namespace credentials {

// The path of a file that tools/make_test_credentials has created, for example "own/server_key.pem". The files in "foreign/"
// belong to another certificate authority.
inline std::string path(const std::string& name) { return CREDENTIALS "/" + name; }

inline std::string text(const std::string& name) {
    std::ostringstream content;
    content << std::ifstream(path(name)).rdbuf();
    return content.str();
}

// With these parameters, the server and the client each check the certificate of the other one.
inline tls_params::TTLSPARAMS server() {
    return {tls_params::TTLSLEVEL::TLSL_TLSPEERAUTH,
            tls_params::TTLSROLE::TLS_SERVER_ACCEPT,
            text("own/server_certificate.pem"),
            text("own/server_key.pem"),
            {text("own/authority.pem")}};
}
inline tls_params::TTLSPARAMS client() {
    return {tls_params::TTLSLEVEL::TLSL_TLSPEERAUTH,
            tls_params::TTLSROLE::TLS_CLIENT_CONNECT,
            text("own/client_certificate.pem"),
            text("own/client_key.pem"),
            {text("own/authority.pem")}};
}

// Lines for a settings file. More values for the same key may be appended. With these settings, the server does not ask the
// client for a certificate.
inline std::string server_settings(const std::string& application = "") {
    return "[HKEY_LOCAL_MACHINE\\Software\\Korvane\\NordaV70\\cfg_" + application + "\\TLS_Server]\nTLS_CertFile=\"" +
           path("own/server_certificate.pem") + "\"\nTLS_KeyFile=\"" + path("own/server_key.pem") + "\"\n";
}
inline std::string trusted(const std::string& file = "own/authority.pem") {
    return "TLS_TrustedCerts=\"" + path(file) + "\"\n";
}
inline std::string client_settings(const std::string& trusted_file = "own/authority.pem") {
    return "[HKEY_LOCAL_MACHINE\\Software\\Korvane\\NordaV70\\cfg_\\TLS_Client]\n" + trusted(trusted_file);
}

} // namespace credentials
