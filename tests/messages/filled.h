// Checks how message classes are written and read: with content in every field, and in their default form, which is compared
// with a table.
//
//     TEST(MDb, Forms) {
//         messages_test::expect_travels<m::db::CDB_READMSG>();
//         m::CDISCONNECT refused;          // for each variant, the test sets the value before the header
//         refused.kind = 3;
//         messages_test::expect_travels(refused);
//     }
//
// The filler gives each number, text and value a different content, and each list two elements. It does not change the values
// before the header, except for counts. An adapter with a form of its own needs an overload of `fill` in the same namespace in
// the test.
#pragma once

#include <gtest/gtest.h>

#include <array>
#include <set>
#include <source_location>
#include <string>
#include <type_traits>
#include <typeindex>

#include "foundation/containers/blob.h"
#include "messages/core/class_registry.h"
#include "messages/core/id_text.h"
#include "messages/core/list.h"
#include "tests/support/byte_stream.h"
#include "values/global/value.h"

namespace messages_test {

struct Filler {
    // Field lists treat the filler as a reader, so they also create the objects that they create when reading.
    static constexpr bool reading = true;
    int& next;

    template <class... T>
    void operator()(T&&... fields) {
        (fill(*this, fields), ...);
    }
};

template <root_stream::Number T>
void fill(Filler& filler, T& field) {
    if constexpr (std::is_same_v<T, bool>)
        field = true;
    else
        field = static_cast<T>(++filler.next);
}
inline void fill(Filler& filler, std::string& field) { field = "text " + std::to_string(++filler.next); }
template <std::int32_t N>
void fill(Filler& filler, krvu::sbutf8::Bounded<N>& field) {
    field = krvu::sbutf8::Bounded<N>(std::to_string(++filler.next));
}
inline void fill(Filler& filler, messages::IdText& field) { field = messages::IdText(std::to_string(++filler.next)); }
inline void fill(Filler& filler, controlledblob::CBLOB& field) {
    field.Data = {1, 2, static_cast<std::uint8_t>(++filler.next)};
}
inline void fill(Filler& filler, global::TVALUESTATUS& field) {
    field.word = static_cast<std::uint16_t>(++filler.next & 0x7FF);
}
inline void fill(Filler& filler, global::TUNIVAL& field) {
    field = global::TUNIVAL(global::TUNIVALKIND::INT, ++filler.next);
    field.time = ++filler.next;
}
template <class T, std::size_t N>
void fill(Filler& filler, std::array<T, N>& field) {
    for (T& element : field) filler(element);
}
template <class T>
void fill(Filler& filler, messages::List<T>& field) {
    field.resize(2);
    for (T& element : field) filler(element);
}
// A count inside a record needs no content, because it is taken from its list.
template <class Count>
requires requires(Count& count) { count.natural; }
void fill(Filler&, Count&) {}
template <class T, class Row, class Member>
void fill_column(Filler& filler, messages::List<T>& list, Member Row::*part) {
    list.resize(2);
    for (T& row : list) filler(row.*part);
}
template <class Column>
requires requires(Column& column) { column.list[0].*column.part; }
void fill(Filler& filler, Column& column) { fill_column(filler, column.list, column.part); }
inline void fill(Filler& filler, messages::SizedText& field) {
    static_cast<std::string&>(field) = "sized " + std::to_string(++filler.next);
}
inline void fill(Filler& filler, messages::SizedBytes& field) { field.assign(5, static_cast<std::uint8_t>(++filler.next)); }
template <class T>
requires(root_stream::HasFields<T> && !root_stream::HasOwnForm<T>) void fill(Filler& filler, T& record) {
    record.fields(filler);
}

// The classes that the test program passes to `expect_travels`, whichever of its tests run.
inline std::set<std::type_index>& travelling_classes() {
    static std::set<std::type_index> classes;
    return classes;
}
template <class T>
inline const bool travels = travelling_classes().insert(typeid(T)).second;

// Fills the message, writes it with its class name and reads it back. Then compares the two messages, a copy, and the bytes of
// a second write. The class must be registered.
template <class T>
void expect_travels(T message = {}) {
    EXPECT_TRUE(travels<T>);
    int next = 0;
    Filler filler{next};
    message.fields(filler);
    ByteStream first, second;
    messages::write_with_class(first, message);
    SCOPED_TRACE(messages::External_Name(message));
    const auto read = messages::read_with_class<m::CMESSAGE>(first);
    EXPECT_TRUE(first.at_end());
    EXPECT_TRUE(messages::equal(*read, message));
    EXPECT_FALSE(messages::equal(*read, T()));
    messages::write_with_class(second, *messages::copy(*read));
    EXPECT_EQ(second.bytes, first.bytes);
}

template <class First, class Second, class... More>
void expect_travels() {
    expect_travels<First>();
    expect_travels<Second, More...>();
}

// Compares the default forms of message classes with a table: all classes whose name is `prefix`, a "." and a name without
// another ".". The table is the file default_forms.txt in the directory of the test. It was made from the descriptions of the
// formats, not from the code. Its lines:
//
//     M.D.CDB_TABLEMSG 3275 22=0a 419*64=30      name, size, and the bytes that are not zero: offset, count, value
//
// Blank lines and lines that begin with "#" are ignored. Each class must also be passed to `expect_travels`, in any test of the
// same program. Also compares the totals: the number of classes, their size in bytes,
// and the sum of the values of all bytes.
struct Totals {
    std::size_t classes, bytes, sum;
    bool operator==(const Totals&) const = default;
};
void expect_default_forms(const std::string& prefix, Totals totals,
                          std::source_location test = std::source_location::current());

} // namespace messages_test
