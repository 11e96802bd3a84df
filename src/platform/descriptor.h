// A descriptor of the operating system, closed with its holder.
#pragma once

#include <unistd.h>

#include <string_view>
#include <utility>

namespace platform {

class Descriptor {
public:
    Descriptor() = default; // none
    // Takes over what a system call returned; a negative number is none.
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
    int number() const { return number_; } // negative: none
    // Leaves the descriptor to the caller, who closes it.
    int release() { return std::exchange(number_, -1); }
    void close() {
        if (number_ >= 0) ::close(release());
    }

private:
    int number_ = -1;
};

// Writes all bytes, in one system call where the other side takes them so. False leaves the reason in `errno`; a part of the
// bytes may have been written.
bool write_all(int descriptor, std::string_view bytes);

} // namespace platform
