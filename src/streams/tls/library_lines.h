// Console lines with texts of the TLS library. These texts have the process's default encoding.
#pragma once

#include <atomic>
#include <string_view>

namespace ssl {

// Writes "SSL Error:" and the text as an error line.
void put_error(std::string_view text);

// Writes only the text, as an information line, if the trace is on.
inline std::atomic<bool> trace = false;
void put_information(std::string_view text);

} // namespace ssl
