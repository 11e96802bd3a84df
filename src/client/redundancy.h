// What the client asks of the process's redundancy group: several kernels of which one is hot.
//
// These are the answers of a process that knows nothing of its group. The redundancy unit brings its own.
#pragma once

#include "messages/m-bcast/bcast.h"

namespace client {

class Redundancy {
public:
    virtual bool Group_Defined() const;
    // Answers by a broadcast who this process is.
    virtual void Answer_Info_Request(const m::bcast::CBCREQINFO& request);

protected:
    ~Redundancy() = default;
};

void set_redundancy(Redundancy& redundancy);
Redundancy& redundancy();

} // namespace client
