// The protocol part of the TLS library. It is loaded at run time: without it, the process works, but cannot use TLS.
//
// Call each function by its name in the library: `ssl::thin::SSL_read(engine, ...)`. The cryptography part is linked.
#pragma once

#include <string_view>

#include <openssl/ssl.h>

#include "base/errors.h"

// Every function of the protocol part that the program calls.
#define SSL_THIN_ENTRIES(ENTRY)                                                                                                \
    ENTRY(OPENSSL_init_ssl)                                                                                                    \
    ENTRY(TLS_method)                                                                                                          \
    ENTRY(SSL_CTX_new)                                                                                                         \
    ENTRY(SSL_CTX_free)                                                                                                        \
    ENTRY(SSL_CTX_ctrl)                                                                                                        \
    ENTRY(SSL_CTX_set_options)                                                                                                 \
    ENTRY(SSL_CTX_set_cipher_list)                                                                                             \
    ENTRY(SSL_CTX_set_verify)                                                                                                  \
    ENTRY(SSL_CTX_get_cert_store)                                                                                              \
    ENTRY(SSL_CTX_use_certificate)                                                                                             \
    ENTRY(SSL_CTX_use_PrivateKey)                                                                                              \
    ENTRY(SSL_CTX_check_private_key)                                                                                           \
    ENTRY(SSL_new)                                                                                                             \
    ENTRY(SSL_free)                                                                                                            \
    ENTRY(SSL_set_bio)                                                                                                         \
    ENTRY(SSL_set_accept_state)                                                                                                \
    ENTRY(SSL_set_connect_state)                                                                                               \
    ENTRY(SSL_accept)                                                                                                          \
    ENTRY(SSL_connect)                                                                                                         \
    ENTRY(SSL_read)                                                                                                            \
    ENTRY(SSL_write)                                                                                                           \
    ENTRY(SSL_get_error)                                                                                                       \
    ENTRY(SSL_shutdown)

namespace ssl::thin {

inline constexpr std::string_view library_name = "libssl.so.3";

// A call throws PROGRAM_ERROR when the function has not been found in the library.
template <class Function>
struct Slot;
template <class Result, class... Arguments>
struct Slot<Result(Arguments...)> {
    Result (*entry)(Arguments...) = nullptr;

    Result operator()(Arguments... arguments) const {
        if (!entry) throw errors::PROGRAM_ERROR("an entry of the TLS library is missing");
        return entry(arguments...);
    }
};

#define SSL_THIN_SLOT(name) inline Slot<decltype(::name)> name;
SSL_THIN_ENTRIES(SSL_THIN_SLOT)
#undef SSL_THIN_SLOT

// Whether the library and all its functions have been found.
inline bool Loaded = false;

// Fills the slots and returns `Loaded`. Call it at start, before any thread uses the slots. A missing library is not reported,
// but each missing function is.
bool Bind_Library(std::string_view name = library_name);

} // namespace ssl::thin
