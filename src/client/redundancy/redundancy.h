// What the client asks and tells its redundancy group: several kernels of which one is hot.
//
// The group's kernels stand in a list in the settings (start option "/RF"), or they are found by multicast ("/RD"). These are
// the answers of a group that has no members and no hot kernel. `Init_Redundancy` (redundancy/change_over.h) brings the real
// ones.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "messages/m-bcast/broadcasts.h"

namespace client {

// A kernel's addresses on the two networks; an empty one does not exist.
struct ServerAddresses {
    std::string first;
    std::string second;
    bool operator==(const ServerAddresses&) const = default;
};

class Redundancy {
public:
    struct Member {
        std::string name;
        ServerAddresses addresses;
    };

    virtual bool Is_In_Group() const;

    // --- the list of the settings. Members count from 1, and an address is in network byte order.
    virtual std::optional<Member> Get_Server(std::int32_t number) const;
    virtual std::string Find_Name_By_Address(std::uint32_t address) const;   // empty when there is none
    virtual std::int32_t Find_Index_By_Address(std::uint32_t address) const; // 0 when there is none

    // --- the hot kernel, as the kernels tell by multicast
    virtual std::optional<ServerAddresses> Get_Hot_Addresses() const;
    virtual bool Is_Hot_Ready() const;
    virtual std::string Get_Hot_Name() const;              // empty when there is none
    virtual void Send_BCReqInfo();                         // asks them
    virtual void FreeRDInfo();                             // forgets what they have told
    virtual void SetCSIfHot(std::string_view kernel_name); // this one is not hot any more

    // --- what becomes of the connection; after the first call a hot kernel that is found is to be connected to
    virtual void DisconnectFromKernel_CALLBACK();
    virtual void ReconnectToKernel_CALLBACK();

    // Answers by a broadcast who this process is.
    virtual void Answer_Request(const m::bcast::CBCREQINFO& request);

protected:
    ~Redundancy() = default;
};

void set_redundancy(Redundancy& redundancy);
Redundancy& redundancy();

} // namespace client

namespace rd {

// Start of the unit: registers its debug category.
void Start_Up();

// An information line of the redundancy subsystem; one of level 3 only while "DBG.RD" is on.
void Trace(std::string_view text, std::int32_t level = 0);

} // namespace rd
