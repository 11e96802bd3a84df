// A temporary file without a name in its directory. The operating system deletes it as soon as it is closed, even if the
// process crashes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

#include "platform/descriptor.h"
#include "platform/files/byte_file.h"

namespace platform {

// All errors are thrown as DEVICE_ERROR.
class NamelessFile {
public:
    // Creates a file that only this account may read and write. `name` gives the directory of the file and is used in error
    // messages. No other file may have this name. Fails when the process has only a few descriptors left: otherwise, clients
    // that begin many uploads could use up those that databases and logs need.
    explicit NamelessFile(std::string name);

    const std::string& name() const { return name_; }
    std::uint64_t size() const { return size_; }

    // After an error, it is unknown how many of the bytes the file contains.
    void append(std::span<const std::uint8_t> bytes);
    // Returns the number of bytes that were read. It is smaller than the buffer only if the file ends before.
    std::size_t read_at(std::uint64_t offset, std::span<std::uint8_t> bytes) const;

private:
    [[noreturn]] void fail(const char* what) const;

    std::string name_;
    Descriptor descriptor_;
    std::uint64_t size_ = 0;
};

} // namespace platform
