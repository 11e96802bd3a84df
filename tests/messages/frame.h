// Builds a frame field by field, without the field lists that the test checks.
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <string_view>

#include "messages/core/class_registry.h"
#include "tests/support/byte_stream.h"
#include "values/global/value.h"

namespace messages_test {

struct Frame : ByteStream {
    // Adds a number with the width of its type: `add(std::uint8_t{2})`.
    template <root_stream::Number T>
    Frame& add(T number) {
        root_stream::put(*this, number);
        return *this;
    }
    Frame& u8(int number) { return add(static_cast<std::uint8_t>(number)); }
    Frame& i32(std::int32_t number) { return add(number); }
    Frame& u32(std::uint32_t number) { return add(number); }
    Frame& f64(double number) { return add(number); }

    Frame& zeros(std::size_t count) {
        bytes.resize(bytes.size() + count);
        return *this;
    }
    Frame& characters(std::string_view text) {
        bytes.insert(bytes.end(), text.begin(), text.end());
        return *this;
    }
    Frame& bounded(std::size_t maximum, std::string_view text) {
        return i32(static_cast<std::int32_t>(text.size())).characters(text).zeros(maximum - text.size());
    }
    Frame& text(std::string_view text) { return i32(1).i32(static_cast<std::int32_t>(text.size())).characters(text); }

    // Adds an integer value: its kind, the rest of its header and its payload.
    Frame& value(std::int32_t number) { return u8(2).zeros(35).i32(number); }

    // Adds a message header of 27 bytes, in which only the priority is set.
    Frame& header(std::uint32_t priority = 10) { return zeros(22).u32(priority).u8(0); }
};

inline global::TUNIVAL integer(std::int32_t number) { return global::TUNIVAL(global::TUNIVALKIND::INT, number); }

// Reads a message from the frame, which must not contain anything else.
template <class T>
T read(Frame frame) {
    T message;
    messages::input(frame, message);
    EXPECT_TRUE(frame.at_end());
    return message;
}

} // namespace messages_test
