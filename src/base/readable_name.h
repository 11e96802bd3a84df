// Readable names of C++ types and functions.
#pragma once

#include <string>
#include <typeinfo>

// Turns a mangled name, as in `std::type_info::name` and in symbol tables, into the name in the source. Returns any other text
// unchanged.
std::string readable_name(const char* mangled);

// Returns the name of a class in the form that the system's messages use: "DBCTX.CDBCTXCONTEXT". Anonymous namespaces are left
// out.
std::string expanded_name(const std::type_info& type);
