// Named shared memory for the channels. Every name gets the prefix "Global\", even if it already begins with it.
//
// The error message of a failure is its code: "2" for a mapping that does not exist, "183" for one that exists already.
// Deleting the pointer closes the mapping or unmaps the view.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "platform/shared/shared_objects.h"
#include "streams/shmem/result.h"

namespace shmem::utils {

// Called once at start. From then on, a line is written if the directory of named objects cannot be used.
void Unit_Start();

// Returns the name that all processes of the computer use for an object.
std::string global_name(std::string_view name);

using THANDLE_RESULT = gresult::TRESULT<std::unique_ptr<platform::Mapping>>;
using TADDRESS_RESULT = gresult::TRESULT<std::unique_ptr<platform::View>>;

THANDLE_RESULT Create_Mapping(std::string_view name, std::size_t size, bool Fail_If_Exists);
THANDLE_RESULT Open_Mapping(std::string_view name);
TADDRESS_RESULT Map_View(const platform::Mapping& mapping, std::size_t bytes, std::int32_t offset = 0);

// Returns the record at the start of the memory. The view must be large enough for the record.
template <class Block>
Block& To_Address(const platform::View& view) {
    return *reinterpret_cast<Block*>(view.bytes().data());
}

} // namespace shmem::utils
