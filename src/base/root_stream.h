// The serialisation stream, and the byte format of numbers, arrays and records in it. All records and messages are written and
// read with `put` and `get`.
//
// A record lists its fields once, in the order in which the stream has them. Both writing and reading use this list:
//
//     struct TPOINT {
//         std::int32_t x = 0;
//         std::uint8_t colour = 0;
//         void fields(auto&& f) { f(x, colour); }
//     };
//     root_stream::put(stream, point);
//     root_stream::get(stream, point);
//
// Numbers are little-endian and have the size of their C++ type. A Boolean takes one byte. An enumeration has the size of its
// underlying type. A `std::array` is written as its elements, one after another.
//
// A `fields` function can also contain:
// - the fields of a base class: `PARENT::fields(f);`
// - fields that depend on an earlier field: an ordinary `if`. The constant `f.reading` tells whether the record is being read,
//   for a branch that must first create what it reads. While writing, `fields` must not change the record.
// - a field with a special format: an adapter, as in `f(ElevenBits{status});`. The adapter holds a reference to the field and
//   has the functions `void put(ROOT_STREAM&) const` and `void get(ROOT_STREAM&)`. A type that cannot be described by a list of
//   fields has the same two functions.
//
// For a type of another library, such as `std::string`, a unit adds overloads of `put` and `get` to this namespace.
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

    // Writes all bytes. Throws the exceptions of the concrete stream.
    virtual void Write(std::span<const std::uint8_t> bytes) = 0;

    // Reads bytes into the start of the buffer and returns their number. It may be smaller than the buffer; this is not an
    // error. If the buffer is not empty, 0 means the end of the data.
    virtual std::size_t Read(std::span<std::uint8_t> buffer) = 0;

protected:
    ROOT_STREAM() = default;
    ROOT_STREAM(const ROOT_STREAM&) = default;
    ROOT_STREAM& operator=(const ROOT_STREAM&) = default;
};

// Reads until the buffer is full. Throws END_ERROR when the data ends before that.
void read_all(ROOT_STREAM& stream, std::span<std::uint8_t> buffer);

// Returns the next `length` bytes, as a `std::string` or a vector of bytes. The buffer grows while the bytes arrive. Therefore,
// a peer that announces more bytes than it sends cannot make this process allocate much memory.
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

// The bytes of a number in the order of the stream (little-endian).
template <Number T>
std::array<std::uint8_t, sizeof(T)> to_bytes(T value) {
    auto bytes = std::bit_cast<std::array<std::uint8_t, sizeof(T)>>(value);
    if constexpr (std::endian::native == std::endian::big) std::ranges::reverse(bytes);
    return bytes;
}

template <Number T>
T from_bytes(std::array<std::uint8_t, sizeof(T)> bytes) {
    if constexpr (std::same_as<T, bool>) {
        return bytes[0] != 0; // a peer may send any byte as a Boolean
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

// `Writer` and `Reader` are the objects that are passed to `fields`.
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

    // Accepts lvalues and rvalues, because an adapter is a temporary object.
    template <class... T>
    void operator()(T&&... fields) {
        (get(stream, fields), ...);
    }
};

template <HasFields T>
void put(ROOT_STREAM& stream, const T& record) {
    // `fields` serves both directions, so it is not const. While writing, it does not change the record.
    const_cast<T&>(record).fields(Writer{stream});
}

template <HasFields T>
void get(ROOT_STREAM& stream, T& record) {
    record.fields(Reader{stream});
}

// Reads the next value of a stream and returns it.
template <class T>
T get(ROOT_STREAM& stream) {
    T value{};
    get(stream, value);
    return value;
}

} // namespace root_stream
