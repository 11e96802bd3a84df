#include "platform/terminal/plain_output.h"

#include <fcntl.h>

#include <algorithm>
#include <cerrno>
#include <utility>

#include "platform/descriptor.h"

namespace platform {

void write_error(std::string_view text) noexcept { write_all(STDERR_FILENO, text); }

int PlainFile::create(const char* path) noexcept {
    close();
    descriptor_ = ::open(path, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
    open_ = descriptor_ >= 0;
    return open_ ? 0 : errno;
}

void PlainFile::write(std::string_view bytes) noexcept {
    if (!open_) return;
    if (bytes.size() > buffer_.size() - waiting_) flush();
    if (bytes.size() > buffer_.size()) {
        write_all(descriptor_, bytes);
    } else {
        std::ranges::copy(bytes, buffer_.data() + waiting_);
        waiting_ += bytes.size();
    }
}

void PlainFile::flush() noexcept { write_all(descriptor_, {buffer_.data(), std::exchange(waiting_, 0)}); }

void PlainFile::close() noexcept {
    if (!std::exchange(open_, false)) return;
    flush();
    ::close(descriptor_);
}

} // namespace platform
