// The kinds of messages within a transaction, and the text of a message's transaction as traces show it: " B(7)".
//
// One process, the origin, begins a transaction and numbers it; the process that it writes to is the replicated side. Both may
// keep a context that receives the later messages.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace transstore {

// The kinds 0 to 9; 0 is no transaction. Those of a first message have names: the origin has a context for the later ones, it
// has none, or there are no later ones.
inline constexpr std::uint8_t BEGIN = 1, BEGIN_WITHOUT_CONTEXT = 2, BEGIN_ONE_SHOT = 3;
inline constexpr std::uint8_t last_kind = 9;

enum class Side : std::uint8_t { NONE, ORIGIN, REPLICATED };

struct TTRANSKIND {
    std::string_view trace;
    Side receiver;              // whose context the message is for; nobody's when it begins a transaction
    std::uint8_t closing_class; // 0: more may follow; 1: the end of a transaction answered at once, 2: of one with a context
};

// A range error above the last kind.
const TTRANSKIND& Kind(std::uint8_t kind);

std::string Image_Number(std::uint32_t number);

// Empty for kind 0; a range error above the last kind.
std::string Image_State(std::uint8_t kind, std::uint32_t number);

} // namespace transstore
