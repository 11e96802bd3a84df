// A queue of bytes in large blocks of memory (frames). The bytes are written and read in place, without copying. Only one
// thread may use it at a time.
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

// A negative length is a range error. After an error, the queue is unchanged.
class TQUEUE {
public:
    TQUEUE();

    // Returns memory for `length` bytes in one piece. It is valid until the next call. If the piece is larger than a standard
    // frame, it gets a frame of its own.
    std::uint8_t* Reserve(std::int32_t length);
    // Makes the reserved bytes readable. A second call has no effect.
    void Commit();

    // Returns the unread bytes of the oldest frame that has any, or an empty span when the queue is empty. Also releases the
    // frames before that one.
    TCHUNK Readable();
    const std::uint8_t* Read_Position() { return Readable().data(); }
    // Removes bytes from the start of `Readable()`. Throws a range error when `length` is greater than that piece.
    void Advance(std::int32_t length);

private:
    struct TFRAME {
        explicit TFRAME(std::size_t size) : Size(size), data(std::make_unique_for_overwrite<std::uint8_t[]>(size)) {}
        std::size_t Size;
        std::size_t Fill = 0; // the committed bytes
        std::unique_ptr<std::uint8_t[]> data;
    };

    std::deque<TFRAME> frames_; // never empty
    std::size_t read_ = 0;      // the reading position in the first frame
    std::size_t reserved_ = 0;  // the number of reserved bytes in the last frame
};

} // namespace queue_frame4
