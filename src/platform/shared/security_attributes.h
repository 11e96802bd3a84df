// Who may use the named objects (shared memory, events, mutexes) that the system's processes share on a computer.
#pragma once

#include <sys/types.h>
#include <unistd.h>

namespace security_attributes {

struct Attributes {
    mode_t mode;
    gid_t group;
};

// Every creator of a shared object passes these: the process's own account and group, and nobody else, may read and write.
inline Attributes Shared_Attributes() { return {0660, getegid()}; }

} // namespace security_attributes
