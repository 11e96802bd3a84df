#include "quillon/state/request_kind.h"

#include <array>

#include "base/checked.h"

namespace utility {

namespace {

using Images = std::array<std::string_view, 5>; // one for each operation, in their order

std::string_view image(const Images& images, m::db::TDBOPERATION operation) {
    const std::size_t place = enumeration::code(operation);
    if (place >= images.size()) checked::fail("no such operation");
    return images[place];
}

} // namespace

std::string_view Pg_Operation_Image(m::db::TDBOPERATION operation) {
    static constexpr Images images = {"PG_READ  ", "PG_INSERT", "PG_UPDATE", "PG_DELETE", "?"};
    return image(images, operation);
}

std::string_view Blob_Operation_Image(m::db::TDBOPERATION operation, bool is_direct) {
    static constexpr Images direct = {"DBS_READ_BLOB", "?", "DBS_UPDATE_BLOB", "?", "?"};
    static constexpr Images on_a_handle = {"DB_READ_BLOB", "?", "DB_UPDATE_BLOB", "?", "?"};
    return image(is_direct ? direct : on_a_handle, operation);
}

} // namespace utility
