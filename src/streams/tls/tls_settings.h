// Reads from the settings of the installation whether and how a side of a connection uses TLS.
//
// Below the key of the installation, "cfg_<application>\TLS_Client" and "cfg_<application>\TLS_Server" name the files (PEM) for
// the side that connects and the side that accepts:
//
//     TLS_CertFile, TLS_KeyFile  this side's certificate and its private key; "[test]": those in "tls_test" of the installation
//     TLS_TrustedCerts           the certificate with which the peer's certificate is verified
//     TLS_RequiredLevel          TLSNoPeerAuth or TLSPeerAuth: a connection with a lower level is refused
//
// The application name is the one that the kernel has sent. If its settings ask for less than those of the name with which the
// process was started, the latter are used. If both ask for less than they did at the first connection, or at the start of the
// first listener, the settings of that time are used. So a reconnection is never less protected than the first connection,
// whatever a kernel sends and however the settings change. The required level is the highest one of all these settings.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/enumeration.h"
#include "streams/core/tls_level.h"

namespace tls_params {

ENUMERATION(TTLSROLE, std::uint8_t, TLS_SERVER_ACCEPT, TLS_CLIENT_CONNECT)

// Without TLS, only the level is set. The texts are PEM. A text is empty when its setting is missing or its file cannot be
// read; a line on the console names such a file.
struct TTLSPARAMS {
    TTLSLEVEL Level = TTLSLEVEL::TLSL_NONE;
    TTLSROLE Role = TTLSROLE::TLS_SERVER_ACCEPT;
    std::string Certificate;
    std::string Private_Key;
    std::vector<std::string> Trusted;

    bool operator==(const TTLSPARAMS&) const = default;
};

// The accepting side needs a certificate and its key. It asks for the peer's certificate only if it has a trusted certificate
// to verify it. The connecting side needs only the trusted certificate; without it, it does not use TLS. Each call reads the
// settings and files again. Any thread may call these functions.
TTLSPARAMS Get_Params(TTLSROLE role);

// The level of `Get_Params`, without reading the files.
TTLSLEVEL Read_Level(TTLSROLE role);
TTLSLEVEL Read_Required_Level(TTLSROLE role);

// From now on, this side is never less protected than the settings ask for at this moment.
void Hold_Level(TTLSROLE role);

} // namespace tls_params
