// The binary format of values in all messages of the system:
//
//     value    = kind:u8 header payload            kind 0..12
//     header   = status:u16 limit:u8 alarm type:u8 object value type:u8 flags:u16 time:f64 alarm time:f64 id
//     id       = object:u32 index:i32 column:i32
//     payload  = nothing | code:u8 | integer:i32 | real:f64 | text | array | record
//     record   = array word:u32 columns:i32
//     array    = count:i32 element*                an element never contains an array
//     element  = kind:u8 header payload            any kind; `ARR` and codes above 11 have no payload
#include <algorithm>

#include "foundation/text/unbounded_text.h"
#include "values/global/value.h"

namespace global {

namespace {

using root_stream::ROOT_STREAM;

void put_part(ROOT_STREAM&, std::monostate) {}
void get_part(ROOT_STREAM&, std::monostate&) {}

void put_part(ROOT_STREAM& stream, const RecordPayload& record) {
    root_stream::put(stream, record.elements);
    root_stream::put(stream, record.word);
    root_stream::put(stream, record.columns);
}
void get_part(ROOT_STREAM& stream, RecordPayload& record) {
    root_stream::get(stream, record.elements);
    root_stream::get(stream, record.word);
    root_stream::get(stream, record.columns);
    if (record.columns < 0) throw errors::RANGE_ERROR("a record with fewer than no columns");
}

template <class T>
void put_part(ROOT_STREAM& stream, const T& part) {
    put(stream, part);
}
template <class T>
void get_part(ROOT_STREAM& stream, T& part) {
    get(stream, part);
}

template <class Value>
void put_value(ROOT_STREAM& stream, const Value& value) {
    root_stream::put(stream, value.kind());
    root_stream::put(stream, static_cast<const ValueHeader&>(value));
    std::visit([&](const auto& part) { put_part(stream, part); }, value.payload());
}

// The kind determines the type of the payload. A full value with a kind outside the list is refused before its header is read.
template <class Value>
Value get_value(ROOT_STREAM& stream) {
    const auto kind = root_stream::get<TUNIVALKIND>(stream);
    auto payload = Value(kind).payload();
    ValueHeader header;
    root_stream::get(stream, header);
    std::visit([&](auto& part) { get_part(stream, part); }, payload);
    return Value(kind, std::move(payload), header);
}

} // namespace

void TUNIVALELEM::put(ROOT_STREAM& stream) const { put_value(stream, *this); }
void TUNIVALELEM::get(ROOT_STREAM& stream) { *this = get_value<TUNIVALELEM>(stream); }

void TUNIVAL::put(ROOT_STREAM& stream) const { put_value(stream, *this); }
void TUNIVAL::get(ROOT_STREAM& stream) { *this = get_value<TUNIVAL>(stream); }

void TARR::put(ROOT_STREAM& stream) const {
    root_stream::put(stream, Length());
    for (const TUNIVALELEM& element : elements()) element.put(stream);
}

void TARR::get(ROOT_STREAM& stream) {
    const auto count = root_stream::get<std::int32_t>(stream);
    if (count < 0) throw errors::RANGE_ERROR("an array with fewer than no elements");
    // The count may be wrong. So memory for more than 1000 elements is allocated only as elements arrive.
    TARR read;
    if (count > 0) read.Reserve(std::min(count, 1'000));
    for (std::int32_t index = 1; index <= count; ++index) read.Append(get_value<TUNIVALELEM>(stream));
    *this = std::move(read);
}

} // namespace global
