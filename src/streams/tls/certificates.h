// Certificates, keys and revocation lists from PEM texts in memory.
//
// Each function returns the first object of its kind in the text. If it returns null, the reason is in the library's error
// queue of the calling thread.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include <openssl/types.h>

#include "values/nrcalendar/clock.h"

namespace ssl::certificates {

struct Free {
    void operator()(X509* certificate) const;
    void operator()(EVP_PKEY* key) const;
    void operator()(X509_CRL* list) const;
};
using Certificate = std::unique_ptr<X509, Free>;
using PrivateKey = std::unique_ptr<EVP_PKEY, Free>;
using RevocationList = std::unique_ptr<X509_CRL, Free>;

Certificate Load_Certificate(std::string_view text);
// Nobody is ever asked for a pass phrase.
PrivateKey Load_Private_Key(std::string_view text, const std::string& pass_phrase);
RevocationList Load_CRL(std::string_view text);

// Returns the end of the certificate's validity in UTC, or 0 for a date that the calendar does not have.
nrcalendar::TTIME expiry_of(const X509& certificate);

} // namespace ssl::certificates
