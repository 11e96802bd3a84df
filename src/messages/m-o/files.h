// Files that are sent between processes. Their data can be any bytes, and is sent as a text.
//
// This program can read and write these messages, but does not act on them. The number in a field's name is its position in the
// message.
#pragma once

#include "messages/m/roots.h"

namespace m::o {

using namespace krvu::sbutf8;

struct CGETFILE : CMESSAGE {
    std::int32_t number_1 = 0;
    std::string file_name;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(number_1, file_name);
    }
    bool operator==(const CGETFILE&) const = default;
};

struct CGETFILEANS : CMESSAGE {
    std::array<std::int32_t, 2> numbers_1{};
    std::string data;
    bool flag_4 = false;
    std::array<double, 2> reals_5{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(numbers_1, data, flag_4, reals_5);
    }
    bool operator==(const CGETFILEANS&) const = default;
};

struct CSERVERSETFILEBEGIN : CMESSAGE {
    std::string file_name;
    std::array<double, 2> reals_2{};

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(file_name, reals_2);
    }
    bool operator==(const CSERVERSETFILEBEGIN&) const = default;
};

struct CSERVERSETFILEDATA : CMESSAGE {
    std::string data;
    bool flag_2 = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(data, flag_2);
    }
    bool operator==(const CSERVERSETFILEDATA&) const = default;
};

struct CSERVERSETFILEDATAANS : CMESSAGE {
    bool flag = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(flag);
    }
    bool operator==(const CSERVERSETFILEDATAANS&) const = default;
};

struct CSETEXPSUBDIRONSBS : CMESSAGE {
    std::uint32_t word_1 = 0;
    std::string subdirectory;
    double real_3 = 0.0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word_1, subdirectory, real_3);
    }
    bool operator==(const CSETEXPSUBDIRONSBS&) const = default;
};

void register_files();

} // namespace m::o
