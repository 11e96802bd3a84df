// How far TLS protects a connection.
#pragma once

#include <cstdint>

#include "base/enumeration.h"

namespace tls_params {

// Not at all; without a check of the peer's certificate; with it.
ENUMERATION(TTLSLEVEL, std::uint8_t, TLSL_NONE, TLSL_TLSNOPEERAUTH, TLSL_TLSPEERAUTH)

} // namespace tls_params
