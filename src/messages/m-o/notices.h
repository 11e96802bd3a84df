// The messages between this program and the kernel about objects: opened, refused, changed, deleted, closed.
#pragma once

#include "messages/m/roots.h"

namespace m::o {

using namespace krvu::sbutf8;
using global::TACCESS;

// Asks for all object definitions. After the last one, the kernel sends CITISALLMSG.
struct CSENDCHILDRENMSG : CMESSAGE {
    bool operator==(const CSENDCHILDRENMSG&) const = default;
};
struct CITISALLMSG : CMESSAGE {
    bool operator==(const CITISALLMSG&) const = default;
};

struct CNEWSTATUS : CMESSAGE {
    static constexpr std::uint8_t withdrawn = 2;

    std::uint32_t object_id = 0;
    std::uint32_t word_2 = 0;
    std::uint8_t new_status = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id, word_2, new_status);
    }
    bool operator==(const CNEWSTATUS&) const = default;
};

struct COBJECTDELETE : CMESSAGE {
    std::uint32_t object_id = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object_id);
    }
    bool operator==(const COBJECTDELETE&) const = default;
};

struct COBJECTCLOSE : CMESSAGE {
    std::uint32_t ObjID = 0;
    std::uint32_t word_2 = 0;
    TACCESS access = TACCESS::NOACCESS;
    std::int32_t number_4 = 0;
    bool flag_5 = true;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(ObjID, word_2, access, number_4, flag_5);
    }
    bool operator==(const COBJECTCLOSE&) const = default;
};

struct CPROCESCTRLMSG : CMESSAGE {
    static constexpr std::uint8_t end_process = 3;

    std::uint32_t word_1 = 0;
    std::uint8_t command = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word_1, command);
    }
    bool operator==(const CPROCESCTRLMSG&) const = default;
};

// Asks to open an object; answered with COBJOPENRESP or CERRCODERESP.
struct COBJOPENSTD : CMESSAGE {
    std::uint32_t Id = 0; // 0: by its name
    BOUNDED_64 object_name;
    std::uint32_t word_3 = 0;
    std::uint8_t access_mode = 1;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(Id, object_name, word_3, access_mode);
    }
    bool operator==(const COBJOPENSTD&) const = default;
};

struct COBJOPENRESP : CMESSAGE {
    mess32::TOBJBASEINFO object;
    std::uint8_t access_mode = 1; // 2: the object may be edited
    bool flag = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(object, access_mode, flag);
    }
    bool operator==(const COBJOPENRESP&) const = default;
};

struct CERRCODERESP : CMESSAGE {
    std::uint32_t ObjID = 0;
    BOUNDED_64 object_name;
    mess32::TRESULTCODE Error = mess32::TRESULTCODE::OK;
    std::string text;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(ObjID, object_name, Error, text);
    }
    bool operator==(const CERRCODERESP&) const = default;
};

void register_notices();

} // namespace m::o
