// Output for code that may not allocate: the heaps, and whatever else runs below `operator new`.
#pragma once

#include <array>
#include <cstddef>
#include <string_view>

namespace platform {

// To the standard error output, at once. What cannot be written is lost.
void write_error(std::string_view text) noexcept;

// A file that is written from its beginning. It needs no constructor to have run, and is closed only by `close`.
class PlainFile {
public:
    // Replaces a file of this name, which has the operating system's form. 0, or the system's error code.
    int create(const char* path) noexcept;
    bool is_open() const noexcept { return open_; }

    // Bytes wait inside until the room is full. Those of one call are never parted, so the file of a process that is killed
    // ends behind such a piece. What cannot be written is lost.
    void write(std::string_view bytes) noexcept;
    void close() noexcept;

private:
    void flush() noexcept;

    bool open_ = false;
    int descriptor_ = 0;
    std::size_t waiting_ = 0;
    std::array<char, 16 * 1024> buffer_{};
};

} // namespace platform
