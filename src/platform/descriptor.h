// Owns a file descriptor and closes it in its destructor.
#pragma once

#include <unistd.h>

#include <string_view>
#include <utility>

namespace platform {

class Descriptor {
public:
    Descriptor() = default; // holds no descriptor
    // Takes ownership of the result of a system call. A negative number means that there is no descriptor.
    explicit Descriptor(int number) : number_(number) {}
    Descriptor(Descriptor&& other) noexcept : number_(other.release()) {}
    Descriptor& operator=(Descriptor&& other) noexcept {
        if (this != &other) {
            close();
            number_ = other.release();
        }
        return *this;
    }
    ~Descriptor() { close(); }

    explicit operator bool() const { return number_ >= 0; }
    int number() const { return number_; } // negative when there is no descriptor
    // Gives the descriptor to the caller, who must close it.
    int release() { return std::exchange(number_, -1); }
    void close() {
        if (number_ >= 0) ::close(release());
    }

private:
    int number_ = -1;
};

// Writes all bytes, in a single system call if the system accepts them all at once. When this fails, the result is False and
// `errno` has the reason. A part of the bytes may have been written.
bool write_all(int descriptor, std::string_view bytes);

} // namespace platform
