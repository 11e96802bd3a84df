// The universal value: the one value type of the whole system.
//
// A kind selects the payload; a header that all kinds share carries status, limit state, alarm type, object value type, user
// flags, two times and an id. Values are ordinary values: they copy, move and compare. An array (`ARR`) and a record (`REC`)
// share their elements with their copies until one of them changes.
//
// Peers may send any byte for a kind of an element and for the small codes; they are kept as they came. Only images,
// conversions and the kind of a full value refuse codes outside their lists.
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

// The status word. Eleven flags count: only they are written and compared, but all sixteen bits that came are kept.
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

// What values and elements of every kind have. Times are system times and are compared to the bit.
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

// The payloads of the kinds up to `TXT` and of `QX`: nothing, a code, an integer, a real or a time, a text.
using PlainPayload = std::variant<std::monostate, std::uint8_t, std::int32_t, double, std::string>;

// The form in which arrays hold values. An element never holds an array: one of kind `ARR`, or of a kind outside the list, has
// no payload.
class TUNIVALELEM : public ValueHeader {
public:
    TUNIVALELEM() = default;
    // A default element of the kind. The defaults of `ST`, `AL`, `PR` and `QX` are code 1.
    explicit TUNIVALELEM(TUNIVALKIND kind);
    // Raises the range error when the payload is not the kind's.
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

// The payload of a record: its elements row by row, a word that is carried along, and the number of columns.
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
    // A default value of the kind; a range error for a code outside the list.
    explicit TUNIVAL(TUNIVALKIND kind);
    // A value of the kind with this payload; a range error when the payload is not the kind's.
    TUNIVAL(TUNIVALKIND kind, Payload payload, const ValueHeader& header = {});

    TUNIVALKIND kind() const { return kind_; }
    const Payload& payload() const& { return payload_; }
    Payload payload() && { return std::move(payload_); }

    // The payload as the type that the kind has; another type is a range error. `code` serves `BO`, `ST`, `AL`, `PR` and `QX`,
    // `real` serves `RE`, `TMA` and `TMR`.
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

    // Equal to the bit: a value with a time or a real that is not a number equals nothing, itself included.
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

// The reduced value that conversions work with: a basic type, the status, the limit, one time, flags and id.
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
