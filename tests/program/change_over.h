// What the kernels of a redundancy group say to the program.
#pragma once

#include <string>
#include <string_view>

#include "tests/kernel/kernel.h"

// Those of a kernel in this state, which knows where the hot one is.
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

// The settings of an entry in the list of the group PLANT.
inline std::string member(int number, const std::string& name, const std::string& address1, const std::string& address2 = "") {
    return "[HKEY_LOCAL_MACHINE\\Software\\Korvane\\NordaV70\\Redundancy\\PLANT\\Kernel_" + std::to_string(number) +
           "]\nName=\"" + name + "\"\nIPAddr1=\"" + address1 + "\"\nIPAddr2=\"" + address2 + "\"\n";
}

// The watchdog would restore a connection, too, only later.
inline bool watchdog_has_helped(const std::string& log) {
    return log.find(" from CLIENT.tSendWatchDog_Task") != std::string::npos;
}
