// Reads and writes files as bytes. All text files, logs and data files of the program use this class.
//
// A file is read or written from the beginning to the end, or bytes are appended to it. Each `ByteFile` has its own position.
// File names are in UTF-8 and use "\" between directories.
//
// Written bytes stay in a buffer until it has 64 KiB, or until `flush` or `close`. The bytes of one `write` are never split:
// they reach the file in one system call. Therefore, a log can open its file, write a whole line and close the file with three
// system calls. Neither another process that appends to the file nor a crash of this process can split the line.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "base/errors.h"
#include "platform/descriptor.h"

namespace platform {

// The file to be opened does not exist, or the directory of a new file does not exist.
using NAME_ERROR = errors::Named<"NAME_ERROR">;
// Any other error of the operating system while opening, reading, writing or closing.
using DEVICE_ERROR = errors::Named<"DEVICE_ERROR">;

class ByteFile {
public:
    enum class Mode : std::uint8_t {
        READ,             // an existing file
        REWRITE,          // an existing file, whose content is deleted
        CREATE,           // a new file; the content of an existing one is deleted
        APPEND,           // an existing file
        APPEND_OR_CREATE, // an existing or a new file; never deletes content, not even after an error
    };

    ByteFile() = default; // no open file
    ByteFile(std::string_view name, Mode mode);
    ByteFile(ByteFile&&) noexcept = default;
    ByteFile& operator=(ByteFile other) noexcept;
    // Closes the file and ignores errors.
    ~ByteFile();

    bool is_open() const { return static_cast<bool>(descriptor_); }

    // --- reading. `read_at` and `size` also work for files that are open for appending.

    // Returns the next unread bytes: at least `count`, unless the file ends before that. The bytes remain unread until `skip`
    // is called. The view is valid until the next call.
    std::string_view ahead(std::size_t count = 1);
    void skip(std::size_t count) { next_ += count; }

    // Returns up to `count` bytes from an offset, independently of the reading position.
    std::string read_at(std::uint64_t offset, std::size_t count) const;
    std::uint64_t size() const;

    // --- writing. After an error, the bytes in the buffer are lost, but the file can still be used.

    void write(std::string_view bytes);
    void flush();
    // Cuts the file to an earlier size. Removes everything that was appended since then, including the bytes in the buffer.
    void cut_to(std::uint64_t size);

    // Sets the position to the beginning. The content of a written file remains until it is overwritten. A file that is open
    // for appending still gets new bytes at its end.
    void rewind();

    // Closes the file, even when this throws.
    void close();

private:
    std::string name_;
    Descriptor descriptor_;
    bool writing_ = false;
    std::string buffer_;   // bytes that were read but not skipped yet, or written but not in the file yet
    std::size_t next_ = 0; // the first unread byte in the buffer

    void send(std::string_view bytes);
    [[noreturn]] void fail(const char* what) const;
};

} // namespace platform
