#include "streams/tls/certificates.h"

#include <ctime>

#include <openssl/pem.h>

#include "base/checked.h"
#include "values/nrcalendar/field_times.h"

namespace ssl::certificates {

namespace {

template <class Object>
std::unique_ptr<Object, Free> read(Object* (*reader)(BIO*, Object**, pem_password_cb*, void*), std::string_view text,
                                   std::string pass_phrase = {}) {
    const std::unique_ptr<BIO, decltype(&BIO_free)> source(
        BIO_new_mem_buf(text.empty() ? "" : text.data(), checked::to<int>(text.size())), &BIO_free);
    // Always pass a pass phrase, even an empty one. Without it, the library would ask at the terminal.
    return std::unique_ptr<Object, Free>(source ? reader(source.get(), nullptr, nullptr, pass_phrase.data()) : nullptr);
}

} // namespace

void Free::operator()(X509* certificate) const { X509_free(certificate); }
void Free::operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
void Free::operator()(X509_CRL* list) const { X509_CRL_free(list); }

Certificate Load_Certificate(std::string_view text) { return read(&PEM_read_bio_X509, text); }

PrivateKey Load_Private_Key(std::string_view text, const std::string& pass_phrase) {
    return read(&PEM_read_bio_PrivateKey, text, pass_phrase);
}

RevocationList Load_CRL(std::string_view text) { return read(&PEM_read_bio_X509_CRL, text); }

nrcalendar::TTIME expiry_of(const X509& certificate) {
    const ASN1_TIME* const not_after = X509_get0_notAfter(&certificate);
    std::tm end{};
    if (!not_after || ASN1_TIME_to_tm(not_after, &end) != 1) return 0.0;
    nrcalendar::ClockTime reading{.hour = end.tm_hour, .minute = end.tm_min, .second = end.tm_sec};
    reading.date.year = end.tm_year + 1900;
    reading.date.month = end.tm_mon + 1;
    reading.date.day = end.tm_mday;
    return nrcalendar::lnk::Time_Of(reading).time;
}

} // namespace ssl::certificates
