#include "platform/files/nameless_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <system_error>
#include <utility>

#include "platform/files/path.h"
#include "platform/process_figures.h"

namespace platform {

NamelessFile::NamelessFile(std::string name) : name_(std::move(name)) {
    const std::string path = native_path(name_);
    if (path.empty()) throw DEVICE_ERROR("a temporary file needs a name");
    const std::string directory = std::filesystem::path(path).parent_path() / ".";
    descriptor_ = Descriptor(::open(directory.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600));
    if (!descriptor_) { // some file systems, such as network shares, do not support O_TMPFILE
        descriptor_ = Descriptor(::open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
        if (!descriptor_) fail("create");
        if (::unlink(path.c_str()) != 0) fail("remove");
    }
    if (descriptors_run_short(static_cast<std::uint32_t>(descriptor_.number())))
        throw DEVICE_ERROR("cannot create " + name_ + ": too many files are open");
}

void NamelessFile::append(std::span<const std::uint8_t> bytes) {
    while (!bytes.empty()) {
        const ssize_t written = TEMP_FAILURE_RETRY(::write(descriptor_.number(), bytes.data(), bytes.size()));
        if (written < 0) fail("write");
        bytes = bytes.subspan(static_cast<std::size_t>(written));
        size_ += static_cast<std::uint64_t>(written);
    }
}

std::size_t NamelessFile::read_at(std::uint64_t offset, std::span<std::uint8_t> bytes) const {
    std::size_t filled = 0;
    while (filled < bytes.size()) {
        const ssize_t got = TEMP_FAILURE_RETRY(
            ::pread(descriptor_.number(), bytes.data() + filled, bytes.size() - filled, static_cast<off_t>(offset + filled)));
        if (got < 0) fail("read");
        if (got == 0) break;
        filled += static_cast<std::size_t>(got);
    }
    return filled;
}

void NamelessFile::fail(const char* what) const {
    const std::string reason = std::generic_category().message(errno);
    throw DEVICE_ERROR(std::string("cannot ") + what + " " + name_ + ": " + reason);
}

} // namespace platform
