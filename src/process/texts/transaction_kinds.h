// The kinds of messages in a transaction between two processes, and the text for the transaction of a message in traces: "
// B(7)".
//
// The process that begins a transaction and gives it a number is called the origin. The process that receives the first message
// is called the replicated side. Both can have a context that receives the later messages.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace transstore {

// The kinds are 0 to 9; 0 means "no transaction". Only the kinds of a first message have names. They say if the origin has a
// context for the later messages, has none, or if there are no later messages.
inline constexpr std::uint8_t BEGIN = 1, BEGIN_WITHOUT_CONTEXT = 2, BEGIN_ONE_SHOT = 3;
inline constexpr std::uint8_t last_kind = 9;

enum class Side : std::uint8_t { NONE, ORIGIN, REPLICATED };

struct TTRANSKIND {
    std::string_view trace;
    Side receiver; // the side whose context receives the message; `NONE` for a first message
    // 0: more messages can follow; 1: ends a transaction that is answered immediately; 2: ends a transaction with a context.
    std::uint8_t closing_class;
};

// Throws a range error for a kind above the last one.
const TTRANSKIND& Kind(std::uint8_t kind);

std::string Image_Number(std::uint32_t number);

// The text is empty for kind 0. Throws a range error for a kind above the last one.
std::string Image_State(std::uint8_t kind, std::uint32_t number);

} // namespace transstore
