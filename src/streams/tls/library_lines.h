// Console lines with texts of the TLS library, which come in the process's default encoding.
#pragma once

#include <atomic>
#include <string_view>

namespace ssl {

// "SSL Error:" and the text, as an error line.
void put_error(std::string_view text);

// The text alone, as an information line, while the trace is on.
inline std::atomic<bool> trace = false;
void put_information(std::string_view text);

} // namespace ssl
