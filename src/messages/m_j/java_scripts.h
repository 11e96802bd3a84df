// Source, byte code and compilation of the system's Java scripts.
//
// This program can read and write these messages, but does not act on them.
#pragma once

#include "base/enumeration.h"
#include "messages/core/list.h"
#include "messages/core/message.h"

namespace m_j {

using messages::SizedBytes;
using Utf32Text = messages::List<char32_t>; // four bytes a character

struct CJAVACFGINFO : m::CMESSAGE {
    std::uint32_t word1 = 0;
    bool flag = false;

    void leading(auto&& f) { f(word1); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(flag);
    }
    bool operator==(const CJAVACFGINFO&) const = default;
};

struct CJAVABYTECODE : m::CMESSAGE {
    std::uint32_t word1 = 0;
    std::uint8_t code1 = 0;
    Utf32Text text1;
    Utf32Text text2;
    SizedBytes byteCode;

    void leading(auto&& f) { f(word1, code1, text1.count(), text2.count(), byteCode.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(text1, text2, byteCode);
    }
    bool operator==(const CJAVABYTECODE&) const = default;
};

struct CJAVASTRUCTDEFBYTECODENAMED : m::CMESSAGE {
    std::uint32_t word1 = 0;
    Utf32Text name;
    SizedBytes byteCode;

    void leading(auto&& f) { f(word1, name.count(), byteCode.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(name, byteCode);
    }
    bool operator==(const CJAVASTRUCTDEFBYTECODENAMED&) const = default;
};

struct CJAVASTRUCTDEFBYTECODECACHE : m::CMESSAGE {
    std::uint32_t word1 = 0;
    std::array<std::uint8_t, 16> block16{};
    SizedBytes byteCode;

    void leading(auto&& f) { f(word1, byteCode.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(block16, byteCode);
    }
    bool operator==(const CJAVASTRUCTDEFBYTECODECACHE&) const = default;
};

struct CJAVAGETRENAMEDSOURCE : m::CMESSAGE {
    std::uint32_t word1 = 0;
    std::uint32_t word2 = 0;

    void leading(auto&& f) { f(word1, word2); }
    bool operator==(const CJAVAGETRENAMEDSOURCE&) const = default;
};

struct CJAVASOURCE : m::CMESSAGE {
    std::uint32_t word1 = 0;
    std::uint8_t code1 = 0;
    std::uint32_t word2 = 0;
    Utf32Text text1;
    std::string text2;

    void leading(auto&& f) { f(word1, code1, word2, text1.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(text1, text2);
    }
    bool operator==(const CJAVASOURCE&) const = default;
};

ENUMERATION(TCLIENTCOMPILESTATE, std::uint8_t, JCCINOJAVA, JCCIJAVABEGIN, JCCIJAVAENDOK, JCCIJAVAENDERRORSAVED,
            JCCIJAVAENDERRORNOTSAVED)

struct CJAVACLIENTCOMPILEINFO : m::CMESSAGE {
    std::uint32_t word1 = 0;
    TCLIENTCOMPILESTATE state = TCLIENTCOMPILESTATE::JCCINOJAVA;
    std::string text;

    void leading(auto&& f) { f(word1); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(state, text);
    }
    bool operator==(const CJAVACLIENTCOMPILEINFO&) const = default;
};

struct CJAVARUNTIMEERROR : m::CMESSAGE {
    std::uint32_t word1 = 0;
    std::string errorText;

    void leading(auto&& f) { f(word1); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(errorText);
    }
    bool operator==(const CJAVARUNTIMEERROR&) const = default;
};

ENUMERATION(TCOMPILERESULT, std::uint8_t, COMPILEOK, COMPILEERRORSAVED, COMPILEERRORNOTSAVED)

struct CJAVACOMPILERESULTMSG : m::CMESSAGE {
    TCOMPILERESULT result = TCOMPILERESULT::COMPILEOK;
    std::string text;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(result, text);
    }
    bool operator==(const CJAVACOMPILERESULTMSG&) const = default;
};

} // namespace m_j
