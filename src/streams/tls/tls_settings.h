// Whether and how a side of a connection uses TLS, from the settings of the installation.
//
// Below the key of the installation, "cfg_<application>\TLS_Client" and "cfg_<application>\TLS_Server" name the files (PEM) for
// the side that connects and the side that accepts:
//
//     TLS_CertFile, TLS_KeyFile  this side's certificate and its private key; "[test]": those in "tls_test" of the installation
//     TLS_TrustedCerts           the certificate that the peer's must verify against
//     TLS_RequiredLevel          TLSNoPeerAuth or TLSPeerAuth: a connection below it is refused
//
// The application is the one that the kernel has named. Where its settings ask for less than those of the name with which the
// process was started, the latter stay in force; and where both ask for less than they did at the first connection, or at the
// start of the first listener, it is those of that time. So a reconnection never ends below the first connection, whatever a
// kernel says and whatever becomes of the settings. The required level is the highest one of them all.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/enumeration.h"
#include "streams/core/tls_level.h"

namespace tls_params {

ENUMERATION(TTLSROLE, std::uint8_t, TLS_SERVER_ACCEPT, TLS_CLIENT_CONNECT)

// Without TLS only the level counts. The texts are PEM; one that is not set, or whose file cannot be read, is empty.
struct TTLSPARAMS {
    TTLSLEVEL Level = TTLSLEVEL::TLSL_NONE;
    TTLSROLE Role = TTLSROLE::TLS_SERVER_ACCEPT;
    std::string Certificate;
    std::string Private_Key;
    std::vector<std::string> Trusted;

    bool operator==(const TTLSPARAMS&) const = default;
};

// The accepting side needs a certificate and its key, and asks for the peer's when there is one to check it against. The
// connecting side needs nothing but that one: it never talks to a server that it cannot verify. Settings and files are read
// again at each call, from any thread.
TTLSPARAMS Get_Params(TTLSROLE role);

TTLSLEVEL Read_Required_Level(TTLSROLE role);

// From now on this side never gets less than the settings ask for at this moment.
void Hold_Level(TTLSROLE role);

} // namespace tls_params
