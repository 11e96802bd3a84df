// Colours, palettes, bitmaps and styles of the operators' pictures.
//
// This program can read and write these messages, but does not act on them.
#pragma once

#include "base/enumeration.h"
#include "messages/core/list.h"
#include "messages/m/roots.h"

namespace sqlrec32 {

// The entries of an ordinary, a bitmap and an extended palette.
struct TPALETTEDATA {
    std::int32_t number1 = 1;
    BOUNDED_80 text;
    std::uint8_t code1 = 1;
    std::array<std::int32_t, 15> numbers{-1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1};
    std::uint8_t code2 = 0;

    void fields(auto&& f) { f(number1, text, code1, numbers, code2); }
    bool operator==(const TPALETTEDATA&) const = default;
};
struct TBMPPALDATA {
    std::int32_t number1 = 1;
    BOUNDED_80 text;
    std::uint8_t code1 = 1;
    std::array<std::int32_t, 3> numbers{-1, -1, -1};
    std::uint8_t code2 = 0;
    std::array<std::uint32_t, 10> words{};

    void fields(auto&& f) { f(number1, text, code1, numbers, code2, words); }
    bool operator==(const TBMPPALDATA&) const = default;
};
struct TEXTPALDATA {
    std::int32_t number1 = 1;
    BOUNDED_80 text;
    std::uint8_t code1 = 2;
    std::array<std::int32_t, 3> numbers{-1, -1, 1};
    std::uint8_t code2 = 1;

    void fields(auto&& f) { f(number1, text, code1, numbers, code2); }
    bool operator==(const TEXTPALDATA&) const = default;
};

} // namespace sqlrec32

namespace m::ps {

using namespace krvu::sbutf8;
using messages::List;

using ColourTable = std::array<std::uint32_t, 1280>;

ENUMERATION(TCOLORTABLEACTION, std::uint8_t, CTEDIT, CTCLOSE, CTREAD, CTLOCK)

struct CCOLORTABLEACTION : CMESSAGE {
    TCOLORTABLEACTION action = TCOLORTABLEACTION::CTEDIT;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(action);
    }
    bool operator==(const CCOLORTABLEACTION&) const = default;
};

struct CCOLORTABLE : CMESSAGE {
    ColourTable colours{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(colours);
    }
    bool operator==(const CCOLORTABLE&) const = default;
};

struct CGETCOLORPALETTE : CMESSAGE {
    bool operator==(const CGETCOLORPALETTE&) const = default;
};
struct CCOLORPALETTE : COBJDESCRIPT {
    ColourTable colours{};

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(colours);
    }
    bool operator==(const CCOLORPALETTE&) const = default;
};

// A bitmap with its bytes.
struct CPICBITMAPDATA : CMESSAGE {
    BOUNDED_20 text1;
    std::uint32_t word1 = 0;
    BOUNDED_64 ObjName;
    double real1 = 0.0;
    messages::SizedBytes data;

    void leading(auto&& f) { f(data.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(text1, word1, ObjName, real1, data);
    }
    bool operator==(const CPICBITMAPDATA&) const = default;
};

struct TBITMAPENTRY {
    std::uint32_t word1 = 0;
    BOUNDED_64 text1;
    std::uint64_t longWord1 = 0;
    double real1 = 0.0;

    void fields(auto&& f) { f(word1, text1, longWord1, real1); }
    bool operator==(const TBITMAPENTRY&) const = default;
};

// The bitmaps of a directory.
struct CBITMAPSYNCHRO : CMESSAGE {
    bool flag1 = false;
    BOUNDED_20 dir;
    List<TBITMAPENTRY> entries;

    void leading(auto&& f) { f(entries.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(flag1, dir, entries);
    }
    bool operator==(const CBITMAPSYNCHRO&) const = default;
};

struct CAUTOCONFIGBMP : CMESSAGE {
    bool operator==(const CAUTOCONFIGBMP&) const = default;
};

struct CGETSTYLEDEFDATA : CMESSAGE {
    bool operator==(const CGETSTYLEDEFDATA&) const = default;
};
struct CSTYLEDEFDATA : COBJDESCRIPT {
    BOUNDED_50 styleText;
    std::int32_t number1 = 10;
    std::int32_t number2 = 10;
    std::array<bool, 4> flags{};
    std::int32_t number3 = 0;

    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(styleText, number1, number2, flags, number3);
    }
    bool operator==(const CSTYLEDEFDATA&) const = default;
};

struct CGETALLPALDEFDATA : CMESSAGE {
    bool operator==(const CGETALLPALDEFDATA&) const = default;
};
template <class Entry>
struct PaletteDefinition : COBJDESCRIPT {
    std::uint32_t paletteWord = 0;
    List<Entry> entries;

    void leading(auto&& f) { f(entries.count()); }
    void fields(auto&& f) {
        COBJDESCRIPT::fields(f);
        f(paletteWord, entries);
    }
    bool operator==(const PaletteDefinition&) const = default;
};
struct CPALETTE : PaletteDefinition<sqlrec32::TPALETTEDATA> {
    bool operator==(const CPALETTE&) const = default;
};
struct CBMPPAL : PaletteDefinition<sqlrec32::TBMPPALDATA> {
    bool operator==(const CBMPPAL&) const = default;
};
struct CEXTPAL : PaletteDefinition<sqlrec32::TEXTPALDATA> {
    bool operator==(const CEXTPAL&) const = default;
};

} // namespace m::ps
