// The operations of configuration tools and operators on objects: open, edit, create, rename, copy and delete them.
//
// This program can read and write these messages, but does not act on them. The number in a field's name is its position in the
// message.
#pragma once

#include "messages/m-o/notices.h"
#include "messages/m/roots.h"

namespace mess32 {

// Names an object, or the object that is to be created from it.
struct TOBJREQUEST {
    std::uint32_t object_id = 0;
    BOUNDED_64 object_name;
    std::uint8_t code_3 = 0;
    std::uint32_t word_4 = 0;
    IdText text_5{""};

    void fields(auto&& f) { f(object_id, object_name, code_3, word_4, text_5); }
    bool operator==(const TOBJREQUEST&) const = default;
};

} // namespace mess32

namespace m::o {

using namespace krvu::sbutf8;

struct COBJOPENSPEC : CMESSAGE {
    mess32::TOBJOPENSPEC spec;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(spec);
    }
    bool operator==(const COBJOPENSPEC&) const = default;
};

struct COBJOPENEXTRA : CMESSAGE {
    std::uint32_t object_id = 0;
    global::TOBJECTTYPE object_type = global::TOBJECTTYPE::ALL_TYPES;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, object_type);
    }
    bool operator==(const COBJOPENEXTRA&) const = default;
};

struct COBJAPPMODALOPENINFO : CMESSAGE {
    bool flag = false;
    std::array<std::string, 3> texts;

    void leading(auto&& f) { f(flag); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(texts);
    }
    bool operator==(const COBJAPPMODALOPENINFO&) const = default;
};

struct COBJEDIT : CMESSAGE {
    std::uint32_t object_id = 0;
    std::array<bool, 2> flags_2{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, flags_2);
    }
    bool operator==(const COBJEDIT&) const = default;
};

struct COBJIMPORT : ObjectMessage {
    bool operator==(const COBJIMPORT&) const = default;
};

struct COBJCREATENEW : CMESSAGE {
    mess32::TOBJREQUEST object;
    mess32::IdText text_6;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object, text_6);
    }
    bool operator==(const COBJCREATENEW&) const = default;
};

struct COBJCHANGEDEF : CMESSAGE {
    mess32::TOBJREQUEST object;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object);
    }
    bool operator==(const COBJCHANGEDEF&) const = default;
};

struct COBJSAVEAS : CMESSAGE {
    mess32::TOBJREQUEST object;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object);
    }
    bool operator==(const COBJSAVEAS&) const = default;
};

struct COBJECTRENAME : CMESSAGE {
    std::uint32_t object_id = 0;
    BOUNDED_64 new_name;
    double time = 0.0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, new_name, time);
    }
    bool operator==(const COBJECTRENAME&) const = default;
};

struct COBJECTDELETEONSBS : COBJECTDELETE {
    std::uint8_t code_2 = 0;
    double time = 0.0;

    void fields(auto&& f) {
        COBJECTDELETE::fields(f);
        f(code_2, time);
    }
    bool operator==(const COBJECTDELETEONSBS&) const = default;
};

struct COBJECTCLOSEANS : CMESSAGE {
    bool operator==(const COBJECTCLOSEANS&) const = default;
};

struct CCOPYOBJECT : CMESSAGE {
    std::uint32_t object_id = 0;
    BOUNDED_64 new_name;
    std::uint32_t target_id = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, new_name, target_id);
    }
    bool operator==(const CCOPYOBJECT&) const = default;
};

struct CCOPYOBJECTHS : CMESSAGE {
    std::uint32_t object_id = 0;
    BOUNDED_64 new_name;
    std::uint32_t target_id = 0;
    std::array<double, 2> reals_4{};
    mess32::IdText text_6;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, new_name, target_id, reals_4, text_6);
    }
    bool operator==(const CCOPYOBJECTHS&) const = default;
};

struct CCOPYOBJECTANS : ObjectMessage {
    bool operator==(const CCOPYOBJECTANS&) const = default;
};

// Changes the size of an array.
struct CREDIM : CMESSAGE {
    std::uint32_t object_id = 0;
    std::array<std::int32_t, 2> bounds{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, bounds);
    }
    bool operator==(const CREDIM&) const = default;
};

void register_objects();

} // namespace m::o
