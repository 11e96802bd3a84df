// The serialisation stream, and the byte forms of the basic fields of records and messages.
//
// A record names its fields once, in stream order; writing and reading both walk that one list:
//
//     struct TPOINT {
//         std::int32_t x = 0;
//         std::uint8_t colour = 0;
//         void fields(auto&& f) { f(x, colour); }
//     };
//     root_stream::put(stream, point);
//     root_stream::get(stream, point);
//
// Numbers are little-endian at their own width, a Boolean and a small enumeration take one byte, a `std::array` is its elements
// one after another.
// How a field list says more than that:
// - a parent's part: `PARENT::fields(f);` in its place;
// - a part that depends on a field before it: an ordinary branch. `f.reading` (a constant) tells the direction where the
//   branch must first make what it reads. While writing, a field list changes nothing;
// - a field with another form: a small adapter that holds a reference and has `void put(ROOT_STREAM&) const` and
//   `void get(ROOT_STREAM&)`, as in `f(ElevenBits{status});`. A type whose form is no list of fields has the same two members.
// Other units add forms for types that are not their own (`std::string`) as overloads of `put` and `get` in this namespace.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>

namespace root_stream {

// A stream of bytes into which values are written and from which they are read.
class ROOT_STREAM {
public:
    virtual ~ROOT_STREAM() = default;

    // Writes all bytes, or raises what the stream raises.
    virtual void Write(std::span<const std::uint8_t> bytes) = 0;

    // Fills the buffer from its start and returns the number of bytes. Fewer than asked for are no failure; 0 is the end of the
    // data (for a buffer that is not empty).
    virtual std::size_t Read(std::span<std::uint8_t> buffer) = 0;

protected:
    ROOT_STREAM() = default;
    ROOT_STREAM(const ROOT_STREAM&) = default;
    ROOT_STREAM& operator=(const ROOT_STREAM&) = default;
};

// Asks the stream again until the buffer is full; END_ERROR when it delivers nothing more.
void read_all(ROOT_STREAM& stream, std::span<std::uint8_t> buffer);

// The next `length` bytes, as a `std::string` or a vector of bytes. The buffer grows as bytes arrive, so a peer that announces
// more than it brings costs no memory.
template <class Buffer>
Buffer read_buffer(ROOT_STREAM& stream, std::size_t length) {
    constexpr std::size_t first_step = std::size_t{1} << 20;
    Buffer buffer;
    while (buffer.size() < length) {
        const std::size_t filled = buffer.size();
        buffer.resize(std::min(length, std::max(first_step, 2 * filled)));
        const std::span added(reinterpret_cast<std::uint8_t*>(buffer.data()) + filled, buffer.size() - filled);
        read_all(stream, added);
    }
    return buffer;
}

template <class T>
concept Number = std::integral<T> || std::floating_point<T> || std::is_enum_v<T>;

template <class T>
concept HasOwnForm = requires(const T& written, T& read, ROOT_STREAM& stream) {
    written.put(stream);
    read.get(stream);
};

struct Writer;
struct Reader;

template <class T>
concept NamesFields = requires(T& record, Writer& writer) {
    record.fields(writer);
};

template <class T>
concept HasFields = NamesFields<T> && !HasOwnForm<T>;

// The bytes of a number in stream order.
template <Number T>
std::array<std::uint8_t, sizeof(T)> to_bytes(T value) {
    auto bytes = std::bit_cast<std::array<std::uint8_t, sizeof(T)>>(value);
    if constexpr (std::endian::native == std::endian::big) std::ranges::reverse(bytes);
    return bytes;
}

template <Number T>
T from_bytes(std::array<std::uint8_t, sizeof(T)> bytes) {
    if constexpr (std::same_as<T, bool>) {
        return bytes[0] != 0; // a peer's Boolean may be any byte
    } else {
        if constexpr (std::endian::native == std::endian::big) std::ranges::reverse(bytes);
        return std::bit_cast<T>(bytes);
    }
}

template <Number T>
void put(ROOT_STREAM& stream, T value) {
    stream.Write(to_bytes(value));
}

template <Number T>
void get(ROOT_STREAM& stream, T& value) {
    std::array<std::uint8_t, sizeof(T)> bytes;
    read_all(stream, bytes);
    value = from_bytes<T>(bytes);
}

template <std::size_t N>
void put(ROOT_STREAM& stream, const std::array<std::uint8_t, N>& bytes) {
    stream.Write(bytes);
}

template <std::size_t N>
void get(ROOT_STREAM& stream, std::array<std::uint8_t, N>& bytes) {
    read_all(stream, bytes);
}

template <HasOwnForm T>
void put(ROOT_STREAM& stream, const T& value) {
    value.put(stream);
}

template <HasOwnForm T>
void get(ROOT_STREAM& stream, T& value) {
    value.get(stream);
}

template <HasFields T>
void put(ROOT_STREAM& stream, const T& record);

template <HasFields T>
void get(ROOT_STREAM& stream, T& record);

template <class T, std::size_t N>
void put(ROOT_STREAM& stream, const std::array<T, N>& elements) {
    for (const T& element : elements) put(stream, element);
}

template <class T, std::size_t N>
void get(ROOT_STREAM& stream, std::array<T, N>& elements) {
    for (T& element : elements) get(stream, element);
}

// What a field list is called with.
struct Writer {
    static constexpr bool reading = false;
    ROOT_STREAM& stream;

    template <class... T>
    void operator()(const T&... fields) {
        (put(stream, fields), ...);
    }
};

struct Reader {
    static constexpr bool reading = true;
    ROOT_STREAM& stream;

    // An adapter is a temporary, so both kinds of reference are taken.
    template <class... T>
    void operator()(T&&... fields) {
        (get(stream, fields), ...);
    }
};

template <HasFields T>
void put(ROOT_STREAM& stream, const T& record) {
    // One list serves both directions, so it is not const; while writing it changes nothing.
    const_cast<T&>(record).fields(Writer{stream});
}

template <HasFields T>
void get(ROOT_STREAM& stream, T& record) {
    record.fields(Reader{stream});
}

// The next field of a stream as a value.
template <class T>
T get(ROOT_STREAM& stream) {
    T value{};
    get(stream, value);
    return value;
}

} // namespace root_stream
