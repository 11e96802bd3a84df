#include "streams/tls/library_binding.h"

#include <string>

#include "process/os/system_forms.h"
#include "values/lines.h"

namespace ssl::thin {

namespace {

void* Get_Proc(void* library, std::string_view name, bool& loaded) {
    void* const address = os_services_windows::Get_Proc_Address(library, name);
    if (!address) {
        cono::Put_Line("SSL: GetProcAddress '" + std::string(name) + "' returned null.", cono::Line_Kind::E);
        loaded = false;
    }
    return address;
}

} // namespace

bool Bind_Library(std::string_view name) {
    void* const library = os_services_windows::Load_Library(name); // stays for the life of the process
    Loaded = library != nullptr;
    if (!library) return false;
#define LOOK_UP(slot) slot.entry = reinterpret_cast<decltype(slot.entry)>(Get_Proc(library, #slot, Loaded));
    SSL_THIN_ENTRIES(LOOK_UP)
#undef LOOK_UP
    return Loaded;
}

} // namespace ssl::thin
