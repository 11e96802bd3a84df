// Reads and writes exact numbers of bytes, and small values, on the byte streams between processes. Values are little-endian
// and follow each other without a gap. A text is its length (U32) and then its bytes.
#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <string_view>

#include "base/checked.h"
#include "base/root_stream.h"
#include "foundation/streams/output_stream.h"
#include "streams/core/input_stream.h"

namespace t3datainputstream {

// Reads values from a stream. The destructor gives the bytes that it has fetched but not used back to the stream. Only then may
// another reader of the stream be created, or a filter be put on the stream.
class TDATAINPUTSTREAM {
public:
    explicit TDATAINPUTSTREAM(t3inputstream::CT3INPUTSTREAM& stream) : stream_(stream) {}
    ~TDATAINPUTSTREAM() { stream_.Give_Back(rest_.Data); }
    TDATAINPUTSTREAM(const TDATAINPUTSTREAM&) = delete;
    TDATAINPUTSTREAM& operator=(const TDATAINPUTSTREAM&) = delete;

    // Throws END_ERROR when the stream fails or ends before the buffer is full. `Last_Error` then returns the reason.
    void Read_Exact(std::span<std::uint8_t> buffer) {
        if (!fill(buffer)) raise_end();
    }
    // Returns a view of the next bytes: at least one, and at most `count`. The view is valid until the next read.
    std::span<const std::uint8_t> Read_View(std::size_t count);

    std::uint8_t Read_U8() { return read<std::uint8_t>(); }
    std::uint16_t Read_U16() { return read<std::uint16_t>(); }
    std::uint32_t Read_U32() { return read<std::uint32_t>(); }
    std::uint64_t Read_U64() { return read<std::uint64_t>(); }
    std::int8_t Read_I8() { return read<std::int8_t>(); }
    std::int16_t Read_I16() { return read<std::int16_t>(); }
    std::int32_t Read_I32() { return read<std::int32_t>(); }
    std::int64_t Read_I64() { return read<std::int64_t>(); }
    float Read_F32() { return read<float>(); }
    double Read_F64() { return read<double>(); }

    // Returns false when the stream fails or ends before the buffer is full. If it has ended, `Last_Error` is null.
    bool fill(std::span<std::uint8_t> buffer) {
        if (buffer.size() > rest_.Data.size()) return fill_from_stream(buffer);
        take(buffer);
        return true;
    }

    // Returns the reason why the last read has failed. The caller becomes its owner.
    std::unique_ptr<t3inputstream::CT3INPUTSTREAMEXCEPTION> Last_Error() { return std::move(rest_.Error); }

private:
    template <class T>
    T read() {
        std::array<std::uint8_t, sizeof(T)> bytes;
        Read_Exact(bytes);
        return root_stream::from_bytes<T>(bytes);
    }
    void take(std::span<std::uint8_t> buffer) {
        if (buffer.empty()) return;
        std::memcpy(buffer.data(), rest_.Data.data(), buffer.size());
        rest_.Data = rest_.Data.subspan(buffer.size());
    }
    bool next_block() {
        rest_ = stream_.Read();
        return !rest_.Data.empty();
    }
    bool fill_from_stream(std::span<std::uint8_t> buffer);
    [[noreturn]] void raise_end();

    t3inputstream::CT3INPUTSTREAM& stream_;
    t3inputstream::TDATABLOCK rest_;
};

} // namespace t3datainputstream

namespace t3dataoutputstream_le {

using t3outputstream::CT3OUTPUTSTREAM;

// Each function makes one write, and does not flush.
inline void Write_U8(CT3OUTPUTSTREAM& stream, std::uint8_t value) { stream.Write(root_stream::to_bytes(value)); }
inline void Write_U16(CT3OUTPUTSTREAM& stream, std::uint16_t value) { stream.Write(root_stream::to_bytes(value)); }
inline void Write_U32(CT3OUTPUTSTREAM& stream, std::uint32_t value) { stream.Write(root_stream::to_bytes(value)); }
inline void Write_U64(CT3OUTPUTSTREAM& stream, std::uint64_t value) { stream.Write(root_stream::to_bytes(value)); }
inline void Write_I8(CT3OUTPUTSTREAM& stream, std::int8_t value) { stream.Write(root_stream::to_bytes(value)); }
inline void Write_I16(CT3OUTPUTSTREAM& stream, std::int16_t value) { stream.Write(root_stream::to_bytes(value)); }
inline void Write_I32(CT3OUTPUTSTREAM& stream, std::int32_t value) { stream.Write(root_stream::to_bytes(value)); }
inline void Write_I64(CT3OUTPUTSTREAM& stream, std::int64_t value) { stream.Write(root_stream::to_bytes(value)); }
inline void Write_F32(CT3OUTPUTSTREAM& stream, float value) { stream.Write(root_stream::to_bytes(value)); }
inline void Write_F64(CT3OUTPUTSTREAM& stream, double value) { stream.Write(root_stream::to_bytes(value)); }

inline void Write_String(CT3OUTPUTSTREAM& stream, std::string_view text) {
    Write_U32(stream, checked::to<std::uint32_t>(text.size()));
    if (!text.empty()) stream.Write({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
}

} // namespace t3dataoutputstream_le
