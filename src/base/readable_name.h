// Names of types and routines as the source writes them.
#pragma once

#include <string>
#include <typeinfo>

// `mangled` is the compiler's form, as `std::type_info::name` and symbol tables have it. What is no such name stays itself.
std::string readable_name(const char* mangled);

// A class as the system's texts write it: "DBCTX.CDBCTXCONTEXT". Nameless namespaces are left out.
std::string expanded_name(const std::type_info& type);
