// Records that the system declares but no message contains. Quillon never reads them: only their layout matters. Therefore,
// each record is named after its fields: an id is a U32, a word any 32 bits, a name a text of 64 bytes, a label a text of 32
// bytes, and a line a text of 80 bytes.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "foundation/text/bounded_text.h"
#include "foundation/text/unbounded_text.h"
#include "messages/core/list.h"

namespace mess32 {

using namespace krvu::sbutf8;

struct NameList {
    messages::List<BOUNDED_64> names;

    void fields(auto&& f) { f(names.count(), names); }
    bool operator==(const NameList&) const = default;
};

struct IdNameId {
    std::uint32_t id = 0;
    BOUNDED_64 name;
    std::uint32_t second_id = 0;

    void fields(auto&& f) { f(id, name, second_id); }
    bool operator==(const IdNameId&) const = default;
};

struct IdNameNumber {
    std::uint32_t id = 0;
    BOUNDED_64 name;
    std::uint32_t number = 0;

    void fields(auto&& f) { f(id, name, number); }
    bool operator==(const IdNameNumber&) const = default;
};

struct IdNameWord {
    std::uint32_t id = 0;
    BOUNDED_64 name;
    std::uint32_t word = 0;

    void fields(auto&& f) { f(id, name, word); }
    bool operator==(const IdNameWord&) const = default;
};

struct IdName {
    std::uint32_t id = 0;
    BOUNDED_64 name;

    void fields(auto&& f) { f(id, name); }
    bool operator==(const IdName&) const = default;
};

// The count is given when the record is created. No size depends on it.
struct CountName {
    std::int32_t count = 0;
    BOUNDED_64 name;

    void fields(auto&& f) { f(count, name); }
    bool operator==(const CountName&) const = default;
};

struct IdLine {
    std::uint32_t id = 0;
    BOUNDED_80 line;

    void fields(auto&& f) { f(id, line); }
    bool operator==(const IdLine&) const = default;
};

struct FiveWordsLine {
    std::array<std::uint32_t, 5> words{};
    BOUNDED_80 line;

    void fields(auto&& f) { f(words, line); }
    bool operator==(const FiveWordsLine&) const = default;
};

struct TwoLinesWord {
    BOUNDED_80 first_line;
    BOUNDED_80 second_line;
    std::uint32_t word = 0;

    void fields(auto&& f) { f(first_line, second_line, word); }
    bool operator==(const TwoLinesWord&) const = default;
};

struct LineLabelFourWords {
    BOUNDED_80 line;
    BOUNDED_32 label;
    std::array<std::uint32_t, 4> words{};

    void fields(auto&& f) { f(line, label, words); }
    bool operator==(const LineLabelFourWords&) const = default;
};

struct WordsAroundLongText {
    std::array<std::uint32_t, 2> words_before{};
    BOUNDED_200 text;
    std::array<std::uint32_t, 3> words_behind{};

    void fields(auto&& f) { f(words_before, text, words_behind); }
    bool operator==(const WordsAroundLongText&) const = default;
};

struct TwoIdsNameText {
    std::uint32_t id = 0;
    std::uint32_t second_id = 0;
    BOUNDED_64 name;
    BOUNDED_128 text;

    void fields(auto&& f) { f(id, second_id, name, text); }
    bool operator==(const TwoIdsNameText&) const = default;
};

struct WordsAroundName {
    std::array<std::uint32_t, 2> words_before{};
    BOUNDED_64 name;
    std::array<std::uint32_t, 4> words_behind{};
    std::array<std::uint32_t, 3> last_words{0, 0, 1};

    void fields(auto&& f) { f(words_before, name, words_behind, last_words); }
    bool operator==(const WordsAroundName&) const = default;
};

struct LabelId {
    BOUNDED_32 label;
    std::uint32_t id = 0;

    void fields(auto&& f) { f(label, id); }
    bool operator==(const LabelId&) const = default;
};

struct ThreeTextsWord {
    std::string first_text;
    std::string second_text;
    std::uint32_t word = 0;
    std::string third_text;

    void fields(auto&& f) { f(first_text, second_text, word, third_text); }
    bool operator==(const ThreeTextsWord&) const = default;
};

struct FourIds {
    std::array<std::uint32_t, 4> ids{};

    void fields(auto&& f) { f(ids); }
    bool operator==(const FourIds&) const = default;
};

struct ThreeWords {
    std::array<std::uint32_t, 3> words{};

    void fields(auto&& f) { f(words); }
    bool operator==(const ThreeWords&) const = default;
};

struct ThreeWordsIntegerFlag {
    std::array<std::uint32_t, 3> words{};
    std::int32_t integer = 0;
    bool flag = true;

    void fields(auto&& f) { f(words, integer, flag); }
    bool operator==(const ThreeWordsIntegerFlag&) const = default;
};

struct OneByte {
    std::uint8_t byte = 0;

    void fields(auto&& f) { f(byte); }
    bool operator==(const OneByte&) const = default;
};

// The records of the operator clients cannot be written to a stream.
namespace opi {

struct IntegerName {
    std::int32_t integer = 0;
    BOUNDED_64 name;

    bool operator==(const IntegerName&) const = default;
};

struct TenIntegersByte {
    std::array<std::int32_t, 7> integers{};
    std::array<std::int32_t, 2> pair{-1, -1};
    std::int32_t last_integer = 0;
    std::uint8_t byte = 0;

    bool operator==(const TenIntegersByte&) const = default;
};

struct IntegersAndRows {
    std::int32_t integer = 127;
    std::uint8_t byte = 0;
    std::array<std::int32_t, 10> integers{};
    messages::List<TenIntegersByte> rows;

    bool operator==(const IntegersAndRows&) const = default;
};

// The shape is given when the record is created.
struct ShapeWordName {
    std::int32_t shape = 0;
    std::uint32_t word = 0;
    BOUNDED_64 name;

    bool operator==(const ShapeWordName&) const = default;
};

namespace pict {

struct TwoIntegersBlock {
    std::array<std::int32_t, 2> integers{};
    std::array<std::uint8_t, 40> block{};

    bool operator==(const TwoIntegersBlock&) const = default;
};

} // namespace pict

} // namespace opi

} // namespace mess32
