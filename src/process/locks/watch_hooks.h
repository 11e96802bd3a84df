// The two hooks with which locks, events and mutexes register with the resource watch.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace resourcewatch {

// Describes one object. The watch owns the descriptor until the object unregisters.
class CRESOURCEDESCRIPTOR {
public:
    virtual ~CRESOURCEDESCRIPTOR() = default;
    virtual std::string Image() const = 0; // one line
};

// The hooks are null until the watch sets them at the start of the program, before there is a second thread. Objects that were
// created before are not known to the watch and have the id 0.
using Register_Hook = std::uint64_t (*)(std::string_view kind, std::unique_ptr<CRESOURCEDESCRIPTOR> descriptor);
using Unregister_Hook = void (*)(std::uint64_t id);
inline Register_Hook On_Register = nullptr;
inline Unregister_Hook On_Unregister = nullptr;

} // namespace resourcewatch
