// The access rights of the named objects (shared memory, events, mutexes) that the processes of one computer share.
#pragma once

#include <sys/types.h>
#include <unistd.h>

namespace security_attributes {

struct Attributes {
    mode_t mode;
    gid_t group;
};

// All shared objects are created with these rights: only the account and the group of this process may read and write them.
inline Attributes Shared_Attributes() { return {0660, getegid()}; }

} // namespace security_attributes
