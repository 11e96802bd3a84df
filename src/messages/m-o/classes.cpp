#include "messages/m-o/classes.h"

#include "messages/m-o/browser.h"
#include "messages/m-o/control.h"
#include "messages/m-o/dictionary.h"
#include "messages/m-o/files.h"
#include "messages/m-o/information.h"
#include "messages/m-o/lists.h"
#include "messages/m-o/notices.h"
#include "messages/m-o/objects.h"
#include "messages/m-o/tables.h"
#include "messages/m-o/values.h"

namespace m::o {

void register_classes() {
    register_browser();
    register_control();
    register_dictionary();
    register_files();
    register_information();
    register_lists();
    register_notices();
    register_objects();
    register_tables();
    register_values();
}

} // namespace m::o
