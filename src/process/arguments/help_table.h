// The help texts for the command-line options of all kinds of processes.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "process/identity/process_kind.h"

namespace cmdhelp {

struct THELPENTRY {
    std::string_view Option;   // as the user enters it
    std::string_view Argument; // the placeholder for its value
    std::string_view Description;
};
extern const std::array<THELPENTRY, 85> Help_Table;

// Indices of the rows that are printed together, with the same column widths.
using Entry_List = std::vector<std::uint8_t>;
std::vector<Entry_List> lists_of(prockind::TPROCESSKIND kind);

} // namespace cmdhelp
