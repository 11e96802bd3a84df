#include "client/redundancy/class_dispatch.h"

#include "client/dispatch/hooks.h"
#include "client/redundancy/change_over.h"

namespace class_dispatch {

void Install() { client::Class_Dispatch_Hook = &Dispatch_Class; }

bool Dispatch_Class(const m::CMESSAGE& message) {
    const auto* const information = dynamic_cast<const m::bcast::CBCINFO*>(&message);
    if (!information) return false;
    if (const auto* const hot = dynamic_cast<const m::bcast::rd::CIAMHOT*>(information)) {
        rd::client::Receiv_IamHot(*hot);
    } else {
        rd::client::Receiv_BCInfo(*information);
    }
    return true;
}

} // namespace class_dispatch
