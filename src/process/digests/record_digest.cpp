#include "process/digests/record_digest.h"

#include <variant>

#include "foundation/text/numbers/image.h"
#include "process/digests/password_digests.h"

namespace global {

namespace md5 = security::crypt::md5;

namespace {

class Digester final : root_stream::ROOT_STREAM {
public:
    void text(std::string_view bytes) { md5::Update(context_, bytes); }
    void raw(auto number) { root_stream::put(*this, number); }
    template <class State>
    void image_of(const TUNIVALELEM& element) {
        text(enumeration::image(static_cast<State>(std::get<std::uint8_t>(element.payload()))));
    }
    std::string digits() { return passutil::To_Hex(md5::Final(context_)); }

private:
    void Write(std::span<const std::uint8_t> bytes) override { md5::Update_Buffer(context_, bytes); }
    std::size_t Read(std::span<std::uint8_t>) override { return 0; }

    md5::TMD5_CONTEXT context_ = md5::Init();
};

void add_header(Digester& digester, const ValueHeader& header) {
    for (const auto bit : enumeration::values<TSTATUSBIT>()) digester.text(boolean::image(header.status.has(bit)));
    digester.text(enumeration::image(header.limit));
    digester.raw(header.proc_alarm_type);
    digester.text(enumeration::image(header.obj_value_type));
    digester.raw(header.flags.word);
    digester.raw(header.time);
    digester.raw(header.proc_alarm_time);
}

void add_payload(Digester& digester, const TUNIVALELEM& element) {
    using enum TUNIVALKIND;
    if (!element.status.has(TSTATUSBIT::VALID)) return digester.text("0");
    const TVALUEID& id = element.id;
    switch (element.kind()) {
    case NAN_: return digester.text(number::image(id.object) + number::image(id.index) + number::image(id.column));
    case BO: return digester.raw(std::get<std::uint8_t>(element.payload()));
    case INT: return digester.raw(std::get<std::int32_t>(element.payload()));
    case RE:
    case TMA:
    case TMR: return digester.raw(std::get<double>(element.payload()));
    case ST: return digester.image_of<TSTATIONSTATE>(element);
    case AL: return digester.image_of<TALARMSTATE>(element);
    case PR: return digester.image_of<TPROCESSSTATE>(element);
    case QX: return digester.image_of<TQUADVAL>(element);
    case TXT: return digester.text(std::get<std::string>(element.payload()));
    default: return digester.text(enumeration::image(element.kind()));
    }
}

} // namespace

std::optional<std::string> Rec_Digest(const TUNIVAL& value) {
    if (value.kind() != TUNIVALKIND::REC) return std::nullopt;
    Digester digester;
    const auto elements = value.record().elements.elements();
    if (elements.empty()) digester.text("EMPTY");
    for (const TUNIVALELEM& element : elements) {
        add_header(digester, element);
        add_payload(digester, element);
    }
    return digester.digits();
}

} // namespace global
