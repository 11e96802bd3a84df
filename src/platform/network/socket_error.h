// Error codes of sockets and of name resolution. The control system uses the same codes on all its platforms: for example,
// 10054 means that the peer has reset the connection.
#pragma once

namespace platform::socket_error {

inline constexpr int none = 0;
inline constexpr int interrupted = 10004;
inline constexpr int no_descriptors = 10024;
inline constexpr int would_block = 10035; // also when a timeout that was set as an option of the socket has expired
inline constexpr int not_a_socket = 10038;
inline constexpr int timed_out = 10060;

// `of_system` converts an `errno`; `of_lookup` converts an error of `getaddrinfo` and `getnameinfo`. An error without an
// equivalent keeps its number.
int of_system(int error);
int of_lookup(int error);

} // namespace platform::socket_error
