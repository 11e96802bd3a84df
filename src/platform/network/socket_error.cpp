#include "platform/network/socket_error.h"

#include <algorithm>
#include <cerrno>
#include <iterator>

#include <netdb.h>

namespace platform::socket_error {

namespace {

struct Equivalent {
    int system;
    int number;
};

// EPIPE means the same as ECONNRESET here: it comes when an earlier call has already reported the reset.
constexpr Equivalent of_errno[] = {
    {EINTR, interrupted},  {EBADF, not_a_socket},    {ENOTSOCK, not_a_socket}, {EPERM, 10013},      {EACCES, 10013},
    {EFAULT, 10014},       {EINVAL, 10022},          {EMFILE, 10024},          {ENFILE, 10024},     {EAGAIN, would_block},
    {EINPROGRESS, 10036},  {EALREADY, 10037},        {EDESTADDRREQ, 10039},    {EMSGSIZE, 10040},   {EPROTOTYPE, 10041},
    {ENOPROTOOPT, 10042},  {EPROTONOSUPPORT, 10043}, {ESOCKTNOSUPPORT, 10044}, {EOPNOTSUPP, 10045}, {EPFNOSUPPORT, 10046},
    {EAFNOSUPPORT, 10047}, {EADDRINUSE, 10048},      {EADDRNOTAVAIL, 10049},   {ENETDOWN, 10050},   {ENETUNREACH, 10051},
    {ENETRESET, 10052},    {ECONNABORTED, 10053},    {ECONNRESET, 10054},      {EPIPE, 10054},      {ENOBUFS, 10055},
    {ENOMEM, 10055},       {EISCONN, 10056},         {ENOTCONN, 10057},        {ESHUTDOWN, 10058},  {ETIMEDOUT, timed_out},
    {ECONNREFUSED, 10061}, {EHOSTDOWN, 10064},       {EHOSTUNREACH, 10065},
};

constexpr Equivalent of_lookups[] = {
    {EAI_NONAME, 11001}, {EAI_AGAIN, 11002}, {EAI_FAIL, 11003}, {EAI_NODATA, 11004}, {EAI_MEMORY, 10055},
};

template <class Table>
int equivalent(const Table& table, int error) {
    const auto* const found = std::ranges::find(table, error, &Equivalent::system);
    return found == std::end(table) ? error : found->number;
}

} // namespace

int of_system(int error) { return equivalent(of_errno, error); }

int of_lookup(int error) { return error == EAI_SYSTEM ? of_system(errno) : equivalent(of_lookups, error); }

} // namespace platform::socket_error
