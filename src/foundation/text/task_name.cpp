#include "foundation/text/task_name.h"

#include "foundation/text/letters/code_pages.h"
#include "platform/thread.h"

namespace taskname {

namespace {

thread_local TASK_NAME_STRING own_name;

std::string with_identity(std::string_view name) {
    return std::string(name) + " <" + krvu::sfutf8::From_UTF8_Or_Default(platform::thread_identity()) + ">";
}

} // namespace

void Set(std::string_view name) { own_name = TASK_NAME_STRING(with_identity(name), krvu::sbutf8::Truncation::Right); }

std::string Get() { return own_name.empty() ? with_identity("") : std::string(own_name); }

} // namespace taskname
