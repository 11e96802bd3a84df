// A unit of work that one thread creates and another one executes.
//
// An action that several threads use is held by `std::shared_ptr`. The last thread that releases it also runs its destructor.
// An action with a single owner is held by `std::unique_ptr`.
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
