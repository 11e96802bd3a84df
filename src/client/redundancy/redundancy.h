// The client's interface to its redundancy group. Such a group consists of several kernels, and one of them is hot.
//
// The group's kernels are listed in the settings (start option "/RF"), or they are found by multicast ("/RD"). The functions of
// the base class answer for a group without members and without a hot kernel. `Init_Redundancy` (redundancy/change_over.h)
// installs the real functions.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "messages/m-bcast/broadcasts.h"

namespace client {

// A kernel's addresses on the two networks. An address is empty if the kernel does not have it.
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

    // --- the list in the settings. Members are counted from 1, and an address is in network byte order.
    virtual std::optional<Member> Get_Server(std::int32_t number) const;
    virtual std::string Find_Name_By_Address(std::uint32_t address) const;   // empty when there is none
    virtual std::int32_t Find_Index_By_Address(std::uint32_t address) const; // 0 when there is none

    // --- the hot kernel, as the kernels announce it by multicast
    virtual std::optional<ServerAddresses> Get_Hot_Addresses() const;
    virtual bool Is_Hot_Ready() const;
    virtual std::string Get_Hot_Name() const;              // empty when there is none
    virtual void Send_BCReqInfo();                         // asks all kernels to announce themselves
    virtual void FreeRDInfo();                             // deletes their announcements
    virtual void SetCSIfHot(std::string_view kernel_name); // this kernel is no longer hot

    // --- called when the kernel connection was lost, or restored. In between, the process connects to any hot kernel
    virtual void DisconnectFromKernel_CALLBACK();
    virtual void ReconnectToKernel_CALLBACK();

    // Answers the request with information about this process.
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

// Writes an information line of the redundancy subsystem. A line of level 3 is only written while "DBG.RD" is on.
void Trace(std::string_view text, std::int32_t level = 0);

} // namespace rd
