#include "messages/packages.h"

#include "messages/m-ar/classes.h"
#include "messages/m-auth/classes.h"
#include "messages/m-bcast/classes.h"
#include "messages/m-d/classes.h"
#include "messages/m-db/classes.h"
#include "messages/m-l/classes.h"
#include "messages/m-log/classes.h"
#include "messages/m-o/classes.h"
#include "messages/m-opi/classes.h"
#include "messages/m-p/classes.h"
#include "messages/m-ping/classes.h"
#include "messages/m-ps/classes.h"
#include "messages/m-qrl_rpc/classes.h"
#include "messages/m-registertabtrigger/classes.h"
#include "messages/m-vct/classes.h"
#include "messages/m-x/classes.h"
#include "messages/m/classes.h"
#include "messages/m_j/classes.h"
#include "messages/messdc/classes.h"

namespace messages {

void register_packages() {
    m::register_classes();
    m::auth::register_classes();
    m::ping::register_classes();
    m::registertabtrigger::register_classes();
    m::db::register_classes();
    m::d::register_classes();
    m::o::register_classes();
    m::log::register_classes();
    m::l::register_classes();
    m::ar::register_classes();
    m::vct::register_classes();
    m::qrl_rpc::register_classes();
    m_j::register_classes();
    messdc::register_classes();
    m::bcast::register_classes();
    m::opi::register_classes();
    m::ps::register_classes();
    m::p::register_classes();
    m::x::register_classes();
}

} // namespace messages
