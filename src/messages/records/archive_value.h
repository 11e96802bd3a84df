// The archive value: one stored sample of an archived object.
//
// In arrays, a sample is a block of 24 bytes, as archives store it. A single sample is sent field by field.
//
//     block = value:real64 time:real64 status:bit*11 reserved:bit limit:bit*4 archive flag:bit*16 flags:word16 spare:int16
//     field = value:real64 time:real64 status:word16 limit:byte archive flag:bool*16 flags:word16 spare:int16
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "messages/core/list.h"
#include "values/global/value.h"

namespace global::archivtyp {

ENUMERATION(TARCHFLAG, std::uint8_t, START, STOP, BLOCK, UNBLOCK, DELETED, USERMODIFY, OLDVAL, PROCESMODIFY, LOADDATA,
            MONO_TIME, K, L, M, N, O, VER1)

// The contents of an answer with archive data, or the reason why it has none.
ENUMERATION(TDATASTATE, std::uint8_t, DATA, FETCHSTARTED, ARCHIVNOTRUNNIG, BACKUPINPROGRESS, FETCHFROMTREZORSTARTED,
            OBJECTISNOTINARCHIVE, DATAONREQUEST)

// A manual change of an archive.
ENUMERATION(TMANARCHOP, std::uint8_t, MANARCHCHANGE, MANARCHINSERT, MANARCHDELETE)

struct TARCHFLAGS {
    std::uint16_t word = 0;

    constexpr bool has(TARCHFLAG flag) const { return (word >> enumeration::code(flag) & 1) != 0; }
    constexpr void set(TARCHFLAG flag, bool on = true) {
        const int mask = 1 << enumeration::code(flag);
        word = static_cast<std::uint16_t>(on ? word | mask : word & ~mask);
    }

    void put(root_stream::ROOT_STREAM& stream) const;
    void get(root_stream::ROOT_STREAM& stream);
    bool operator==(const TARCHFLAGS&) const = default;
};

// Returns the flags without "MONO_TIME" and "VER1".
std::uint16_t Plain_Flags(TARCHFLAGS flags);

struct TARCHVALUE {
    double value = 0.0;
    double time = 0.0;
    TVALUESTATUS status;
    TLIMITSTATE limit = TLIMITSTATE::INLIMIT;
    TARCHFLAGS archive_flags;
    TFLAGS flags;
    std::int16_t spare = 0;

    void fields(auto&& f) { f(value, time, status, limit, archive_flags, flags, spare); }
    bool operator==(const TARCHVALUE&) const = default;
};

// Both functions transfer the blocks without their number. Reading replaces the contents of the list by as many samples as the
// list expects.
void StreamWrite(root_stream::ROOT_STREAM& stream, std::span<const TARCHVALUE> values);
void StreamRead(root_stream::ROOT_STREAM& stream, messages::List<TARCHVALUE>& values);

// Makes a list of samples a field of a message: `f(Blocks{values});`.
struct Blocks {
    messages::List<TARCHVALUE>& values;
    void put(root_stream::ROOT_STREAM& stream) const { StreamWrite(stream, values); }
    void get(root_stream::ROOT_STREAM& stream) { StreamRead(stream, values); }
};

// Returns true when the sample is valid, and no flag says that the archive was stopped or blocked or the sample deleted.
bool Is_Valid(const TARCHVALUE& archived);

// Returns one line, with the time in local time. Throws a range error for an unknown limit state.
std::string Image(const TARCHVALUE& archived);

// If the value is not valid or has no number, the sample has the value 0.0 and no status bits.
TARCHVALUE From_UniVal(const TUNIVAL& value);

// Returns the sample as a value of an object of this type, or a `NAN` value when the type has no number. If a state or a
// Boolean cannot have the number, the result has code 0 and is not `VALID`. An integer that is too large gives 0 without any
// status. An integer that is too small throws a range error.
TUNIVAL To_UniVal(const TARCHVALUE& archived, TOBJVALUETYPE type);

} // namespace global::archivtyp

namespace conversions::global::archivtyp {

// Throws a range error for a number outside 0 to 65535.
::global::archivtyp::TARCHFLAGS From_Integer(std::int32_t number);

} // namespace conversions::global::archivtyp
