// How far TLS protects a connection.
#pragma once

#include <cstdint>

#include "base/enumeration.h"

namespace tls_params {

// No TLS; TLS without a check of the peer's certificate; TLS with this check.
ENUMERATION(TTLSLEVEL, std::uint8_t, TLSL_NONE, TLSL_TLSNOPEERAUTH, TLSL_TLSPEERAUTH)

} // namespace tls_params
