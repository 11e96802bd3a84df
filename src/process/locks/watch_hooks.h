// The two hooks through which locks, events and mutexes announce themselves to the resource watch.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace resourcewatch {

// Describes one live object; the watch owns the descriptor until the object unregisters.
class CRESOURCEDESCRIPTOR {
public:
    virtual ~CRESOURCEDESCRIPTOR() = default;
    virtual std::string Image() const = 0; // one line
};

// Null until the watch installs them at start-up, before there is a second thread. Objects created before that stay unknown to
// it, with the id 0.
using Register_Hook = std::uint64_t (*)(std::string_view kind, std::unique_ptr<CRESOURCEDESCRIPTOR> descriptor);
using Unregister_Hook = void (*)(std::uint64_t id);
inline Register_Hook On_Register = nullptr;
inline Unregister_Hook On_Unregister = nullptr;

} // namespace resourcewatch
