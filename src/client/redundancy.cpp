#include "client/redundancy.h"

#include <atomic>

#include "process/arguments.h"

namespace client {

namespace {

class NoGroup final : public Redundancy {};
constinit NoGroup no_group;
std::atomic<Redundancy*> place = &no_group;

} // namespace

bool Redundancy::Group_Defined() const { return !arguments::Redundancy_Group.get().empty(); }
void Redundancy::Answer_Info_Request(const m::bcast::CBCREQINFO&) {}

void set_redundancy(Redundancy& redundancy) { place = &redundancy; }
Redundancy& redundancy() { return *place; }

} // namespace client
