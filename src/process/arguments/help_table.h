// What the help says about the command-line options of all kinds of processes.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "process/identity/process_kind.h"

namespace cmdhelp {

struct THELPENTRY {
    std::string_view Option;   // as it is typed
    std::string_view Argument; // what stands for its value
    std::string_view Description;
};
extern const std::array<THELPENTRY, 85> Help_Table;

// Rows of the table, by their index, that are printed in one column layout.
using Entry_List = std::vector<std::uint8_t>;
std::vector<Entry_List> lists_of(prockind::TPROCESSKIND kind);

} // namespace cmdhelp
