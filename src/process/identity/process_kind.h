// What kind of process of the system this is, and the names and codes of all kinds.
#pragma once

#include <cstdint>
#include <string>

namespace prockind {

// The kinds are numbered 0 (none) to 60; these are the ones with names of their own.
enum class TPROCESSKIND : std::uint8_t { NONE = 0, KERNEL = 1, QUILLON = 24 };
inline constexpr int kind_count = 61;

enum class TPROCESSROLE : std::uint8_t {
    PROCESNORMAL,
    PROCESCLIENT,
    PROCESSERVER,
    PROCESMASTER,
    PROCESSLAVE,
    PROCESEXTENTED,
    PROCESDLL,
    PROCESDEVELOP
};

// The kind and role of the running process. `main` sets the kind before any thread starts; before that it is `NONE`.
extern TPROCESSKIND Own_Kind;
extern TPROCESSROLE Own_Role;

// The literal of a kind: "QUILLON", "KIND_23".
std::string Image(TPROCESSKIND kind);

// "Norda@QUILLON"; empty for `NONE`.
std::string Kind_Name(TPROCESSKIND kind);
std::string Own_Kind_Name();

// Three characters: "QLN". For `NONE` that of the own kind, "000" while there is none.
std::string Kind_Code(TPROCESSKIND kind = TPROCESSKIND::NONE);

// Three characters: "SRV". For the normal role that of the own role; empty while that is normal too.
std::string Role_Code(TPROCESSROLE role = TPROCESSROLE::PROCESNORMAL);

// All raise a range error for a number outside the kinds or roles.

} // namespace prockind
