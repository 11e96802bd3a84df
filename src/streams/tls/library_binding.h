// The protocol half of the TLS library, loaded while the program runs: without it the process does all but TLS.
//
// Each entry is called under the library's own name: `ssl::thin::SSL_read(engine, ...)`. The cryptography half is linked.
#pragma once

#include <string_view>

#include <openssl/ssl.h>

#include "base/errors.h"

// Every entry that the program calls.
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

// Calling an entry that has not been found is a PROGRAM_ERROR.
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

// Whether the library and all its entries have been found.
inline bool Loaded = false;

// Fills the slots and gives `Loaded`; at start, before any thread uses them. A missing library is not reported, each missing
// entry is.
bool Bind_Library(std::string_view name = library_name);

} // namespace ssl::thin
