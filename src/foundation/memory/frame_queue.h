// A queue of bytes in a chain of large frames, written and read in place. For one thread at a time.
//
//     std::ranges::copy(bytes, queue.Reserve(length));
//     queue.Commit();
//     ...
//     use(queue.Readable());
//     queue.Advance(used);
#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <memory>
#include <span>

namespace queue_frame4 {

inline constexpr std::size_t STANDARD_FRAME_SIZE = 1'048'576;

using TCHUNK = std::span<const std::uint8_t>;

// A negative length is a range error. A failure changes nothing.
class TQUEUE {
public:
    TQUEUE();

    // Room for so many bytes in one piece, until the next call. A larger piece than a standard frame gets a frame of its own.
    std::uint8_t* Reserve(std::int32_t length);
    // The reserved bytes become readable, once.
    void Commit();

    // The unread bytes of the oldest frame that has any; none when the queue is empty. Frames before it are released.
    TCHUNK Readable();
    const std::uint8_t* Read_Position() { return Readable().data(); }
    // A range error beyond the readable piece.
    void Advance(std::int32_t length);

private:
    struct TFRAME {
        explicit TFRAME(std::size_t size) : Size(size), data(std::make_unique_for_overwrite<std::uint8_t[]>(size)) {}
        std::size_t Size;
        std::size_t Fill = 0; // the committed bytes
        std::unique_ptr<std::uint8_t[]> data;
    };

    std::deque<TFRAME> frames_; // never empty
    std::size_t read_ = 0;      // in the first frame
    std::size_t reserved_ = 0;  // in the last
};

} // namespace queue_frame4
