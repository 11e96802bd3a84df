// The two pools of threads on which all connections work. They grow with the jobs that run at the same time and keep their
// threads.
#pragma once

#include <memory>

#include "process/threads/worker_pools.h"

namespace taskpool_pools {

using Pool = std::shared_ptr<workertask::CREFCOUNTER_TASKPOOL>;

// Makes the pools at the first call. Not for several threads at once.
void Create_Pools();

// Their idle threads end now, the others after their jobs; `Create_Pools` makes new pools.
void Free_Pools();

// None before `Create_Pools`. The big stack is for the job that decodes the kernel's messages, the small one for all others:
// sending, remote consoles, the channels of the dual stream, accepted connections.
Pool Small_Stack();
Pool Big_Stack();

} // namespace taskpool_pools
