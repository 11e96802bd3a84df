// Messages and settings for tests in which the program changes from one kernel of a redundancy group to another.
#pragma once

#include <string>
#include <string_view>

#include "tests/kernel/kernel.h"

// The answers of a kernel that is in this state and knows the address of the hot kernel.
inline stand_in::Answers answering_as(mess32::TRDSTATE state, const std::string& hot_address = "") {
    stand_in::Answers answers;
    answers.connect->header.priority = 15;
    answers.connect->info.redundancy_state = state;
    answers.connect->info.server_address = commsocket::Resolve_Address(hot_address);
    return answers;
}

inline m::CCHANGERDSTATUS change_to(mess32::TRDSTATE state, std::string_view next_hot = {}) {
    m::CCHANGERDSTATUS change;
    change.state = state;
    change.name = krvu::sbutf8::BOUNDED_80(next_hot);
    return change;
}

// The settings for one kernel in the list of the group PLANT.
inline std::string member(int number, const std::string& name, const std::string& address1, const std::string& address2 = "") {
    return "[HKEY_LOCAL_MACHINE\\Software\\Korvane\\NordaV70\\Redundancy\\PLANT\\Kernel_" + std::to_string(number) +
           "]\nName=\"" + name + "\"\nIPAddr1=\"" + address1 + "\"\nIPAddr2=\"" + address2 + "\"\n";
}

// Whether the watchdog has restored the connection. It does so when nothing else has, but later.
inline bool watchdog_has_helped(const std::string& log) {
    return log.find(" from CLIENT.tSendWatchDog_Task") != std::string::npos;
}
