// The directory in which the named objects are files. Only shared_objects.cpp uses it.
//
// Every process that uses an object holds a shared `flock` on its file. The operating system releases this lock when the
// process ends. A file without a lock is stale, and the next process that opens it deletes it. Every access to the files
// requires the exclusive lock on the directory. Therefore, no process can see a file that is only half created or half removed.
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

// Holds the exclusive lock on the directory as long as this object lives.
class SharedDirectory {
public:
    struct File {
        Descriptor descriptor; // no descriptor after an error
        int code = 0;
    };

    // Opens the directory of this process, and creates it if it does not exist. The first call also deletes all stale files.
    SharedDirectory();
    // Opens the directory with this path, in which a file was opened before. Does not create it.
    explicit SharedDirectory(std::string path);
    ~SharedDirectory();
    SharedDirectory(const SharedDirectory&) = delete;
    SharedDirectory& operator=(const SharedDirectory&) = delete;

    const std::string& path() const { return path_; }

    // Opens a file that somebody holds. `access` is O_RDONLY or O_RDWR. The caller does not hold the file yet.
    File open(const std::string& name, int access) const;
    // Creates an empty file or a FIFO, and opens it for reading and writing.
    File create(const std::string& name, mode_t mode) const;
    // Releases the caller's lock on the file. Deletes the file if nobody else holds it.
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
