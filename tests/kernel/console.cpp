#include "tests/kernel/console.h"

#include <algorithm>
#include <stdexcept>

#include "messages/m-o/notices.h"
#include "messages/m/commands.h"

namespace stand_in {

rti::executive::TRTIPDESCR_ARR list_objects(Kernel& kernel) {
    m::vct::CDM_RTI_GETRTIPS request;
    request.replyTo = console_id;
    return kernel.ask<m::vct::CDM_RTI_REGISTEREDRTIPS>(request)->entries;
}

rti::executive::TRTIPDESCR find_object(Kernel& kernel, std::string_view name) {
    const auto objects = list_objects(kernel);
    const auto found = std::ranges::find(objects, name, &rti::executive::TRTIPDESCR::name);
    if (found == objects.end()) throw std::runtime_error("no object " + std::string(name));
    return *found;
}

std::string command(Kernel& kernel, const rti::executive::TRTIPDESCR& object, std::string_view text) {
    m::vct::CDM_RTICMDRQ request;
    request.header.clientId = console_id;
    request.index = object.index;
    request.serial = object.serial;
    request.command = text;
    const auto response = kernel.ask<m::vct::CDM_RTICMDRESP>(request);
    if (!response->success) throw std::runtime_error("the object " + object.name + " is gone");
    return response->answer;
}

debuginfo::TCATEGORYDESCR_ARR list_debug_categories(Kernel& kernel) {
    m::vct::CGETREGISTEREDDEBUGINFO request;
    request.replyTo = console_id;
    return kernel.ask<m::vct::CRESPREGISTEREDDEBUGINFO>(request)->entries;
}

void switch_debug_categories(Kernel& kernel, std::string_view patterns) {
    m::CSETDEBUGINFO order;
    order.settings = patterns;
    kernel.send(order);
}

void order_end(Kernel& kernel) {
    m::o::CPROCESCTRLMSG order;
    order.command = m::o::CPROCESCTRLMSG::end_process;
    kernel.send(order);
}

} // namespace stand_in
