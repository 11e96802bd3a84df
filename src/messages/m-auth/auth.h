// Messages with which a user proves his identity. This program can read and write them, but does not act on them. Never print
// their contents.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "base/checked.h"
#include "base/enumeration.h"
#include "foundation/containers/blob.h"
#include "foundation/text/bounded_text.h"
#include "messages/core/list.h"
#include "messages/core/message.h"

namespace m::auth {

ENUMERATION(TAUTHMETHOD, std::uint8_t, AUTH_NORDA, AUTH_KERBEROS, AUTH_NTLM, AUTH_TCL, AUTH_RFID, AUTH_NESTEDLOGONTOKEN,
            AUTH_SECURENONCETOKEN)

// The steps of a method that takes several messages.
ENUMERATION(TAUTHSTEP, std::uint8_t, AUTH_CLI1, AUTH_SRV1, AUTH_CLI2)

// The data of one method.
struct CAUTHMSG : CMESSAGE {
    TAUTHMETHOD AuthMethod = TAUTHMETHOD::AUTH_NORDA;

    // AUTH_NORDA
    double real = 0.0;
    std::array<std::uint8_t, 16> block_a{};
    std::array<std::uint8_t, 16> block_b{};
    // AUTH_KERBEROS, AUTH_NTLM
    std::uint8_t byte = 0;
    messages::SizedBytes token;
    // AUTH_TCL
    std::string text_a;
    std::string text_b;

    std::array<std::uint8_t, 12> rfid{};
    std::array<std::uint8_t, 16> nested_logon_token{};
    controlledblob::CBLOB secure_nonce_token;

    std::int32_t unused_length = 0; // takes the place of the token's length when there is no token

    void leading(auto&& f) {
        f(AuthMethod);
        if (AuthMethod > TAUTHMETHOD::AUTH_SECURENONCETOKEN) checked::fail("method of M.AUTH.CAUTHMSG");
        if (has_token())
            f(token.count());
        else
            f(unused_length);
    }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        switch (AuthMethod) {
            using enum TAUTHMETHOD;
        case AUTH_NORDA: f(real, block_a, block_b); break;
        case AUTH_KERBEROS:
        case AUTH_NTLM: f(byte, token); break;
        case AUTH_TCL: f(text_a, text_b); break;
        case AUTH_RFID: f(rfid); break;
        case AUTH_NESTEDLOGONTOKEN: f(nested_logon_token); break;
        case AUTH_SECURENONCETOKEN: f(secure_nonce_token); break;
        }
    }
    bool operator==(const CAUTHMSG&) const = default;

private:
    bool has_token() const { return AuthMethod == TAUTHMETHOD::AUTH_KERBEROS || AuthMethod == TAUTHMETHOD::AUTH_NTLM; }
};

struct CAUTHUSERMSG : CMESSAGE {
    bool flag = false;
    krvu::sbutf8::BOUNDED_64 text_a;
    krvu::sbutf8::BOUNDED_64 text_b;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(flag, text_a, text_b);
    }
    bool operator==(const CAUTHUSERMSG&) const = default;
};

} // namespace m::auth
