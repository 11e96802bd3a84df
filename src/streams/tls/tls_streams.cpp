#include "streams/tls/tls_streams.h"

#include <algorithm>
#include <array>
#include <optional>

#include <openssl/err.h>

#include "foundation/text/numbers/image.h"
#include "foundation/text/task_name.h"
#include "streams/tls/library_binding.h"
#include "streams/tls/tls_session.h"
#include "values/lines.h"

namespace t3iostream_tls {

using t3inputstream::TDATABLOCK;

namespace {

constexpr std::size_t record_size = 10'000;
constexpr std::size_t record_overhead = 100; // for each record; more than any cipher adds
constexpr std::size_t records_a_push = 6;    // the transport's call costs more than the encryption of one record

class CT3INPUTSTREAM_TLS final : public t3inputstream::CT3INPUTSTREAM {
public:
    explicit CT3INPUTSTREAM_TLS(std::shared_ptr<TTLSSESSION> session) : session_(std::move(session)) {}

private:
    TDATABLOCK fetch() override {
        while (!failure_) {
            const auto [count, kind] = session_->decrypt(buffer_);
            if (kind == SSL_ERROR_NONE) return {std::span(buffer_).first(count), nullptr};
            if (kind == SSL_ERROR_ZERO_RETURN) return {};
            if (kind != SSL_ERROR_WANT_READ) {
                failure_ = Take_Library_Errors(unexpected_end)->Message();
            } else if (Error error = session_->Feed_Input()) {
                return {{}, std::move(error)};
            }
        }
        return {{}, std::make_unique<CT3INPUTSTREAMEXCEPTION_TLSERROR>(*failure_)};
    }

    const std::shared_ptr<TTLSSESSION> session_;
    std::optional<std::string> failure_;
    std::array<std::uint8_t, record_size> buffer_;
};

class CT3OUTPUTSTREAM_TLS final : public t3outputstream::CT3OUTPUTSTREAM {
public:
    explicit CT3OUTPUTSTREAM_TLS(std::shared_ptr<TTLSSESSION> session)
        : session_(std::move(session)), lower_(session_->lower_output()) {}

    void Write(std::span<const std::uint8_t> data) override {
        for (std::size_t records = 1; !data.empty(); ++records) {
            if (failure_) throw errors::PROGRAM_ERROR(*failure_);
            const auto [count, kind] = session_->encrypt(data.first(std::min(data.size(), record_size)));
            if (kind != SSL_ERROR_NONE) {
                report(kind);
                throw errors::PROGRAM_ERROR(*failure_);
            }
            data = data.subspan(count);
            if (data.empty() || records % records_a_push == 0) session_->Push_Output();
        }
    }
    void Flush() override { lower_.Flush(); }

    bool Takes_At_Once(std::size_t count) const override {
        return lower_.Takes_At_Once(count + (count + record_size - 1) / record_size * record_overhead);
    }
    t3outputstream::Held Bytes_Held() const override { return lower_.Bytes_Held(); }

    void Close() override {
        if (std::exchange(closed_, true)) return;
        if (const int kind = session_->shut_down().kind; kind != SSL_ERROR_NONE) report(kind);
        session_->Push_Output();
        lower_.Flush();
        lower_.Close();
    }

private:
    void report(int kind) {
        std::string line = "CT3OutputStream_TLS ";
        if (kind == SSL_ERROR_WANT_READ) {
            failure_ = "";
            line += "SSL_write SSL_ERROR_WANT_READ ";
        } else {
            failure_ = "Error =" + number::image(kind) + " Err_Code =" + number::image(ERR_get_error());
            line += kind == SSL_ERROR_SYSCALL ? "SSL_ERROR_SYSCALL " : "SSL_ERROR_others " + *failure_ + " ";
        }
        ERR_clear_error(); // the thread may later call a database driver that uses the library
        cono::Put_Line(line + taskname::Get(), cono::Line_Kind::E);
    }

    const std::shared_ptr<TTLSSESSION> session_;
    t3outputstream::CT3OUTPUTSTREAM& lower_;
    std::optional<std::string> failure_;
    bool closed_ = false;
};

} // namespace

void Library_Startup() {
    // The library must not clean up at the end of the process, because other threads are still running then.
    constexpr std::uint64_t options = OPENSSL_INIT_LOAD_SSL_STRINGS | OPENSSL_INIT_LOAD_CRYPTO_STRINGS | OPENSSL_INIT_NO_ATEXIT;
    TLS_Available = ssl::thin::Bind_Library() && ssl::thin::OPENSSL_init_ssl(options, nullptr) == 1;
}

TCREATERESULT Create(t3inputstream::CT3INPUTSTREAM& lower_input, t3outputstream::CT3OUTPUTSTREAM& lower_output,
                     const tls_params::TTLSPARAMS& params) {
    if (!TLS_Available) return {.Error = std::make_unique<CT3INPUTSTREAMEXCEPTION_TLSERROR>("TLS is not available.")};
    const auto session = std::make_shared<TTLSSESSION>(lower_input, lower_output);
    if (Error error = session->open(params)) return {.Error = std::move(error)};
    return {session->Cert_Expiry(), std::make_unique<CT3INPUTSTREAM_TLS>(session),
            std::make_unique<CT3OUTPUTSTREAM_TLS>(session)};
}

} // namespace t3iostream_tls
