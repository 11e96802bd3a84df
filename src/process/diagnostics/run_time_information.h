// Run-time information: named objects of the process that answer text commands from management consoles.
//
// A console names an object by its index and its serial number together: when the object is gone, the pair reaches nobody, even
// when a newer object has taken over the index.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/errors.h"

namespace rti {

// Its operations run on the thread that asks and without any lock of the registry: they may register and unregister objects.
// One may still be running when `Unregister` returns, so an object holds what it reports on by shared or weak pointers.
class CDMRTIPROCESS {
public:
    virtual ~CDMRTIPROCESS() = default;
    // Executes the command and returns the answer.
    virtual std::string Process_Command(std::string_view command) = 0;
    virtual std::string Get_Name() const = 0;
};

namespace executive {

using E_FASTSET_NOT_FOUND = errors::Named<"RTI.EXECUTIVE.PGKRTIPS.E_FASTSET_NOT_FOUND">;

struct TRTIPDESCR {
    std::int32_t index = 0;
    std::int32_t serial = 0;
    std::string name;

    void fields(auto&& f) { f(index, serial, name); }
    bool operator==(const TRTIPDESCR&) const = default;
};
using TRTIPDESCR_ARR = std::vector<TRTIPDESCR>;

struct Registration {
    std::int32_t index = 0;
    std::int32_t serial = 0;
};

// The registration is what `Unregister` needs.
Registration Register(std::shared_ptr<CDMRTIPROCESS> object);
// E_FASTSET_NOT_FOUND for an index that is not in use, PROGRAM_ERROR for one that belongs to another object now.
void Unregister(Registration registration);

TRTIPDESCR_ARR List_Registered();

// Null when no object has this index and serial. What the command raises passes on to the caller.
std::optional<std::string> Execute(Registration registration, std::string_view command);

} // namespace executive

} // namespace rti
