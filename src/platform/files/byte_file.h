// Files as bytes: all text files, logs and data files of the program are read and written through this.
//
// A file is read or written from its beginning to its end, or appended to. Each open has a position of its own. Names are UTF-8
// in the system's form ("\" separates directories).
//
// Written bytes wait inside until 64 KiB have come together, `flush` or `close`. The bytes of one `write` are never parted:
// they reach the file in one system call. So a log opens its file, writes a whole line and closes it: three system calls, and
// neither another process that appends to the file nor a fault of this one can split the line.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "base/errors.h"
#include "platform/descriptor.h"

namespace platform {

// No file has the name that is to be opened, or the directory of a new file is missing.
using NAME_ERROR = errors::Named<"NAME_ERROR">;
// Everything else that the operating system refuses: to open, to read, to write or to close.
using DEVICE_ERROR = errors::Named<"DEVICE_ERROR">;

class ByteFile {
public:
    enum class Mode : std::uint8_t {
        READ,             // an existing file
        REWRITE,          // an existing file, which loses its content
        CREATE,           // a new file; one that exists loses its content
        APPEND,           // an existing file
        APPEND_OR_CREATE, // never empties a file, whatever goes wrong
    };

    ByteFile() = default; // no file
    ByteFile(std::string_view name, Mode mode);
    ByteFile(ByteFile&&) noexcept = default;
    ByteFile& operator=(ByteFile other) noexcept;
    // Closes the file; a failure is lost.
    ~ByteFile();

    bool is_open() const { return static_cast<bool>(descriptor_); }

    // --- reading; `read_at` and `size` also serve files that are appended to

    // The next unread bytes: at least `count`, unless the file ends before. They stay unread until they are skipped, and valid
    // until the next call.
    std::string_view ahead(std::size_t count = 1);
    void skip(std::size_t count) { next_ += count; }

    // Up to `count` bytes from an offset, whatever has been read so far.
    std::string read_at(std::uint64_t offset, std::size_t count) const;
    std::uint64_t size() const;

    // --- writing. After a failure the bytes that were still waiting are gone, and the file can be used further.

    void write(std::string_view bytes);
    void flush();
    // Takes back what was appended since the file had this size, also the bytes that still wait.
    void cut_to(std::uint64_t size);

    // Goes back to the beginning. A written file keeps its content until it is written over; appending goes on at the end.
    void rewind();

    // The file is closed also when this fails.
    void close();

private:
    std::string name_;
    Descriptor descriptor_;
    bool writing_ = false;
    std::string buffer_;   // read and not yet skipped, or written and not yet in the file
    std::size_t next_ = 0; // the first unread byte in the buffer

    void send(std::string_view bytes);
    [[noreturn]] void fail(const char* what) const;
};

} // namespace platform
