// The directory of the named objects, and which of its files count. Only for shared_objects.cpp.
//
// Every holder of an object keeps a shared `flock` on its file, and the system drops that when the holder ends. A file that
// nobody holds is stale: it is removed by whoever comes across it. Nobody looks at a file without the exclusive lock on the
// directory, so none is met half made or half removed.
#pragma once

#include <string>
#include <string_view>

#include <sys/types.h>

#include "platform/descriptor.h"

namespace platform {

inline constexpr std::string_view mapping_suffix = ".map";
inline constexpr std::string_view automatic_suffix = ".auto";
inline constexpr std::string_view manual_suffix = ".manual";
inline constexpr std::string_view alive_suffix = ".alive";

std::string object_file_name(std::string_view name, std::string_view suffix);

// Has the directory to itself as long as it lives.
class SharedDirectory {
public:
    struct File {
        Descriptor descriptor; // none after a failure
        int code = 0;
    };

    // The process's directory, which is made when it is missing. At the first time all its stale files go.
    SharedDirectory();
    // The one in which a file has been met, if it is still there.
    explicit SharedDirectory(std::string path);
    ~SharedDirectory();
    SharedDirectory(const SharedDirectory&) = delete;
    SharedDirectory& operator=(const SharedDirectory&) = delete;

    const std::string& path() const { return path_; }

    // A file that somebody holds, opened with O_RDONLY or O_RDWR; the caller is no holder yet.
    File open(const std::string& name, int access) const;
    // A new, empty file or FIFO, opened for reading and writing.
    File create(const std::string& name, mode_t mode) const;
    // Ends the caller's hold, and removes the file when it was the last one.
    void let_go(const std::string& name, const Descriptor& file) const;

private:
    std::string enter();
    void remove_stale_files() const;

    std::string path_;
    Descriptor directory_;
    gid_t group_ = 0;
    int error_ = 0;
};

} // namespace platform
