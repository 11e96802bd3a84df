// The parts of event definitions.
//
// This program stores, compares and transfers them, but does not interpret them.
#pragma once

#include <cstdint>
#include <string>
#include <variant>

#include "foundation/text/bounded_text.h"
#include "foundation/text/unbounded_text.h"
#include "values/global/value.h"

namespace eventdefinition {

using krvu::sbutf8::Bounded;

// The only part that is sent with the name of its class. A list of event data contains `std::unique_ptr<CEVENTDATA>`.
struct CEVENTDATA {
    std::int32_t Number1 = 0;
    std::int32_t Number2 = 0;
    std::int32_t Number3 = 0;
    std::int32_t Number4 = 0;
    std::int32_t Number5 = 0;

    virtual ~CEVENTDATA() = default;
    // Writes the class's name and the fields; a derived class writes its own name and fields.
    virtual void Output_Class(root_stream::ROOT_STREAM& stream) const {
        put(stream, std::string("EVENTDEFINITION.CEVENTDATA"));
        put(stream, *this);
    }
    virtual void Hook() {}

    void fields(auto&& f) { f(Number1, Number2, Number3, Number4, Number5); }
    bool operator==(const CEVENTDATA&) const = default;
};

// A value that the procedure call of a script returns.
struct TVALUEITEM {
    global::TUNIVAL Value;
    bool Flag = false;
    std::uint8_t Code1 = 0;
    std::uint8_t Code2 = 0;
    std::int32_t Number = 0;
    std::uint8_t Code3 = 0;

    void fields(auto&& f) { f(Value, Flag, Code1, Code2, Number, Code3); }
    bool operator==(const TVALUEITEM&) const = default;
};

template <std::int32_t N>
struct NamedNumber {
    Bounded<N> Name;
    std::int32_t Number = 0;
    bool operator==(const NamedNumber&) const = default;
};
// The index in this list is the form in the stream.
using TNAMEDINDEX = std::variant<std::monostate, NamedNumber<32>, NamedNumber<64>>;

struct TTEXTTRIPLE {
    std::string Text1;
    std::string Text2;
    std::string Text3;
    bool operator==(const TTEXTTRIPLE&) const = default;
};

struct TEVENTITEM {
    struct Named {
        Bounded<64> Name;
        std::int32_t Number1 = 0;
        std::int32_t Number2 = 0;
        std::string Text;
        TNAMEDINDEX Index;
        bool operator==(const Named&) const = default;
    };
    std::uint8_t Mark = 0;
    std::variant<TTEXTTRIPLE, Named, global::TUNIVAL> content; // the index in this list is the form in the stream
    bool operator==(const TEVENTITEM&) const = default;
};

} // namespace eventdefinition
