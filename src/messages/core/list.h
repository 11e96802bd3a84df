// Lists and blocks whose length comes before the message's header.
//
// A message reads its counts first, then the header, then the elements:
//
//     List<TCOLUMN> columns;
//     void leading(auto&& f) { f(columns.count()); }
//     void fields(auto&& f) { CMESSAGE::fields(f); f(columns); }
//
// The count is never set by hand: the length of the list is written. A count that was read only announces the elements; memory
// is allocated as they arrive. A negative count gives an empty list, which keeps the number and writes it back.
#pragma once

#include <algorithm>
#include <concepts>
#include <cstdint>
#include <string>
#include <vector>

#include "base/checked.h"
#include "base/root_stream.h"

namespace messages {

// Adds a count to a container. In the stream, the count is separate from the elements.
template <class Container>
class Counted : public Container {
public:
    using Container::Container;
    using Container::operator=;
    Counted() = default;
    Counted(Container elements) : Container(std::move(elements)) {}

    // Returns the number that is written to the stream.
    std::int32_t wire_count() const {
        return this->empty() && announced_ < 0 ? announced_ : checked::to<std::int32_t>(this->size());
    }

    // The field that contains the number.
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
    // For a list that must not have a negative number: reading one throws a range error.
    Count natural_count() { return {*this, true}; }

    // Returns how many elements a reader must expect.
    std::size_t announced() const { return static_cast<std::size_t>(std::max(announced_, 0)); }
    // For a list whose number in the stream is not simply its count.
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

    // If several lists have one common count, they are kept as one list of rows, and are written one member after the other:
    // `f(rows.member(&Row::name));`. Reading the first member creates the rows.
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

// A text or a block of bytes whose length comes before the header.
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
