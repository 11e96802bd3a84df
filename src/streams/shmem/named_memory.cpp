#include "streams/shmem/named_memory.h"

#include <utility>

#include "foundation/text/numbers/image.h"
#include "values/lines.h"

namespace shmem::utils {

namespace {

template <class Object>
auto result_of(platform::Obtained<Object> found) {
    using Result = gresult::TRESULT<std::unique_ptr<Object>>;
    return found.object ? Result::of(std::move(found.object)) : Result::failure(number::decimal(found.code));
}

void report_directory(std::string_view directory, std::string_view reason) {
    cono::Put_Line("Shared objects in '" + std::string(directory) + "' cannot be used: " + std::string(reason),
                   cono::Line_Kind::E);
}

} // namespace

void Unit_Start() { platform::set_directory_reporter(&report_directory); }

std::string global_name(std::string_view name) { return "Global\\" + std::string(name); }

THANDLE_RESULT Create_Mapping(std::string_view name, std::size_t size, bool Fail_If_Exists) {
    auto found = platform::Mapping::create(global_name(name), size);
    if (Fail_If_Exists && found.code == platform::existing_object) found.object.reset();
    return result_of(std::move(found));
}

THANDLE_RESULT Open_Mapping(std::string_view name) { return result_of(platform::Mapping::open(global_name(name))); }

TADDRESS_RESULT Map_View(const platform::Mapping& mapping, std::size_t bytes, std::int32_t offset) {
    return result_of(mapping.map(bytes, offset));
}

} // namespace shmem::utils
