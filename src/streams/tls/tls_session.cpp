#include "streams/tls/tls_session.h"

#include <array>
#include <string>
#include <utility>

#include <openssl/err.h>

#include "base/checked.h"
#include "foundation/text/letters/code_pages.h"
#include "streams/tls/certificates.h"
#include "streams/tls/library_binding.h"

namespace t3iostream_tls {

namespace thin = ssl::thin;
using tls_params::TTLSPARAMS;
using tls_params::TTLSROLE;

namespace {

Error tls_error(std::string text) { return std::make_unique<CT3INPUTSTREAMEXCEPTION_TLSERROR>(std::move(text)); }

// The library has an error queue for each thread, and a database driver may have used the library on this thread. An error that
// the driver has left in the queue would turn "wants to read" into a failure.
void forget_others_errors() {
    if (ERR_peek_error() != 0) ERR_clear_error();
}

} // namespace

Error Take_Library_Errors(std::string_view otherwise) {
    std::string message;
    while (const unsigned long code = ERR_get_error()) {
        std::array<char, 256> text{};
        ERR_error_string_n(code, text.data(), text.size());
        if (!message.empty()) message += ';';
        message += krvu::sfutf8::From_Encoded(text.data(), charencoding::Default_Encoding());
    }
    return tls_error(message.empty() ? std::string(otherwise) : message);
}

void TTLSSESSION::Free::operator()(SSL_CTX* context) const { thin::SSL_CTX_free(context); }
void TTLSSESSION::Free::operator()(SSL* engine) const { thin::SSL_free(engine); }

// --- the set-up, while only one thread uses the session

Error TTLSSESSION::open(const TTLSPARAMS& params) {
    // The connecting side sends first. No engine is created for a caller that sends nothing.
    t3inputstream::TDATABLOCK hello;
    const bool accepts = params.Role == TTLSROLE::TLS_SERVER_ACCEPT;
    if (accepts) hello = lower_input_.Read();

    forget_others_errors();
    Error error = make_context(params);
    if (!error) error = use_own_credentials(params);
    if (!error) error = trust(params.Trusted);
    if (!error) error = make_engine();
    if (!error && accepts) error = feed(std::move(hello));
    if (!error) error = shake_hands(params.Role);
    return error;
}

Error TTLSSESSION::make_context(const TTLSPARAMS& params) {
    context_.reset(thin::SSL_CTX_new(thin::TLS_method()));
    SSL_CTX* const context = context_.get();
    if (!context || thin::SSL_CTX_ctrl(context, SSL_CTRL_SET_MIN_PROTO_VERSION, TLS1_2_VERSION, nullptr) != 1 ||
        thin::SSL_CTX_ctrl(context, SSL_CTRL_SET_MAX_PROTO_VERSION, TLS1_2_VERSION, nullptr) != 1) {
        return Take_Library_Errors("Error in SSL_CTX_new");
    }
    // With renegotiation, the writing thread would have to read.
    thin::SSL_CTX_set_options(context, SSL_OP_ALL | SSL_OP_NO_COMPRESSION | SSL_OP_NO_SSLv2 | SSL_OP_NO_RENEGOTIATION);
    if (thin::SSL_CTX_set_cipher_list(context, "DEFAULT") != 1) return tls_error("Error in SSL_CTX_set_cipher_list");

    const bool verifies = params.Level == tls_params::TTLSLEVEL::TLSL_TLSPEERAUTH;
    thin::SSL_CTX_set_verify(context, verifies ? SSL_VERIFY_PEER | SSL_VERIFY_FAIL_IF_NO_PEER_CERT : SSL_VERIFY_NONE, nullptr);
    return nullptr;
}

Error TTLSSESSION::use_own_credentials(const TTLSPARAMS& params) {
    constexpr std::string_view failure = "Error in SSL_CTX_use_certificate";
    if (params.Certificate.empty() || params.Private_Key.empty()) return nullptr;
    const auto certificate = ssl::certificates::Load_Certificate(params.Certificate);
    if (!certificate) return Take_Library_Errors(failure);
    expiry_ = ssl::certificates::expiry_of(*certificate);
    const auto key = ssl::certificates::Load_Private_Key(params.Private_Key, "");
    // Without the last check, a key of another type than the certificate's would be accepted.
    if (!key || thin::SSL_CTX_use_certificate(context_.get(), certificate.get()) != 1 ||
        thin::SSL_CTX_use_PrivateKey(context_.get(), key.get()) != 1 || thin::SSL_CTX_check_private_key(context_.get()) != 1) {
        return Take_Library_Errors(failure);
    }
    return nullptr;
}

// Only these certificates are trusted: the authorities of the operating system are not used.
Error TTLSSESSION::trust(const std::vector<std::string>& texts) {
    X509_STORE* const store = thin::SSL_CTX_get_cert_store(context_.get());
    if (!store) return tls_error("Error in SSL_CTX_get_cert_store");
    for (const std::string& text : texts) {
        const auto certificate = ssl::certificates::Load_Certificate(text);
        if (!certificate || X509_STORE_add_cert(store, certificate.get()) != 1) {
            return Take_Library_Errors("Error in X509_STORE_add_cert");
        }
    }
    return nullptr;
}

// Both buffers grow as needed, so the engine accepts every block as a whole and never has to wait for space.
Error TTLSSESSION::make_engine() {
    engine_.reset(thin::SSL_new(context_.get()));
    if (!engine_) return Take_Library_Errors("Error in SSL_new");
    received_ = BIO_new(BIO_s_mem());
    produced_ = BIO_new(BIO_s_mem());
    thin::SSL_set_bio(engine_.get(), received_, produced_);
    return received_ && produced_ ? nullptr : Take_Library_Errors("Error in BIO_new");
}

Error TTLSSESSION::shake_hands(TTLSROLE role) {
    const bool accepts = role == TTLSROLE::TLS_SERVER_ACCEPT;
    (accepts ? thin::SSL_set_accept_state : thin::SSL_set_connect_state)(engine_.get());
    for (;;) {
        forget_others_errors();
        const int kind = outcome_of((accepts ? thin::SSL_accept : thin::SSL_connect)(engine_.get())).kind;
        if (kind != SSL_ERROR_NONE && kind != SSL_ERROR_WANT_READ) return Take_Library_Errors("Error in SSL handshake.");
        Push_Output();
        lower_output_.Flush();
        if (kind == SSL_ERROR_NONE) return nullptr;
        if (Error error = Feed_Input()) return error;
    }
}

// --- the running session

TTLSSESSION::Outcome TTLSSESSION::outcome_of(int result) {
    if (result > 0) return {static_cast<std::size_t>(result), SSL_ERROR_NONE};
    const int kind = thin::SSL_get_error(engine_.get(), result);
    if (kind != SSL_ERROR_WANT_READ && kind != SSL_ERROR_ZERO_RETURN) failed_ = true;
    return {0, kind};
}

TTLSSESSION::Outcome TTLSSESSION::decrypt(std::span<std::uint8_t> buffer) {
    forget_others_errors();
    const std::scoped_lock guard(lock_);
    return outcome_of(thin::SSL_read(engine_.get(), buffer.data(), static_cast<int>(buffer.size())));
}

Error TTLSSESSION::feed(t3inputstream::TDATABLOCK block) {
    if (block.Error) return std::move(block.Error);
    if (block.Data.empty())
        return std::make_unique<t3inputstream::CT3ISE_CONNECTIONCLOSEDUNEXPECTEDLY>(std::string(unexpected_end));
    const int length = checked::to<int>(block.Data.size());
    const std::scoped_lock guard(lock_);
    if (BIO_write(received_, block.Data.data(), length) != length) throw errors::STORAGE_ERROR("no memory for TLS records");
    return nullptr;
}

TTLSSESSION::Outcome TTLSSESSION::encrypt(std::span<const std::uint8_t> bytes) {
    forget_others_errors();
    const std::scoped_lock guard(lock_);
    return outcome_of(thin::SSL_write(engine_.get(), bytes.data(), static_cast<int>(bytes.size())));
}

TTLSSESSION::Outcome TTLSSESSION::shut_down() {
    forget_others_errors();
    const std::scoped_lock guard(lock_);
    if (failed_) {
        BIO_reset(produced_);
        return {0, SSL_ERROR_NONE};
    }
    const int result = thin::SSL_shutdown(engine_.get()); // 0: the peer's notification has not arrived; it is not needed
    return result >= 0 ? Outcome{0, SSL_ERROR_NONE} : outcome_of(result);
}

void TTLSSESSION::Push_Output() {
    std::size_t count = 0;
    {
        const std::scoped_lock guard(lock_);
        const std::size_t waiting = BIO_ctrl_pending(produced_);
        if (waiting == 0) return;
        if (leaving_.size() < waiting) leaving_.resize(waiting);
        BIO_read_ex(produced_, leaving_.data(), waiting, &count);
    }
    lower_output_.Write(std::span(leaving_).first(count));
}

} // namespace t3iostream_tls
