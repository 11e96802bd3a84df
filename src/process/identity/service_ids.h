// The 16-byte identifiers with which a connecting process selects a service. It first sends the identifier of the socket, and
// after the header of the stream that of the stream. They are the same for all processes of the system.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "base/errors.h"

namespace dico_serviceid {

using TSERVICEID = std::array<std::uint8_t, 16>;

using E_INVALID_IMAGE = errors::Named<"DICO_SERVICEID.E_INVALID_IMAGE">;

// Converts 32 hexadecimal digits in upper or lower case to an identifier. All characters after them are ignored. Throws
// E_INVALID_IMAGE for any other character, and a range error if the text is too short.
constexpr TSERVICEID Value(std::string_view text) {
    const auto digit = [](char c) -> int {
        if (c >= '0' && c <= '9') return c - '0';
        if (c >= 'A' && c <= 'F') return c - 'A' + 10;
        if (c >= 'a' && c <= 'f') return c - 'a' + 10;
        throw E_INVALID_IMAGE("no hexadecimal digit");
    };
    TSERVICEID id{};
    for (std::size_t i = 0; i < id.size(); ++i) {
        if (text.size() < 2 * i + 2) throw errors::RANGE_ERROR("a service identifier has 32 digits");
        id[i] = static_cast<std::uint8_t>(16 * digit(text[2 * i]) + digit(text[2 * i + 1]));
    }
    return id;
}

// Returns 32 hexadecimal digits in upper case.
std::string Image(const TSERVICEID& id);

inline constexpr TSERVICEID SOCKET_RAW_SINGLE = Value("63D1EDF8A0E048a9BE46558E197885FD");
inline constexpr TSERVICEID ID_1 = Value("C08DE1D34BC44b4b8D00F054B7071386");
inline constexpr TSERVICEID SOCKET_T3_SINGLE = Value("9B188EB0F7024413BE6893CB85271786");
inline constexpr TSERVICEID SOCKET_T3_DUAL = Value("AF8C625E8035454E96CA6224EA2D5A5C");
inline constexpr TSERVICEID STREAM_CONO_OBSERVABLE = Value("D12A4659582947579AD83DE3D0699528");
inline constexpr TSERVICEID STREAM_CONO_BOOTSTRAP = Value("D53D59E511FF472994B5649CC7E55AB6");
inline constexpr TSERVICEID STREAM_KERNEL_CLIENT = Value("965125CED2134F10ACA3DBE35FBF2200");
inline constexpr TSERVICEID ID_7 = Value("0261B2F1DE8440118FD382D2F77D3E27");

} // namespace dico_serviceid
