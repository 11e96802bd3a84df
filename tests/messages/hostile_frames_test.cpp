// Reads frames of every message class that are cut short or damaged at each byte. The result must always be a message or an
// error, and the reader must not allocate much more memory than the received bytes need.
#include <gtest/gtest.h>

#include <cstdlib>
#include <map>
#include <new>
#include <set>

#include "messages/core/class_registry.h"
#include "messages/m-info/info.h"
#include "messages/packages.h"
#include "tests/support/byte_stream.h"

namespace {
std::size_t allocated = 0;
}

// Not inlined, because the compiler would then warn about memory from `new` that is released with `free`.
[[gnu::noinline]] void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    allocated += size;
    return std::malloc(size);
}
[[gnu::noinline]] void* operator new(std::size_t size) {
    if (void* const memory = operator new(size, std::nothrow)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

// Exceptions fill the memory in which the address sanitizer keeps the variables of functions that have returned. With g++ 14,
// the sanitizer does this by default, and these tests would take many minutes.
extern "C" const char* __asan_default_options() { return "detect_stack_use_after_return=0"; }

namespace {

using messages::ClassEntry;
using Bytes = std::vector<std::uint8_t>;

// A stream that delivers any number of bytes that a reader asks for. Fields of several bytes begin with a 2, so every list gets
// two or three elements and no text is empty. Single bytes are kinds, codes and flags; those at the start, before the header,
// select the fields of a message.
struct Source : root_stream::ROOT_STREAM {
    Bytes bytes;
    std::uint8_t first, others;
    bool started = false;

    Source(std::uint8_t first_bytes, std::uint8_t other_bytes) : first(first_bytes), others(other_bytes) {}
    void Write(std::span<const std::uint8_t>) override {}
    std::size_t Read(std::span<std::uint8_t> buffer) override {
        std::ranges::fill(buffer, std::uint8_t{0});
        if (buffer.size() > 1) started = true;
        buffer[0] = buffer.size() > 1 ? std::uint8_t{2} : started ? others : first;
        bytes.insert(bytes.end(), buffer.begin(), buffer.end());
        return buffer.size();
    }
};

// The frames of a class, one for each set of fields that it can have. No field is empty.
std::vector<Bytes> frames_of(const ClassEntry& entry) {
    std::map<std::size_t, Bytes> shapes;
    for (std::uint8_t first = 0; first < 8; ++first) {
        Bytes largest;
        for (std::uint8_t others = 0; others < 13; ++others) {
            Source source(first, others);
            try {
                entry.read(source, *entry.create());
            } catch (const errors::RANGE_ERROR&) {
                continue;
            }
            if (source.bytes.size() > largest.size()) largest = source.bytes;
        }
        if (!largest.empty()) shapes[largest.size()] = largest;
    }
    std::vector<Bytes> frames;
    for (auto& [size, frame] : shapes) frames.push_back(std::move(frame));
    return frames;
}

// How much memory a reader may allocate before it has read the bytes: an array for a large record, or 1 MiB for a text.
constexpr std::size_t first_room = 4 << 20;

// A message object that is used for all frames of a class, because creating a new one for each frame would take most of the
// time.
struct Target {
    const ClassEntry& entry;
    std::unique_ptr<m::CMESSAGE> message = entry.create();

    // Whether the bytes are a valid message. If they are, also checks that the message can be traced.
    bool read(std::span<const std::uint8_t> frame) {
        struct Stream : root_stream::ROOT_STREAM {
            std::span<const std::uint8_t> rest;
            void Write(std::span<const std::uint8_t>) override {}
            std::size_t Read(std::span<std::uint8_t> buffer) override {
                const std::size_t count = std::min(buffer.size(), rest.size());
                std::memcpy(buffer.data(), rest.data(), count);
                rest = rest.subspan(count);
                return count;
            }
        } stream;
        stream.rest = frame;
        allocated = 0;
        bool complete = true;
        try {
            entry.read(stream, *message);
        } catch (const errors::Failure&) {
            complete = false;
        }
        EXPECT_LT(allocated, first_room + 64 * frame.size());
        if (complete) m::info::Trace_Line(*message, m::info::TMSGDIRECTION::INMESSKNL, message->Image());
        return complete;
    }
};

// Reads the frame once for each offset, with these four bytes written at that offset.
void read_damaged(Target& target, Bytes frame, std::uint32_t number) {
    const auto bytes = root_stream::to_bytes(number);
    for (std::size_t offset = 0; offset + bytes.size() <= frame.size(); ++offset) {
        std::array<std::uint8_t, 4> before;
        std::copy_n(&frame[offset], before.size(), before.begin());
        std::ranges::copy(bytes, &frame[offset]);
        target.read(frame);
        std::ranges::copy(before, &frame[offset]);
    }
}

std::string package_of(const ClassEntry& entry) { return std::string(entry.name.substr(0, entry.name.rfind('.'))); }

std::set<std::string> packages() {
    if (!messages::find_class("M.CMESSAGE")) messages::register_packages();
    std::set<std::string> names;
    for (const ClassEntry* entry : messages::all_classes())
        if (entry->create) names.insert(package_of(*entry));
    return names;
}

class HostileFrames : public testing::TestWithParam<std::string> {};

} // namespace

TEST_P(HostileFrames, EndInAMessageOrAFailure) {
    m::info::Names_Only = m::info::Compact_Values = m::info::Compact_Watchdogs = false;
    for (const ClassEntry* entry : messages::all_classes()) {
        if (!entry->create || package_of(*entry) != GetParam()) continue;
        SCOPED_TRACE(entry->name);
        const std::vector<Bytes> frames = frames_of(*entry);
        ASSERT_FALSE(frames.empty());
        Target target{*entry};
        for (const Bytes& frame : frames) {
            ASSERT_TRUE(target.read(frame));
            for (std::size_t length = 0; length < frame.size(); ++length)
                ASSERT_FALSE(target.read(std::span(frame).first(length))) << length;
            for (const std::uint32_t number : {0x7FFFFFFFu, 0xFFFFFFFFu, 0x80000000u}) read_damaged(target, frame, number);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Package, HostileFrames, testing::ValuesIn(packages()), [](const auto& package) {
    std::string name = package.param;
    std::ranges::replace(name, '.', '_');
    return name;
});
