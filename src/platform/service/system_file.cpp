#include "platform/service/system_file.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>

#include "platform/descriptor.h"

namespace platform {

int write_system_file(const std::string& path, std::string_view text) {
    std::string aside = path + ".XXXXXX";
    const Descriptor file(::mkostemp(aside.data(), O_CLOEXEC));
    if (!file) return errno;
    if (write_all(file.number(), text) && ::fchmod(file.number(), 0644) == 0 && ::fsync(file.number()) == 0 &&
        std::rename(aside.c_str(), path.c_str()) == 0) {
        return 0;
    }
    const int error = errno;
    ::unlink(aside.c_str());
    return error;
}

} // namespace platform
