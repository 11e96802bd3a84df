#include "messages/records/archive_value.h"

#include "base/checked.h"
#include "foundation/text/numbers/image.h"
#include "values/global/conversions.h"
#include "values/nrcalendar/calendar.h"
#include "values/nrcalendar/pictures.h"

namespace global::archivtyp {

namespace {

constexpr int limit_shift = 12;
constexpr int status_mask = 0x0FFF; // includes the reserved bit, which is only passed on

struct Block {
    double value = 0.0;
    double time = 0.0;
    std::uint16_t status_and_limit = 0;
    std::uint16_t archive_flags = 0;
    std::uint16_t flags = 0;
    std::int16_t spare = 0;

    void fields(auto&& f) { f(value, time, status_and_limit, archive_flags, flags, spare); }
};

Block to_block(const TARCHVALUE& archived) {
    const int limit = enumeration::code(archived.limit);
    if (limit > 0xF) throw errors::RANGE_ERROR("limit state of an archive value");
    const int status = archived.status.word & status_mask;
    return {archived.value,
            archived.time,
            static_cast<std::uint16_t>(status | limit << limit_shift),
            archived.archive_flags.word,
            archived.flags.word,
            archived.spare};
}

TARCHVALUE from_block(const Block& block) {
    TARCHVALUE archived;
    archived.value = block.value;
    archived.time = block.time;
    archived.status.word = block.status_and_limit & status_mask;
    archived.limit = static_cast<TLIMITSTATE>(block.status_and_limit >> limit_shift);
    archived.archive_flags.word = block.archive_flags;
    archived.flags.word = block.flags;
    archived.spare = block.spare;
    return archived;
}

// "TFFF...", the lowest bit first.
std::string letters(std::uint16_t word, int count) {
    std::string text;
    for (int bit = 0; bit < count; ++bit) text += (word >> bit & 1) != 0 ? 'T' : 'F';
    return text;
}

} // namespace

void TARCHFLAGS::put(root_stream::ROOT_STREAM& stream) const {
    std::array<std::uint8_t, 16> bytes{};
    for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = word >> i & 1;
    root_stream::put(stream, bytes);
}

void TARCHFLAGS::get(root_stream::ROOT_STREAM& stream) {
    const auto bytes = root_stream::get<std::array<std::uint8_t, 16>>(stream);
    word = 0;
    for (std::size_t i = 0; i < bytes.size(); ++i) set(static_cast<TARCHFLAG>(i), bytes[i] != 0);
}

std::uint16_t Plain_Flags(TARCHFLAGS flags) {
    flags.set(TARCHFLAG::MONO_TIME, false);
    flags.set(TARCHFLAG::VER1, false);
    return flags.word;
}

void StreamWrite(root_stream::ROOT_STREAM& stream, std::span<const TARCHVALUE> values) {
    for (const TARCHVALUE& archived : values) put(stream, to_block(archived));
}

void StreamRead(root_stream::ROOT_STREAM& stream, messages::List<TARCHVALUE>& values) {
    values.clear();
    for (std::size_t i = 0; i < values.announced(); ++i) values.push_back(from_block(root_stream::get<Block>(stream)));
}

bool Is_Valid(const TARCHVALUE& archived) {
    const TARCHFLAGS flags = archived.archive_flags;
    return archived.status.has(TSTATUSBIT::VALID) && !flags.has(TARCHFLAG::STOP) && !flags.has(TARCHFLAG::BLOCK) &&
           !flags.has(TARCHFLAG::DELETED);
}

std::string Image(const TARCHVALUE& archived) {
    std::string text = "Time:" + nrcalendar::Image(archived.time, nrcalendar::Mask_Ms, nrcalendar::Local_Offset());
    text += ",Value:" + number::image(archived.value);
    text += ",Status:" + letters(archived.status.word, 11);
    text += ",Limits:";
    text += enumeration::image(archived.limit);
    text += ",Flags=" + letters(archived.flags.word, 16);
    text += ",ArchFlags=" + letters(archived.archive_flags.word, 16);
    return text;
}

TARCHVALUE From_UniVal(const TUNIVAL& value) {
    TARCHVALUE archived;
    if (const auto number = To_Archive_Number(value)) {
        archived.value = *number;
        archived.status.word = value.status.word & TVALUESTATUS::flags_mask;
    }
    archived.limit = value.limit;
    archived.time = value.time;
    archived.flags = value.flags;
    return archived;
}

TUNIVAL To_UniVal(const TARCHVALUE& archived, TOBJVALUETYPE type) {
    const TUNIVALKIND kind = Kind_Of(type);
    if (kind == TUNIVALKIND::NAN_ || kind == TUNIVALKIND::TXT || kind == TUNIVALKIND::ARR || kind == TUNIVALKIND::REC)
        return {};

    ValueHeader header;
    header.status = archived.status;
    header.limit = archived.limit;
    header.obj_value_type = type;
    header.flags = archived.flags;
    header.time = archived.time;
    if (kind == TUNIVALKIND::INT) {
        // The results at both bounds must stay as they are, because peers know them.
        if (archived.value < 2147483647.0) return TUNIVAL(kind, checked::rounded<std::int32_t>(archived.value), header);
        header.status = {};
        return TUNIVAL(kind, 0, header);
    }
    ValueHeader real_header;
    real_header.status = TSTATUSBIT::VALID; // otherwise, the number would be ignored
    TUNIVAL value(TUNIVALKIND::RE, archived.value, real_header);
    if (Convert(value, type)) {
        header.status.set(TSTATUSBIT::VALID, false);
        return TUNIVAL(kind, std::uint8_t{0}, header);
    }
    static_cast<ValueHeader&>(value) = header;
    return value;
}

} // namespace global::archivtyp

namespace conversions::global::archivtyp {

::global::archivtyp::TARCHFLAGS From_Integer(std::int32_t number) { return {checked::to<std::uint16_t>(number)}; }

} // namespace conversions::global::archivtyp
