// The lines in which the operations of socket.h report their failures.
#include <algorithm>

#include "foundation/text/numbers/image.h"
#include "foundation/text/task_name.h"
#include "platform/network/socket_error.h"
#include "streams/sockets/socket.h"

namespace commsocket {

namespace {

struct ErrorName {
    int code;
    std::string_view name;
};

// The code for "not a socket" is not in this list, because `Report_Error` throws E_WSA_ENOTSOCK for it.
constexpr ErrorName error_names[] = {
    {10004, "WSA_EINTR"},           {10013, "WSA_EACCES"},          {10014, "WSA_EFAULT"},
    {10022, "WSA_EINVAL"},          {10024, "WSA_EMFILE"},          {10035, "WSA_EWOULDBLOCK"},
    {10036, "WSA_EINPROGRESS"},     {10037, "WSA_EALREADY"},        {10039, "WSA_EDESTADDREQ"},
    {10040, "WSA_EMSGSIZE"},        {10041, "WSA_EPROTOTYPE"},      {10042, "WSA_ENOPROTOOPT"},
    {10043, "WSA_EPROTONOSUPPORT"}, {10044, "WSA_ESOCKTNOSUPPORT"}, {10045, "WSA_EOPNOTSUPP"},
    {10046, "WSA_EPFNOSUPPORT"},    {10047, "WSA_EAFNOSUPPORT"},    {10048, "WSA_EADDRINUSE"},
    {10049, "WSA_EADDRNOTAVAIL"},   {10050, "WSA_ENETDOWN"},        {10051, "WSA_ENETUNREACH"},
    {10052, "WSA_ENETRESET"},       {10053, "WSA_ECONNABORTED"},    {10054, "WSA_ECONNRESET"},
    {10055, "WSA_ENOBUFS"},         {10056, "WSA_EISCONN"},         {10057, "WSA_ENOTCONN"},
    {10058, "WSA_ESHUTDOWN"},       {10060, "WSA_ETIMEDOUT"},       {10061, "WSA_ECONNREFUSED"},
    {10064, "WSA_EHOSTDOWN"},       {10065, "WSA_EHOSTUNREACH"},    {10067, "WSA_EPROCLIM"},
    {10091, "WSA_SYSNOTREADY"},     {10092, "WSA_VERNOTSUPPORTED"}, {10093, "WSA_NOTINITIALISED"},
    {10101, "WSA_EDISCON"},         {11001, "WSA_HOST_NOT_FOUND"},  {11002, "WSA_TRY_AGAIN"},
    {11003, "WSA_NO_RECOVERY"},     {11004, "WSA_NO_DATA"},
};

std::string_view name_of(int code) {
    const auto* const found = std::ranges::find(error_names, code, &ErrorName::code);
    return found == std::end(error_names) ? std::string_view{} : found->name;
}

} // namespace

void Report_Error(std::string_view call_text, int code, std::uint32_t ObjId, const Error_Sink& sink) {
    if (code == platform::socket_error::not_a_socket) throw common::E_WSA_ENOTSOCK(std::string(call_text));
    const ErrorHook hook = Error_Hook;
    if (!hook || ObjId == unreported) return;
    std::string text(call_text);
    if (code != 0) text.append(name_of(code)).append(" [").append(number::image(code)).append("]");
    if (sink) return sink(text);
    hook(ObjId, text + " Task: " + taskname::Get());
}

std::string Socket_Image(const TSOCKET& socket) {
    const std::string_view host = socket.Host.empty() ? std::string_view("*") : socket.Host;
    return std::string(host) + ":" + number::decimal(socket.Port) + " (handle:" + number::image(socket.Handle.number()) +
           ", objId:" + number::image(socket.ObjId) + ")";
}

} // namespace commsocket
