// A unit of work that one thread makes and another carries out.
//
// Whoever makes it and every thread that receives it hold it by `std::shared_ptr`; the last one to let go destroys it on its
// own thread. An action with one owner is held by `std::unique_ptr`.
#pragma once

namespace runnableaction {

class CRUNNABLEACTION {
public:
    CRUNNABLEACTION() = default;
    CRUNNABLEACTION(const CRUNNABLEACTION&) = delete;
    CRUNNABLEACTION& operator=(const CRUNNABLEACTION&) = delete;
    virtual ~CRUNNABLEACTION() = default;

    virtual void Run() = 0;
};

} // namespace runnableaction
