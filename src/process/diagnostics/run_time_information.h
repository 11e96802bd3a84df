// Run-time information: named objects of the process that answer text commands from management consoles.
//
// A console selects an object by its index and its serial number. If the object does not exist any more, a newer object can
// have the same index, but never the same pair of numbers.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/errors.h"

namespace rti {

// The base class of these objects. Its functions run on the thread that executes the command, and the registry holds no lock.
// So they can register and unregister objects. A command can still be running when `Unregister` returns. So an object must
// refer to the data that it reports with shared or weak pointers.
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

// `Unregister` needs the returned registration.
Registration Register(std::shared_ptr<CDMRTIPROCESS> object);
// Throws E_FASTSET_NOT_FOUND if the index is not in use, and PROGRAM_ERROR if it now belongs to another object.
void Unregister(Registration registration);

TRTIPDESCR_ARR List_Registered();

// Returns the answer, or nothing if there is no object with this index and serial number. Exceptions of the command are passed
// on to the caller.
std::optional<std::string> Execute(Registration registration, std::string_view command);

} // namespace executive

} // namespace rti
