#include "client/redundancy/redundancy.h"

#include <atomic>

#include "process/arguments/arguments.h"
#include "process/diagnostics/debug_categories.h"
#include "values/lines.h"

namespace client {

namespace {

class NoGroup final : public Redundancy {};
constinit NoGroup no_group;
std::atomic<Redundancy*> place = &no_group;

} // namespace

bool Redundancy::Is_In_Group() const { return !arguments::Redundancy_Group.get().empty(); }
std::optional<Redundancy::Member> Redundancy::Get_Server(std::int32_t) const { return std::nullopt; }
std::string Redundancy::Find_Name_By_Address(std::uint32_t) const { return {}; }
std::int32_t Redundancy::Find_Index_By_Address(std::uint32_t) const { return 0; }
std::optional<ServerAddresses> Redundancy::Get_Hot_Addresses() const { return std::nullopt; }
bool Redundancy::Is_Hot_Ready() const { return false; }
std::string Redundancy::Get_Hot_Name() const { return {}; }
void Redundancy::Send_BCReqInfo() {}
void Redundancy::FreeRDInfo() {}
void Redundancy::SetCSIfHot(std::string_view) {}
void Redundancy::DisconnectFromKernel_CALLBACK() {}
void Redundancy::ReconnectToKernel_CALLBACK() {}
void Redundancy::Answer_Request(const m::bcast::CBCREQINFO&) {}

void set_redundancy(Redundancy& redundancy) { place = &redundancy; }
Redundancy& redundancy() { return *place; }

} // namespace client

namespace rd {

namespace {

std::int32_t category = 0;

} // namespace

void Start_Up() { category = debuginfo::Register("DBG.RD"); }

void Trace(std::string_view text, std::int32_t level) {
    if (level != 3 || debuginfo::Is_On(category)) cono::Put_Line("RD: " + std::string(text), cono::Line_Kind::I);
}

} // namespace rd
