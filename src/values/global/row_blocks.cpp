// The format of a block. It has no padding, and everything after the time is ignored.
//
//     block   = count:i32 cell* word:u32 columns:i32 time:f64      cells row by row
//     cell    = kind:u8 valid:u8 payload
//     payload = code:u8 (BO) | integer:i32 (INT) | real:f64 (RE, TMA, TMR) | text (TXT)
//     text    = 1:i32 length:i32 byte*
#include "values/global/row_blocks.h"

#include <algorithm>
#include <cstring>

#include "base/checked.h"
#include "foundation/streams/memory_streams.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/unbounded_text.h"
#include "values/global/record.h"

namespace global::qln {

namespace {

bool is_carried(TUNIVALKIND kind) {
    using enum TUNIVALKIND;
    return kind == BO || kind == INT || kind == RE || kind == TMA || kind == TMR || kind == TXT;
}

// Throws a program error for a kind that blocks cannot contain, or a range error if the kind is outside its list and so has no
// name.
void check_kind(TUNIVALKIND kind, const char* conversion, std::size_t index) {
    if (is_carried(kind)) return;
    throw errors::PROGRAM_ERROR("Unexpected " + std::string(conversion) +
                                " gvalTyp = " + std::string(enumeration::image(kind)) + " at i=" + number::image(index));
}

std::size_t size_of(std::monostate) { return 0; }
std::size_t size_of(const std::string& text) { return 8 + text.size(); }
template <root_stream::Number T>
std::size_t size_of(T) {
    return sizeof(T);
}

// Writes into a block that already has the right size.
class BlockWriter {
public:
    explicit BlockWriter(std::vector<std::uint8_t>& block) : next_(block.data()) {}

    void put(std::monostate) {}
    void put(const std::string& text) {
        put(std::int32_t{1});
        put(static_cast<std::int32_t>(text.size()));
        next_ = std::copy(text.begin(), text.end(), next_);
    }
    template <root_stream::Number T>
    void put(T value) {
        const auto bytes = root_stream::to_bytes(value);
        next_ = std::copy(bytes.begin(), bytes.end(), next_);
    }

private:
    std::uint8_t* next_;
};

// Reads one cell of a block. A cell of a kind that blocks cannot contain is read without a payload. It is refused later, after
// the rest of the block has been checked.
TUNIVALELEM read_cell(root_stream::ROOT_STREAM& stream) {
    const auto kind = root_stream::get<TUNIVALKIND>(stream);
    ValueHeader header;
    header.status.set(TSTATUSBIT::VALID, root_stream::get<bool>(stream));
    PlainPayload payload = TUNIVALELEM(kind).payload();
    if (is_carried(kind)) {
        header.obj_value_type = Object_Value_Type_Of(kind);
        std::visit(
            [&stream]<class Part>(Part& part) {
                if constexpr (!std::is_same_v<Part, std::monostate>) get(stream, part);
            },
            payload);
    }
    return TUNIVALELEM(kind, std::move(payload), header);
}

} // namespace

CBLOB_DBVAL CBLOB_DBVAL::Set_Value(const TUNIVAL& value) {
    const bool is_record = value.kind() == TUNIVALKIND::REC;
    const RecordPayload record = is_record ? value.record() : RecordPayload();
    const std::int32_t count = is_record ? Rec_Rows(value) * record.columns : 0;
    const auto cells = record.elements.elements().first(static_cast<std::size_t>(count));

    std::size_t size = 4 + 4 + 4 + 8 + 2 * cells.size();
    for (std::size_t index = 0; index < cells.size(); ++index) {
        check_kind(cells[index].kind(), "UniVal->DbVal", index + 1);
        size += std::visit([](const auto& part) { return size_of(part); }, cells[index].payload());
    }
    checked::to<std::int32_t>(size);

    CBLOB_DBVAL blob;
    BlockWriter writer(blob.Data.emplace(size));
    writer.put(count);
    for (const TUNIVALELEM& cell : cells) {
        writer.put(cell.kind());
        writer.put(cell.status.has(TSTATUSBIT::VALID));
        std::visit([&writer](const auto& part) { writer.put(part); }, cell.payload());
    }
    writer.put(record.word);
    writer.put(record.columns);
    writer.put(is_record ? value.time : 0.0);
    return blob;
}

TUNIVAL CBLOB_DBVAL::Get_Value() const {
    stream_buf::memory::CSTREAMBUFFERMEMORY stream(bytes());
    const auto count = root_stream::get<std::int32_t>(stream);
    if (count < 0) throw errors::RANGE_ERROR("a row block with fewer than no cells");
    // Every cell has at least two bytes. This check prevents a wrong count from allocating memory for cells that the block
    // cannot contain.
    if (static_cast<std::size_t>(count) > (size() - 4) / 2) throw errors::END_ERROR("a row block ends before its cells");
    TARR cells;
    cells.Reserve(count);
    for (std::int32_t index = 0; index < count; ++index) cells.Append(read_cell(stream));
    const auto word = root_stream::get<std::uint32_t>(stream);
    const auto columns = root_stream::get<std::int32_t>(stream);
    const auto time = root_stream::get<double>(stream);

    TUNIVAL value(TUNIVALKIND::REC);
    value.record().word = word;
    if (count == 0 && columns == 0) return value;
    if (columns == 0) throw errors::RANGE_ERROR("a row block with cells, but without columns");
    Rec_Reset(value, columns);
    const auto whole_rows = static_cast<std::size_t>(count - count % columns);
    const auto own = cells.own_elements();
    for (std::size_t index = 0; index < own.size(); ++index) {
        check_kind(own[index].kind(), "DbVal->UniVal", index + 1);
        if (index >= whole_rows) throw errors::RANGE_ERROR("a row block ends inside a row");
        own[index].time = time;
    }
    value.record().elements = std::move(cells);
    return value;
}

} // namespace global::qln
