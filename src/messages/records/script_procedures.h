// The procedures of the system's scripting language, and the types of their variables, as messages contain them.
//
// Identifiers are compared by name, then by the owning object's name, then by its id. The functions that return texts and
// digests throw a range error for a code outside its enumeration.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "foundation/text/bounded_text.h"
#include "messages/core/list.h"
#include "process/digests/ciphers.h"
#include "values/global/enumerations.h"

namespace qrl::identifier::variable {

using krvu::sbutf8::BOUNDED_64;

// VC_NT and VC_NTC are value types, and VC_AN is an alias of any type. The others are types that a structure definition names:
// VC_AT an alias, VC_RN a record without an alias, VC_R a record.
ENUMERATION(TVARCLASS, std::uint8_t, VC_NT, VC_NTC, VC_AN, VC_AT, VC_RN, VC_R)

// The declared type of a variable or parameter. `Kind` decides which fields are used; only these are compared and written. An
// unknown kind cannot be read or written.
struct TVARIDENT {
    TVARCLASS Kind = TVARCLASS::VC_NT;
    global::TUNIVALKIND ValueKind = global::TUNIVALKIND::NAN_; // VC_NT, VC_NTC
    std::uint32_t Number = 0;                                  // VC_AT, VC_RN, VC_R: the structure definition
    BOUNDED_64 Name;                                           // its name

    bool has_value_kind() const { return Kind == TVARCLASS::VC_NT || Kind == TVARCLASS::VC_NTC; }
    bool has_structure() const { return Kind >= TVARCLASS::VC_AT && Kind <= TVARCLASS::VC_R; }

    void fields(auto&& f) {
        f(Kind);
        enumeration::image(Kind); // throws for an unknown kind
        if (has_value_kind()) f(ValueKind);
        if (has_structure()) f(Number, Name);
    }
    bool operator==(const TVARIDENT& other) const;
};

// Returns, for example, "INT", "ALIAS" or "RECORD (name)".
std::string Type_Text(const TVARIDENT& identifier);
// Returns "ERROR" for a kind that no variable has.
std::string_view Kind_Type_Text(global::TUNIVALKIND kind);
// Returns " (name)", or " ($42)" without a name. Throws a range error for an identifier without a structure.
std::string Detail_Text(const TVARIDENT& identifier);

void Digest_Update(security::crypt::md5::TMD5_CONTEXT& context, const TVARIDENT& identifier);

} // namespace qrl::identifier::variable

namespace qrl::identifier::proc {

using krvu::sbutf8::BOUNDED_64;

ENUMERATION(TPROCKIND, std::uint8_t, P_INTERNAL, P_ENTRY, P_RPC, P_IMPLEMENTATION, P_PUBLIC)
ENUMERATION(TPARAMMODE, std::uint8_t, PARAM_IN, PARAM_IN_OUT)
ENUMERATION(TTCCODE, std::uint8_t, TC_NONE, TC_B, TC_BB, TC_E, TC_BE, TC_C, TC_ERROR)

struct TPROCID {
    BOUNDED_64 name;
    BOUNDED_64 object_name;
    std::uint32_t object_id = 0;

    void fields(auto&& f) { f(name, object_name, object_id); }
    std::strong_ordering operator<=>(const TPROCID&) const = default;
};

struct TPARAM {
    BOUNDED_64 name;
    TPARAMMODE mode = TPARAMMODE::PARAM_IN;
    variable::TVARIDENT type;
    std::array<bool, 2> flags{};

    void fields(auto&& f) { f(name, mode, type, flags); }
    bool operator==(const TPARAM&) const = default;
};

struct TPROC {
    TPROCID id;
    TPROCKIND kind = TPROCKIND::P_INTERNAL;
    bool X = false;
    bool flag = false;
    messages::List<TPARAM> parameters;
    std::array<std::int32_t, 2> numbers{};
    TTCCODE tc_code = TTCCODE::TC_NONE;
    BOUNDED_64 tc_name;

    void fields(auto&& f) { f(parameters.natural_count(), id, kind, X, flag, parameters, numbers, tc_code, tc_name); }
    bool operator==(const TPROC&) const = default;
};

// Returns "object^name", "$ 15^name" for an object without a name, or the name alone.
std::string Id_Text(const TPROCID& id);
// Returns " [name, TC_B]", or nothing for `TC_NONE`.
std::string TC_Text(std::string_view tc_name, TTCCODE tc_code);
std::string Keyword_Text(TPROCKIND kind, bool x, TTCCODE tc_code, std::string_view tc_name);
// Returns the keyword, the identifier and the parameters. If `identifier_first` is set, the identifier comes before the
// keyword.
std::string Declaration_Text(const TPROC& procedure, bool identifier_first);

// Returns a digest that identifies a set of procedures. Peers compare it with the digests of the sets that they have.
security::crypt::md5::TDIGEST Digest(std::uint32_t set_id, std::string_view set_name, std::span<const TPROC> procedures,
                                     std::span<const std::string> texts);

} // namespace qrl::identifier::proc
