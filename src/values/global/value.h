// The universal value. The whole system uses only this type for the values of its objects.
//
// The kind of a value determines the type of its payload. All kinds have the same header: status, limit state, alarm type,
// object value type, user flags, two times and an id. Values can be copied, moved and compared. An array (`ARR`) or a record
// (`REC`) shares its elements with its copies until one of them changes.
//
// A peer can send any byte as the kind of an element or as one of the small codes. Such bytes are kept unchanged. Codes outside
// their lists are refused only when they are converted to text or to another kind, and as the kind of a full value.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <variant>

#include "base/root_stream.h"
#include "values/global/enumerations.h"
#include "values/global/value_array.h"
#include "values/global/value_id.h"

namespace global {

// The status word. It keeps all sixteen bits that were received, but only eleven of them are flags: only these are sent and
// compared.
struct TVALUESTATUS {
    static constexpr std::uint16_t flags_mask = 0x07FF;
    std::uint16_t word = 0;

    constexpr TVALUESTATUS() = default;
    constexpr explicit TVALUESTATUS(std::uint16_t bits) : word(bits) {}
    constexpr TVALUESTATUS(TSTATUSBIT bit) { set(bit); }

    constexpr bool has(TSTATUSBIT bit) const { return (word >> enumeration::code(bit) & 1) != 0; }
    constexpr void set(TSTATUSBIT bit, bool on = true) {
        const int mask = 1 << enumeration::code(bit);
        word = static_cast<std::uint16_t>(on ? word | mask : word & ~mask);
    }

    constexpr bool operator==(const TVALUESTATUS& other) const { return ((word ^ other.word) & flags_mask) == 0; }

    void put(root_stream::ROOT_STREAM& stream) const {
        root_stream::put(stream, static_cast<std::uint16_t>(word & flags_mask));
    }
    void get(root_stream::ROOT_STREAM& stream) { root_stream::get(stream, word); }
};

// The sixteen user flags.
struct TFLAGS {
    std::uint16_t word = 0;

    constexpr bool has(TFLAGBIT bit) const { return (word >> enumeration::code(bit) & 1) != 0; }
    constexpr void set(TFLAGBIT bit, bool on = true) {
        const int mask = 1 << enumeration::code(bit);
        word = static_cast<std::uint16_t>(on ? word | mask : word & ~mask);
    }

    void fields(auto&& f) { f(word); }
    bool operator==(const TFLAGS&) const = default;
};

// The header of values and elements. Its times are system times, and are compared exactly.
struct ValueHeader {
    TVALUESTATUS status;
    TLIMITSTATE limit = TLIMITSTATE::INLIMIT;
    TPROCALARMTYPE proc_alarm_type = TPROCALARMTYPE::NOALARM;
    TOBJVALUETYPE obj_value_type = TOBJVALUETYPE::NAN_;
    TFLAGS flags;
    double time = 0.0;
    double proc_alarm_time = 0.0;
    TVALUEID id;

    void fields(auto&& f) { f(status, limit, proc_alarm_type, obj_value_type, flags, time, proc_alarm_time, id); }
    bool operator==(const ValueHeader&) const = default;
};

// The payload of the kinds up to `TXT` and of `QX`: nothing, a code, an integer, a real or a time, or a text.
using PlainPayload = std::variant<std::monostate, std::uint8_t, std::int32_t, double, std::string>;

// An element of an array. An element never contains an array: if its kind is `ARR` or outside the list, it has no payload.
class TUNIVALELEM : public ValueHeader {
public:
    TUNIVALELEM() = default;
    // An element with the default payload of the kind. For `ST`, `AL`, `PR` and `QX`, this is code 1.
    explicit TUNIVALELEM(TUNIVALKIND kind);
    // Throws a range error if the kind has another type of payload.
    TUNIVALELEM(TUNIVALKIND kind, PlainPayload payload, const ValueHeader& header = {});

    TUNIVALKIND kind() const { return kind_; }
    const PlainPayload& payload() const& { return payload_; }
    PlainPayload payload() && { return std::move(payload_); }

    bool operator==(const TUNIVALELEM&) const = default;

    void put(root_stream::ROOT_STREAM& stream) const;
    void get(root_stream::ROOT_STREAM& stream);

private:
    TUNIVALKIND kind_ = TUNIVALKIND::NAN_;
    PlainPayload payload_;
};

// The payload of a record: its elements row by row, a word that is only stored and passed on, and the number of columns.
struct RecordPayload {
    TARR elements;
    std::uint32_t word = 0;
    std::int32_t columns = 0;
    bool operator==(const RecordPayload&) const = default;
};

using Payload = std::variant<std::monostate, std::uint8_t, std::int32_t, double, std::string, TARR, RecordPayload>;

class TUNIVAL : public ValueHeader {
public:
    TUNIVAL() = default; // a `NAN` value without `VALID`
    // A value with the default payload of the kind. Throws a range error if the kind is outside the list.
    explicit TUNIVAL(TUNIVALKIND kind);
    // Throws a range error if the kind has another type of payload.
    TUNIVAL(TUNIVALKIND kind, Payload payload, const ValueHeader& header = {});

    TUNIVALKIND kind() const { return kind_; }
    const Payload& payload() const& { return payload_; }
    Payload payload() && { return std::move(payload_); }

    // Access to the payload. Each function throws a range error if the kind has another type of payload. `code` is for `BO`,
    // `ST`, `AL`, `PR` and `QX`, `real` for `RE`, `TMA` and `TMR`.
    std::uint8_t& code() { return part<std::uint8_t>(); }
    std::uint8_t code() const { return part<std::uint8_t>(); }
    std::int32_t& integer() { return part<std::int32_t>(); }
    std::int32_t integer() const { return part<std::int32_t>(); }
    double& real() { return part<double>(); }
    double real() const { return part<double>(); }
    std::string& text() { return part<std::string>(); }
    const std::string& text() const { return part<std::string>(); }
    TARR& array() { return part<TARR>(); }
    const TARR& array() const { return part<TARR>(); }
    RecordPayload& record() { return part<RecordPayload>(); }
    const RecordPayload& record() const { return part<RecordPayload>(); }

    // Times and reals are compared exactly. So a value that contains a NaN is not equal to any value, not even to itself.
    bool operator==(const TUNIVAL&) const = default;

    void put(root_stream::ROOT_STREAM& stream) const;
    void get(root_stream::ROOT_STREAM& stream);

private:
    template <class T>
    const T& part() const {
        if (const T* found = std::get_if<T>(&payload_)) return *found;
        refuse_kind();
    }
    template <class T>
    T& part() {
        return const_cast<T&>(std::as_const(*this).part<T>());
    }

    [[noreturn]] static void refuse_kind();

    TUNIVALKIND kind_ = TUNIVALKIND::NAN_;
    Payload payload_;
};

// A simpler form of a value, for conversions: a basic type with its payload, the status, the limit state, one time, the flags
// and the id.
struct TSIMPLEVAL {
    TVALUESTATUS status;
    TLIMITSTATE limit = TLIMITSTATE::INLIMIT;
    double time = 0.0;
    TFLAGS flags;
    TVALUEID id;

    TSIMPLEVAL() = default; // `NONE`
    explicit TSIMPLEVAL(TBASICTYPE kind);
    TSIMPLEVAL(TBASICTYPE kind, PlainPayload payload);

    TBASICTYPE kind() const { return kind_; }
    const PlainPayload& payload() const { return payload_; }

    bool operator==(const TSIMPLEVAL&) const = default;

private:
    TBASICTYPE kind_ = TBASICTYPE::NONE;
    PlainPayload payload_;
};

} // namespace global
