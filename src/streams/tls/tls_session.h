// One TLS connection: the library's engine between two buffers of encrypted bytes, and the streams below them.
//
// The engine never sees the transport. One thread reads and another one writes, so each call of the engine is made under the
// session's lock. That is a leaf lock: no line is written under it, and no lower stream is called, or two peers that both send
// much would block each other. Only the writing thread hands bytes to the lower output, which keeps them in order.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <string_view>
#include <vector>

#include <openssl/types.h>

#include "streams/tls/tls_streams.h"

namespace t3iostream_tls {

// Empties the calling thread's error queue of the library. Where that holds nothing, the text is `otherwise`.
Error Take_Library_Errors(std::string_view otherwise);

class TTLSSESSION {
public:
    TTLSSESSION(t3inputstream::CT3INPUTSTREAM& lower_input, t3outputstream::CT3OUTPUTSTREAM& lower_output)
        : lower_input_(lower_input), lower_output_(lower_output) {}

    // Sets the engine up and runs the handshake; null when all went well. After a failure nothing more is sent, no alert
    // either.
    Error open(const tls_params::TTLSPARAMS& params);
    // Of the own certificate; 0 without one.
    nrcalendar::TTIME Cert_Expiry() const { return expiry_; }

    // What a call of the engine has come to.
    struct Outcome {
        std::size_t count;
        int kind; // the library's; SSL_ERROR_NONE when the call has succeeded
    };

    // --- the reading thread

    Outcome decrypt(std::span<std::uint8_t> buffer);
    // Waits for the next block from below and gives it to the engine. The end of the lower input is an error, too.
    Error Feed_Input() { return feed(lower_input_.Read()); }

    // --- the writing thread

    Outcome encrypt(std::span<const std::uint8_t> bytes);
    // Makes the close notification, unless a call of the engine has failed before.
    Outcome shut_down();
    // Hands what the engine has produced to the lower output.
    void Push_Output();
    t3outputstream::CT3OUTPUTSTREAM& lower_output() const { return lower_output_; }

private:
    struct Free {
        void operator()(SSL_CTX* context) const;
        void operator()(SSL* engine) const;
    };

    Error make_context(const tls_params::TTLSPARAMS& params);
    Error use_own_credentials(const tls_params::TTLSPARAMS& params);
    Error trust(const std::vector<std::string>& texts);
    Error make_engine();
    Error shake_hands(tls_params::TTLSROLE role);
    Error feed(t3inputstream::TDATABLOCK block);
    Outcome outcome_of(int result);

    t3inputstream::CT3INPUTSTREAM& lower_input_;
    t3outputstream::CT3OUTPUTSTREAM& lower_output_;
    nrcalendar::TTIME expiry_ = 0.0;
    std::vector<std::uint8_t> leaving_; // the writing thread's
    std::unique_ptr<SSL_CTX, Free> context_;

    std::mutex lock_; // guards what follows
    std::unique_ptr<SSL, Free> engine_;
    BIO* received_ = nullptr; // both belong to the engine
    BIO* produced_ = nullptr;
    bool failed_ = false;
};

} // namespace t3iostream_tls
