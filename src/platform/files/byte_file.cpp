#include "platform/files/byte_file.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>
#include <system_error>

#include "platform/files/path.h"

namespace platform {

namespace {

constexpr std::size_t buffer_size = 64 * 1024;

int flags_of(ByteFile::Mode mode) {
    switch (mode) {
    case ByteFile::Mode::READ: return O_RDONLY;
    case ByteFile::Mode::REWRITE: return O_WRONLY | O_TRUNC;
    case ByteFile::Mode::CREATE: return O_WRONLY | O_CREAT | O_TRUNC;
    // Also readable, because a caller that appends first checks the content of the file.
    case ByteFile::Mode::APPEND: return O_RDWR | O_APPEND;
    case ByteFile::Mode::APPEND_OR_CREATE: return O_RDWR | O_APPEND | O_CREAT;
    }
    throw errors::RANGE_ERROR("unknown mode of a file");
}

} // namespace

ByteFile::ByteFile(std::string_view name, Mode mode) : name_(native_path(name)), writing_(mode != Mode::READ) {
    descriptor_ = Descriptor(::open(name_.c_str(), flags_of(mode) | O_CLOEXEC, 0666));
    if (!descriptor_ && errno == ENOENT) throw NAME_ERROR("no file " + name_);
    if (!descriptor_) fail("open");
}

ByteFile& ByteFile::operator=(ByteFile other) noexcept {
    std::swap(name_, other.name_);
    std::swap(descriptor_, other.descriptor_);
    std::swap(writing_, other.writing_);
    std::swap(buffer_, other.buffer_);
    std::swap(next_, other.next_);
    return *this;
}

ByteFile::~ByteFile() {
    if (!is_open()) return;
    try {
        close();
    } catch (const std::exception&) {
        // A caller that needs to know about errors calls `close`.
    }
}

std::string_view ByteFile::ahead(std::size_t count) {
    if (writing_) throw errors::PROGRAM_ERROR("read from a file that is open for writing");
    while (buffer_.size() - next_ < count) {
        buffer_.erase(0, next_);
        next_ = 0;
        const std::size_t kept = buffer_.size();
        buffer_.resize(kept + buffer_size);
        const ssize_t got = TEMP_FAILURE_RETRY(::read(descriptor_.number(), buffer_.data() + kept, buffer_size));
        buffer_.resize(kept + static_cast<std::size_t>(got < 0 ? 0 : got));
        if (got < 0) fail("read");
        if (got == 0) break;
    }
    return std::string_view(buffer_).substr(next_);
}

std::string ByteFile::read_at(std::uint64_t offset, std::size_t count) const {
    std::string bytes(count, '\0');
    std::size_t filled = 0;
    while (filled < count) {
        const ssize_t got = TEMP_FAILURE_RETRY(
            ::pread(descriptor_.number(), bytes.data() + filled, count - filled, static_cast<off_t>(offset + filled)));
        if (got < 0) fail("read");
        if (got == 0) break;
        filled += static_cast<std::size_t>(got);
    }
    bytes.resize(filled);
    return bytes;
}

std::uint64_t ByteFile::size() const {
    struct stat status {};
    if (::fstat(descriptor_.number(), &status) != 0) fail("examine");
    return static_cast<std::uint64_t>(status.st_size);
}

void ByteFile::write(std::string_view bytes) {
    if (!writing_ || !is_open()) throw errors::PROGRAM_ERROR("write into a file that is not open for writing");
    if (buffer_.size() + bytes.size() > buffer_size) flush();
    if (bytes.size() > buffer_size) return send(bytes);
    buffer_ += bytes;
}

void ByteFile::flush() {
    if (!writing_ || buffer_.empty()) return;
    std::string bytes;
    bytes.swap(buffer_);
    send(bytes);
    bytes.clear();
    buffer_.swap(bytes); // keeps the allocated memory for the next writes
}

void ByteFile::send(std::string_view bytes) {
    if (!write_all(descriptor_.number(), bytes)) fail("write");
}

void ByteFile::cut_to(std::uint64_t size) {
    buffer_.clear();
    if (TEMP_FAILURE_RETRY(::ftruncate(descriptor_.number(), static_cast<off_t>(size))) != 0) fail("cut");
    if (::lseek(descriptor_.number(), 0, SEEK_END) < 0) fail("cut");
}

void ByteFile::rewind() {
    flush();
    buffer_.clear();
    next_ = 0;
    if (::lseek(descriptor_.number(), 0, SEEK_SET) < 0) fail("rewind");
}

void ByteFile::close() {
    try {
        flush();
    } catch (...) {
        descriptor_.close();
        throw;
    }
    if (::close(descriptor_.release()) != 0 && errno != EINTR) fail("close");
}

void ByteFile::fail(const char* what) const {
    const std::string reason = std::generic_category().message(errno);
    throw DEVICE_ERROR(std::string("cannot ") + what + " " + name_ + ": " + reason);
}

} // namespace platform
