// Failures of sockets and of look-ups, in the numbers by which the system knows them on all its platforms: 10054 is a
// connection that the peer has reset, whatever this operating system calls it.
#pragma once

namespace platform::socket_error {

inline constexpr int none = 0;
inline constexpr int interrupted = 10004;
inline constexpr int no_descriptors = 10024;
inline constexpr int would_block = 10035; // also a time-out of the socket's own that has run out
inline constexpr int not_a_socket = 10038;
inline constexpr int timed_out = 10060;

// What stands for an `errno`, or for a failure of `getaddrinfo` and `getnameinfo`. One without an equivalent keeps its number.
int of_system(int error);
int of_lookup(int error);

} // namespace platform::socket_error
