#include "messages/m-o/classes.h"

#include "messages/m-o/browser.h"
#include "messages/m-o/notices.h"
#include "messages/m-o/values.h"

namespace m::o {

void register_classes() {
    register_browser();
    register_notices();
    register_values();
}

} // namespace m::o
