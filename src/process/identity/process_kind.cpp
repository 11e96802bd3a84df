#include "process/identity/process_kind.h"

#include <array>
#include <string_view>

#include "base/errors.h"
#include "foundation/text/numbers/image.h"

namespace prockind {

TPROCESSKIND Own_Kind = TPROCESSKIND::NONE;
TPROCESSROLE Own_Role = TPROCESSROLE::PROCESNORMAL;

namespace {

std::string two_digits(TPROCESSKIND kind) {
    const int position = static_cast<int>(kind);
    if (position >= kind_count) throw errors::RANGE_ERROR("no process has the kind " + number::decimal(position));
    return (position < 10 ? "0" : "") + number::decimal(position);
}

} // namespace

std::string Image(TPROCESSKIND kind) {
    switch (kind) {
    case TPROCESSKIND::NONE: return "NONE";
    case TPROCESSKIND::KERNEL: return "KERNEL";
    case TPROCESSKIND::QUILLON: return "QUILLON";
    }
    return "KIND_" + two_digits(kind);
}

std::string Kind_Name(TPROCESSKIND kind) {
    if (kind == TPROCESSKIND::NONE) return {};
    return "Norda@" + (kind == TPROCESSKIND::KERNEL ? "SERVER" : Image(kind));
}

std::string Own_Kind_Name() { return Kind_Name(Own_Kind); }

std::string Kind_Code(TPROCESSKIND kind) {
    switch (kind == TPROCESSKIND::NONE ? Own_Kind : kind) {
    case TPROCESSKIND::NONE: return "000";
    case TPROCESSKIND::KERNEL: return "KNL";
    case TPROCESSKIND::QUILLON: return "QLN";
    }
    return "K" + two_digits(kind == TPROCESSKIND::NONE ? Own_Kind : kind);
}

std::string Role_Code(TPROCESSROLE role) {
    static constexpr std::array<std::string_view, 8> codes{"", "CLI", "SRV", "MST", "SLV", "EXT", "DLL", "DVL"};
    const auto index = static_cast<std::size_t>(role == TPROCESSROLE::PROCESNORMAL ? Own_Role : role);
    if (index >= codes.size()) throw errors::RANGE_ERROR("no process has this role");
    return std::string(codes[index]);
}

} // namespace prockind
