// Bounded texts: UTF-8 texts of at most N bytes that are stored inside their record, without memory on the heap.
//
// A bounded text converts to `std::string_view`, so all functions that read texts accept it. This unit has only the operations
// that create or change a bounded text. A text that fits is copied without checking its characters. A text that is too long is
// either cut or refused with a LENGTH_ERROR, as the caller chooses. After an error, the value is unchanged. Positions count
// bytes from 1.
//
// In a stream, a bounded text is its length (4 bytes) and then always N bytes. The bytes after the text are zero. If a peer
// sends other bytes there, they are ignored.
#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace root_stream {
class ROOT_STREAM;
}

namespace krvu::sbutf8 {

// What happens to a text that is too long: `Left` removes its start, `Right` removes its end, `Error` throws a LENGTH_ERROR.
enum class Truncation : std::uint8_t { Left, Right, Error };

// Refers to the memory of a bounded text with any maximum length. All `Bounded<N>` use these operations, so they are compiled
// only once.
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
    // Cuts only between characters. Therefore, the text must be decoded, which throws INVALID_UTFENCODING for invalid UTF-8.
    // `Left` decodes the whole text, `Right` only the part that is kept.
    explicit Bounded(std::string_view text, Truncation drop = Truncation::Error) { block().to_bounded(text, drop); }
    // For a literal that fits, so nothing needs to be cut.
    template <std::size_t Size>
    requires(Size <= N + 1) Bounded(const char (&literal)[Size]) : Bounded(std::string_view(literal)) {}

    operator std::string_view() const { return {data_, static_cast<std::size_t>(length_)}; }
    std::int32_t Length() const { return length_; }
    bool empty() const { return length_ == 0; }

    // `Set_Bounded_String` and `Append` cut between bytes, not between characters.
    void Set_Bounded_String(std::string_view text, Truncation drop) { block().set(text, drop); }
    void Append(std::string_view text, Truncation drop = Truncation::Error) { block().append(text, drop); }

    // Returns both texts together. Throws a LENGTH_ERROR when they do not fit. This is not an operator, so that an expression
    // that composes a message cannot become a bounded text by accident.
    Bounded Concat(std::string_view right) const {
        Bounded result = *this;
        result.Append(right);
        return result;
    }

    // Throws an INDEX_ERROR for a position outside the text.
    void Replace_Element(std::int64_t position, char byte) { block().replace_element(position, byte); }
    // Removes the bytes from `from` to `through`, or to the end of the text if that comes first. `from` may be the position
    // directly after the text.
    void Delete(std::int64_t from, std::int64_t through) { block().erase(from, through); }

    void put(root_stream::ROOT_STREAM& stream) const { sbutf8::put(stream, length_, {data_, N}); }
    // After an error, the value is unchanged. Throws a range error for a length outside 0 to N.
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

// Texts are compared byte by byte.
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
