// A file that holds bytes for a while. It has no name in its directory, so it is gone with its holder, however the process
// ends.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

#include "platform/descriptor.h"
#include "platform/files/byte_file.h"

namespace platform {

// Every failure is a DEVICE_ERROR.
class NamelessFile {
public:
    // For the owner alone. The name says in which directory it is, and stands in messages. Nothing may have it yet.
    explicit NamelessFile(std::string name);

    const std::string& name() const { return name_; }
    std::uint64_t size() const { return size_; }

    // After a failure the file holds an unknown part of the bytes.
    void append(std::span<const std::uint8_t> bytes);
    // Gives the number of bytes that were read: all that were asked for, unless the file ends before.
    std::size_t read_at(std::uint64_t offset, std::span<std::uint8_t> bytes) const;

private:
    [[noreturn]] void fail(const char* what) const;

    std::string name_;
    Descriptor descriptor_;
    std::uint64_t size_ = 0;
};

} // namespace platform
