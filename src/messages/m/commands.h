// Text commands of users' tools, and the answers that contain more than the outcome.
#pragma once

#include <string>

#include "messages/m/roots.h"

namespace m {

// A command line for the process; answered with CTRANSANSWER.
struct CCOMMANDMESS : CUSERMESS {
    std::string command;

    void fields(auto&& f) {
        CUSERMESS::fields(f);
        f(command);
    }
    bool operator==(const CCOMMANDMESS&) const = default;
};

// Switches debug categories.
struct CSETDEBUGINFO : CUSERMESS {
    std::string settings;

    void fields(auto&& f) {
        CUSERMESS::fields(f);
        f(settings);
    }
    bool operator==(const CSETDEBUGINFO&) const = default;
};

struct CTRANSANSWER : CTRANSSTATUS {
    std::string answer;

    void fields(auto&& f) {
        CTRANSSTATUS::fields(f);
        f(answer);
    }
    bool operator==(const CTRANSANSWER&) const = default;
};

struct CTRANSENDWITHUNIVAL : CTRANSSTATUS {
    global::TUNIVAL value;

    void fields(auto&& f) {
        CTRANSSTATUS::fields(f);
        f(value);
    }
    bool operator==(const CTRANSENDWITHUNIVAL&) const = default;
};

} // namespace m
