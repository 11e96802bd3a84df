// The kind of this process, and the names and codes of all kinds of processes in the system.
#pragma once

#include <cstdint>
#include <string>

namespace prockind {

// The kinds have the numbers 0 (none) to 60. Only these ones have a name here.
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

// The name of a kind: "QUILLON", "KIND_23".
std::string Image(TPROCESSKIND kind);

// "Norda@QUILLON"; empty for `NONE`.
std::string Kind_Name(TPROCESSKIND kind);
std::string Own_Kind_Name();

// A code of three characters, for example "QLN". For `NONE`, it is the code of this process, or "000" if its kind is not known
// yet.
std::string Kind_Code(TPROCESSKIND kind = TPROCESSKIND::NONE);

// A code of three characters, for example "SRV". For the normal role, it is the code of this process's role, which is empty if
// that is also the normal one.
std::string Role_Code(TPROCESSROLE role = TPROCESSROLE::PROCESNORMAL);

// All these functions throw a range error for an invalid kind or role.

} // namespace prockind
