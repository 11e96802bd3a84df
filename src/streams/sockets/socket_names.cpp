// The operations of socket.h for the names and addresses of hosts, and for the two ends of a socket.
#include <cerrno>

#include "platform/network/socket_error.h"
#include "platform/process_figures.h"
#include "streams/sockets/socket.h"

namespace commsocket {

namespace {

std::string lookup_text(std::string_view host) { return "gethostbyname error '" + std::string(host) + "' - "; }

std::vector<platform::HostAddress> local_addresses() {
    const auto own = platform::own_addresses();
    if (own.error) Report_Error(lookup_text(Get_Host_Name()), own.error, 0);
    return own.value;
}

// Returns the address of one of the socket's two ends, or an unknown address when the socket has no such end.
platform::EndPoint end_of(const platform::Socket& handle, int (platform::Socket::*which)(platform::EndPoint&) const) {
    platform::EndPoint end;
    return (handle.*which)(end) ? platform::EndPoint() : end;
}
std::string address_image(const platform::EndPoint& end) {
    return end.is_known() ? platform::dotted_image(end.address()) : std::string();
}

} // namespace

std::string Get_Host_Name() {
    std::string name = platform::host_name();
    if (name.empty()) Report_Error("gethostname error - ", platform::socket_error::of_system(errno), 0);
    return name;
}

std::size_t Local_Address_Count() { return local_addresses().size(); }

std::string Local_Address_Image(std::size_t index) {
    const auto addresses = local_addresses();
    return index >= 1 && index <= addresses.size() ? Address_Image(addresses[index - 1]) : "";
}

std::uint32_t Resolve_Address(const std::string& host) {
    const auto found = platform::find_address(host);
    return found.error || found.value == platform::broadcast_address ? 0 : found.value;
}

std::string Address_Image(std::uint32_t address) { return platform::dotted_image(address); }

std::string Host_Address_Image(const std::string& host) {
    const auto found = platform::find_address(host);
    if (!found.error) return Address_Image(found.value);
    Report_Error(lookup_text(host), found.error, 0);
    return {};
}

std::string Dotted_Address(const std::string& host) { return platform::dotted_address(host) ? host : Host_Address_Image(host); }

std::string Host_Name_Of(const std::string& dotted) {
    const auto address = platform::dotted_address(dotted);
    if (!address) {
        Report_Error("inet_addr error '" + dotted + "' - Invalid format", 0, 0);
        return {};
    }
    const auto name = platform::find_name(*address);
    if (!name.error) return name.value;
    Report_Error("gethostbyaddr error '" + dotted + "' - ", name.error, 0);
    return {};
}

std::string Local_Name(const platform::Socket& handle) { return address_image(end_of(handle, &platform::Socket::own_end)); }
std::string Local_Name_Image(const TSOCKET& socket) { return Local_Name(socket.Handle); }
std::uint16_t Local_Port(const platform::Socket& handle) { return end_of(handle, &platform::Socket::own_end).port(); }

std::string Peer_Address_Image(const TSOCKET& socket) { return Handle_Peer_Image(socket.Handle); }
std::uint16_t Peer_Port(const TSOCKET& socket) { return end_of(socket.Handle, &platform::Socket::peer_end).port(); }
std::uint32_t Peer_Address(const TSOCKET& socket) { return end_of(socket.Handle, &platform::Socket::peer_end).address(); }
std::string Handle_Peer_Image(const platform::Socket& handle) {
    return address_image(end_of(handle, &platform::Socket::peer_end));
}

} // namespace commsocket
