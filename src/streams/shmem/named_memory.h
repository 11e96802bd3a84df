// Named shared memory for the channels. Every name gets "Global\" in front, whatever it begins with.
//
// The text of a failure is its code: "2" for a mapping that is missing, "183" for one that exists. A mapping is closed, and a
// view unmapped, with its pointer.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "platform/shared/shared_objects.h"
#include "streams/shmem/result.h"

namespace shmem::utils {

// Called once at start: from then on a directory of named objects that cannot be used gets its line.
void Unit_Start();

// The name under which all processes of the computer meet an object.
std::string global_name(std::string_view name);

using THANDLE_RESULT = gresult::TRESULT<std::unique_ptr<platform::Mapping>>;
using TADDRESS_RESULT = gresult::TRESULT<std::unique_ptr<platform::View>>;

THANDLE_RESULT Create_Mapping(std::string_view name, std::size_t size, bool Fail_If_Exists);
THANDLE_RESULT Open_Mapping(std::string_view name);
TADDRESS_RESULT Map_View(const platform::Mapping& mapping, std::size_t bytes, std::int32_t offset = 0);

// The memory as the record that lies at its start, and for which it has been mapped.
template <class Block>
Block& To_Address(const platform::View& view) {
    return *reinterpret_cast<Block*>(view.bytes().data());
}

} // namespace shmem::utils
