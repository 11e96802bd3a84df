// Lists and blocks whose length stands before the message's header.
//
// A message reads its counts first, then the header, then the elements:
//
//     List<TCOLUMN> columns;
//     void leading(auto&& f) { f(columns.count()); }
//     void fields(auto&& f) { CMESSAGE::fields(f); f(columns); }
//
// The count is never set by hand: what is written is the list's length. A count that was read only says how many elements are
// to come; memory grows with the elements. A negative count is an empty list, which keeps the number and writes it back.
#pragma once

#include <algorithm>
#include <concepts>
#include <cstdint>
#include <string>
#include <vector>

#include "base/checked.h"
#include "base/root_stream.h"

namespace messages {

// Adds to a container the count that stands apart from its elements.
template <class Container>
class Counted : public Container {
public:
    using Container::Container;
    using Container::operator=;
    Counted() = default;
    Counted(Container elements) : Container(std::move(elements)) {}

    // The number on the wire.
    std::int32_t wire_count() const {
        return this->empty() && announced_ < 0 ? announced_ : checked::to<std::int32_t>(this->size());
    }

    // The field that carries the number.
    struct Count {
        Counted& list;
        bool natural = false;
        void put(root_stream::ROOT_STREAM& stream) const { root_stream::put(stream, list.wire_count()); }
        void get(root_stream::ROOT_STREAM& stream) {
            list.clear();
            root_stream::get(stream, list.announced_);
            if (natural && list.announced_ < 0) throw errors::RANGE_ERROR("negative count");
        }
    };
    Count count() { return {*this}; }
    // For a list that cannot exist with a negative number: it ends the reading with a range error.
    Count natural_count() { return {*this, true}; }

    // How many elements a reader has still to expect.
    std::size_t announced() const { return static_cast<std::size_t>(std::max(announced_, 0)); }
    // For a list whose number is no plain count.
    void announce(std::int32_t number) {
        this->clear();
        announced_ = number;
    }

    friend bool operator==(const Counted& left, const Counted& right) {
        return left.wire_count() == right.wire_count() &&
               static_cast<const Container&>(left) == static_cast<const Container&>(right);
    }

private:
    std::int32_t announced_ = 0;
};

template <class T>
class List : public Counted<std::vector<T>> {
public:
    using Counted<std::vector<T>>::Counted;

    void put(root_stream::ROOT_STREAM& stream) const {
        using root_stream::put;
        for (const T& element : *this) put(stream, element);
    }
    void get(root_stream::ROOT_STREAM& stream) {
        using root_stream::get;
        this->clear();
        for (std::size_t i = 0; i < this->announced(); ++i) get(stream, this->emplace_back());
    }

    // Several lists of one count are one list of rows, written member after member: `f(rows.member(&Row::name));`. The first
    // member that is read makes the rows.
    template <class Row, class Member>
    struct Column {
        List& list;
        Member Row::*part;
        void put(root_stream::ROOT_STREAM& stream) const {
            using root_stream::put;
            for (const T& row : list) put(stream, row.*part);
        }
        void get(root_stream::ROOT_STREAM& stream) {
            using root_stream::get;
            for (std::size_t i = 0; i < list.announced(); ++i) {
                if (i == list.size()) list.emplace_back();
                get(stream, list[i].*part);
            }
        }
    };
    template <class Row, class Member>
    requires std::derived_from<T, Row> Column<Row, Member> member(Member Row::*part) { return {*this, part}; }
};

// A text or a block of bytes whose length stands before the header.
template <class Buffer>
class SizedBuffer : public Counted<Buffer> {
public:
    using Counted<Buffer>::Counted;

    void put(root_stream::ROOT_STREAM& stream) const {
        stream.Write({reinterpret_cast<const std::uint8_t*>(this->data()), this->size()});
    }
    void get(root_stream::ROOT_STREAM& stream) {
        static_cast<Buffer&>(*this) = root_stream::read_buffer<Buffer>(stream, this->announced());
    }
};
using SizedText = SizedBuffer<std::string>;
using SizedBytes = SizedBuffer<std::vector<std::uint8_t>>;

} // namespace messages
