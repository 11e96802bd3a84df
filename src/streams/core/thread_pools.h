// The two pools of threads on which all connections work. A pool grows with the number of jobs that run at the same time, and
// keeps its threads.
#pragma once

#include <memory>

#include "process/threads/worker_pools.h"

namespace taskpool_pools {

using Pool = std::shared_ptr<workertask::CREFCOUNTER_TASKPOOL>;

// The first call creates the pools. Only one thread at a time may call it.
void Create_Pools();

// Ends the idle threads now, and the others after their jobs. `Create_Pools` then creates new pools.
void Free_Pools();

// Null before `Create_Pools`. The pool with the big stack is for the job that decodes the kernel's messages. The pool with the
// small stack is for all other jobs: sending, remote consoles, the channels of the dual stream, accepted connections.
Pool Small_Stack();
Pool Big_Stack();

// Returns false while about 500 threads of the small pool are running a job. Connections that other processes open, or ask this
// process to open, get no threads then. Otherwise, they could use up all threads that the operating system allows this process,
// and it could open no database connection.
bool has_room_for_callers();

} // namespace taskpool_pools
