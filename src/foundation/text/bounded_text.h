// Bounded texts: UTF-8 of at most N bytes, held inside their record.
//
// A bounded text reads as a `std::string_view` wherever a text is read, so comparing, searching, cutting and converting are the
// operations of all texts. What is here builds or changes a value. A text that fits is taken byte for byte, without a look at
// its characters; one that does not is cut as the caller says, or refused with LENGTH_ERROR, which leaves the value as it was.
// Positions count bytes from 1.
//
// In a stream a bounded text is its length as 4 bytes and its whole block of N bytes. The bytes behind the length are zero;
// those that a peer sends there are dropped.
#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace root_stream {
class ROOT_STREAM;
}

namespace krvu::sbutf8 {

// What is dropped of a text that is too long: its start, its end, or nothing, which refuses it.
enum class Truncation : std::uint8_t { Left, Right, Error };

// The storage of a bounded text of any maximum. The operations of all `Bounded<N>` work on it and are compiled once.
struct Block {
    std::int32_t& length;
    char* data;
    std::int32_t maximum;

    void to_bounded(std::string_view text, Truncation drop);
    void set(std::string_view text, Truncation drop);
    void append(std::string_view text, Truncation drop);
    void replace_element(std::int64_t position, char byte);
    void erase(std::int64_t from, std::int64_t through);
    void get(root_stream::ROOT_STREAM& stream);

private:
    void store(std::string_view text);
    void shorten(std::int32_t new_length);
};
void put(root_stream::ROOT_STREAM& stream, std::int32_t length, std::string_view block);

template <std::int32_t N>
class Bounded {
public:
    static constexpr std::int32_t Max_Length = N;

    Bounded() = default;
    // Cuts at whole characters. Cutting decodes: INVALID_UTFENCODING for a fault that it meets, `Left` anywhere in the text.
    explicit Bounded(std::string_view text, Truncation drop = Truncation::Error) { block().to_bounded(text, drop); }
    // A literal that fits needs no rule for cutting.
    template <std::size_t Size>
    requires(Size <= N + 1) Bounded(const char (&literal)[Size]) : Bounded(std::string_view(literal)) {}

    operator std::string_view() const { return {data_, static_cast<std::size_t>(length_)}; }
    std::int32_t Length() const { return length_; }
    bool empty() const { return length_ == 0; }

    // These two cut bytes, not characters.
    void Set_Bounded_String(std::string_view text, Truncation drop) { block().set(text, drop); }
    void Append(std::string_view text, Truncation drop = Truncation::Error) { block().append(text, drop); }

    // Both texts; LENGTH_ERROR when they do not fit together. No operator, so that composing a message never ends in a bounded
    // text.
    Bounded Concat(std::string_view right) const {
        Bounded result = *this;
        result.Append(right);
        return result;
    }

    // INDEX_ERROR for a position outside the text.
    void Replace_Element(std::int64_t position, char byte) { block().replace_element(position, byte); }
    // Removes the bytes `from` to `through`, as far as the text has them. `from` may stand just behind the text.
    void Delete(std::int64_t from, std::int64_t through) { block().erase(from, through); }

    void put(root_stream::ROOT_STREAM& stream) const { sbutf8::put(stream, length_, {data_, N}); }
    // A failure leaves the value as it was; a length outside 0 to N is a range error.
    void get(root_stream::ROOT_STREAM& stream) {
        Bounded received;
        received.block().get(stream);
        *this = received;
    }

private:
    Block block() { return {length_, data_, N}; }

    std::int32_t length_ = 0;
    char data_[N]{};
};

// Byte by byte, as all texts compare.
template <std::int32_t N, std::int32_t M>
bool operator==(const Bounded<N>& left, const Bounded<M>& right) {
    return std::string_view(left) == std::string_view(right);
}
template <std::int32_t N>
bool operator==(const Bounded<N>& left, std::string_view right) {
    return std::string_view(left) == right;
}
template <std::int32_t N, std::int32_t M>
std::strong_ordering operator<=>(const Bounded<N>& left, const Bounded<M>& right) {
    return std::string_view(left) <=> std::string_view(right);
}
template <std::int32_t N>
std::strong_ordering operator<=>(const Bounded<N>& left, std::string_view right) {
    return std::string_view(left) <=> right;
}

using BOUNDED_5 = Bounded<5>;
using BOUNDED_8 = Bounded<8>;
using BOUNDED_12 = Bounded<12>;
using BOUNDED_15 = Bounded<15>;
using BOUNDED_20 = Bounded<20>;
using BOUNDED_32 = Bounded<32>;
using BOUNDED_50 = Bounded<50>;
using BOUNDED_64 = Bounded<64>;
using BOUNDED_80 = Bounded<80>;
using BOUNDED_128 = Bounded<128>;
using BOUNDED_200 = Bounded<200>;
using BOUNDED_256 = Bounded<256>;
using BOUNDED_1000 = Bounded<1000>;

} // namespace krvu::sbutf8
