// One TLS connection: the library's engine with its two buffers of encrypted bytes, and the streams below.
//
// The engine never calls the transport. One thread reads and another one writes, so each call of the engine is made under the
// session's lock. This is a leaf lock: while it is held, no line is written and no lower stream is called. Otherwise, two peers
// that both send a lot of data would block each other. Only the writing thread passes bytes to the lower output, so they stay
// in order.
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

// Empties the library's error queue of the calling thread, and returns the errors. If the queue is empty, the text is
// `otherwise`.
Error Take_Library_Errors(std::string_view otherwise);

class TTLSSESSION {
public:
    TTLSSESSION(t3inputstream::CT3INPUTSTREAM& lower_input, t3outputstream::CT3OUTPUTSTREAM& lower_output)
        : lower_input_(lower_input), lower_output_(lower_output) {}

    // Sets the engine up and runs the handshake. Returns null when both have succeeded. After a failure, nothing more is sent,
    // not even an alert.
    Error open(const tls_params::TTLSPARAMS& params);
    // Returns the expiry of this side's own certificate, or 0 without one.
    nrcalendar::TTIME Cert_Expiry() const { return expiry_; }

    // The result of a call of the engine.
    struct Outcome {
        std::size_t count;
        int kind; // the library's error kind; SSL_ERROR_NONE when the call has succeeded
    };

    // --- the reading thread

    Outcome decrypt(std::span<std::uint8_t> buffer);
    // Waits for the next block from below and gives it to the engine. The end of the lower input is an error, too.
    Error Feed_Input() { return feed(lower_input_.Read()); }

    // --- the writing thread

    Outcome encrypt(std::span<const std::uint8_t> bytes);
    // Creates the close notification, unless an earlier call of the engine has failed.
    Outcome shut_down();
    // Passes the bytes that the engine has produced to the lower output.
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
    std::vector<std::uint8_t> leaving_; // only for the writing thread
    std::unique_ptr<SSL_CTX, Free> context_;

    std::mutex lock_; // guards what follows
    std::unique_ptr<SSL, Free> engine_;
    BIO* received_ = nullptr; // both belong to the engine
    BIO* produced_ = nullptr;
    bool failed_ = false;
};

} // namespace t3iostream_tls
