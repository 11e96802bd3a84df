// The contents of a picture, which an operator client gets when it opens the picture: a header, lists of what the picture
// shows, and an end message.
//
// This program can read and write these messages, but does not act on them.
#pragma once

#include "foundation/containers/blob.h"
#include "messages/core/list.h"
#include "messages/m/roots.h"

namespace sqlrec32 {

// The elements of a picture's lists.
struct TDISPLAYITEM {
    std::int32_t number1 = -1;
    std::uint32_t word1 = 0;
    std::array<std::int32_t, 7> numbers{};
    std::array<bool, 2> flags{};

    void fields(auto&& f) { f(number1, word1, numbers, flags); }
    bool operator==(const TDISPLAYITEM&) const = default;
};
struct TCONTROLDATA {
    std::int32_t number1 = 0;
    std::uint8_t code1 = 2;
    std::uint32_t word1 = 0;
    std::array<std::int32_t, 3> numbers2{};
    BOUNDED_20 text1;
    std::uint8_t code2 = 0;
    std::array<std::int32_t, 3> numbers5{};
    std::array<bool, 3> flags{};

    void fields(auto&& f) { f(number1, code1, word1, numbers2, text1, code2, numbers5, flags); }
    bool operator==(const TCONTROLDATA&) const = default;
};
struct TPICTLISTITEM {
    std::int32_t number1 = 0;
    std::int32_t number2 = 1;
    std::uint32_t word1 = 0;

    void fields(auto&& f) { f(number1, number2, word1); }
    bool operator==(const TPICTLISTITEM&) const = default;
};
struct TDYNAMICITEM {
    std::int32_t number1 = 0;
    bool flag1 = false;
    double real1 = 0.0;
    double real2 = 0.0;
    std::uint8_t code1 = 4;

    void fields(auto&& f) { f(number1, flag1, real1, real2, code1); }
    bool operator==(const TDYNAMICITEM&) const = default;
};

struct TPICTBINITEM {
    std::int32_t number1 = 0;
    std::int32_t number2 = 0;
    std::string text1;

    void fields(auto&& f) { f(number1, number2, text1); }
    bool operator==(const TPICTBINITEM&) const = default;
};
struct TPICTDEVITEM {
    std::int32_t number1 = 0;
    std::string text1;

    void fields(auto&& f) { f(number1, text1); }
    bool operator==(const TPICTDEVITEM&) const = default;
};

} // namespace sqlrec32

namespace m::p {

using namespace krvu::sbutf8;
using messages::List;

struct COBJOPENPICTHEADER : COBJDESCRIPT {
    std::uint32_t orgID = 0;
    std::int32_t number1 = 500;
    std::int32_t number2 = 400;
    std::array<std::int32_t, 5> numbers3{};
    std::array<bool, 3> flags1{};
    std::array<std::int32_t, 2> numbers8{};
    std::uint32_t word1 = 0;
    BOUNDED_20 text1;
    std::uint8_t code1 = 0;
    std::uint32_t word2 = 0;
    std::uint32_t word3 = 0;
    std::uint8_t code2 = 3;
    BOUNDED_200 text2;
    std::array<std::int32_t, 2> numbers10{};
    std::array<std::uint8_t, 5> codes3{1, 6, 2, 0, 2};
    std::array<bool, 7> flags4{};
    std::array<bool, 6> flags11{true, true, true, true, true, true};
    std::uint8_t code8 = 1;
    std::int32_t number12 = 1;
    std::array<double, 9> reals{};
    std::int32_t number13 = 1;
    std::int32_t number14 = 2;
    std::array<std::uint32_t, 3> words4{};
    std::array<std::int32_t, 12> numbers15{};
    controlledblob::CBLOB blob;
    List<std::uint32_t> words;

    void leading(auto&& f) { f(words.count()); }
    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(orgID, number1, number2, numbers3, flags1, numbers8, word1, text1, code1, word2, word3, code2, text2, numbers10,
          codes3, flags4, flags11, code8, number12, reals, number13, number14, words4, numbers15, blob, words);
    }
    bool operator==(const COBJOPENPICTHEADER&) const = default;
};

template <class Element>
struct PictureList : CIDOBJECT {
    List<Element> entries;

    void leading(auto&& f) { f(entries.count()); }
    void fields(auto&& f) {
        CIDOBJECT::fields(f);
        f(entries);
    }
    bool operator==(const PictureList&) const = default;
};
struct CLISTOFDISPLAYDATA : PictureList<sqlrec32::TDISPLAYITEM> {
    bool operator==(const CLISTOFDISPLAYDATA&) const = default;
};
struct CLISTOFCONTROLDATA : PictureList<sqlrec32::TCONTROLDATA> {
    bool operator==(const CLISTOFCONTROLDATA&) const = default;
};
struct CLISTOFPALDATA : PictureList<sqlrec32::TPICTLISTITEM> {
    bool operator==(const CLISTOFPALDATA&) const = default;
};
struct CLISTOFBMPPALDATA : PictureList<sqlrec32::TPICTLISTITEM> {
    bool operator==(const CLISTOFBMPPALDATA&) const = default;
};
struct CLISTOFEXTPALDATA : PictureList<sqlrec32::TPICTLISTITEM> {
    bool operator==(const CLISTOFEXTPALDATA&) const = default;
};
struct CLISTOFSTYLEDATA : PictureList<sqlrec32::TPICTLISTITEM> {
    bool operator==(const CLISTOFSTYLEDATA&) const = default;
};
struct CLISTOFDYNAMICDATA : PictureList<sqlrec32::TDYNAMICITEM> {
    bool operator==(const CLISTOFDYNAMICDATA&) const = default;
};
struct CLISTOFBMPDATA : PictureList<sqlrec32::TPICTLISTITEM> {
    bool operator==(const CLISTOFBMPDATA&) const = default;
};
struct COBJOPENPICTUREDATABIN : PictureList<sqlrec32::TPICTBINITEM> {
    bool operator==(const COBJOPENPICTUREDATABIN&) const = default;
};

struct COBJOPENPRISTROJEDATABIN : CIDOBJECT {
    List<sqlrec32::TPICTDEVITEM> list1;
    List<sqlrec32::TPICTDEVITEM> list2;

    void leading(auto&& f) { f(list1.count(), list2.count()); }
    void fields(auto&& f) {
        CIDOBJECT::fields(f);
        f(list1, list2);
    }
    bool operator==(const COBJOPENPRISTROJEDATABIN&) const = default;
};

struct COBJOPENPICTALLDATA : CIDOBJECT {
    mess32::TOPENPARAMS graphicRef;
    bool flag1 = false;

    void fields(auto&& f) {
        CIDOBJECT::fields(f);
        f(graphicRef, flag1);
    }
    bool operator==(const COBJOPENPICTALLDATA&) const = default;
};
struct COBJOPENPICTEND : CIDOBJECT {
    bool operator==(const COBJOPENPICTEND&) const = default;
};

// A single control.
struct CPICTB1DLIVE : CMESSAGE {
    sqlrec32::TCONTROLDATA control;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(control);
    }
    bool operator==(const CPICTB1DLIVE&) const = default;
};

// The script of a picture. Unlike in other messages, each count comes directly before its list.
struct CEVENTDATA : CMESSAGE {
    std::uint32_t word1 = 0;
    List<sqlrec32::TLOCVARDEF> locVars;
    List<std::uint32_t> words;
    std::string text1;
    std::string text2;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word1, locVars.count(), locVars, words.count(), words, text1, text2);
    }
    bool operator==(const CEVENTDATA&) const = default;
};

} // namespace m::p
