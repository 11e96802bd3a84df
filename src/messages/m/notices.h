// Small messages between the kernel and other processes. This program can read and write them, but does not act on them.
#pragma once

#include <cstdint>
#include <string>

#include "messages/core/list.h"
#include "messages/core/message.h"
#include "messages/records/shared_records.h"

namespace m {

struct CSENDALLVALUE : CMESSAGE {
    bool operator==(const CSENDALLVALUE&) const = default;
};

struct CSENDALLCHILDVALUE : CMESSAGE {
    bool operator==(const CSENDALLCHILDVALUE&) const = default;
};

struct CALLCHILDVALUEDONE : CMESSAGE {
    bool operator==(const CALLCHILDVALUEDONE&) const = default;
};

struct CSYNCHRORQ : CMESSAGE {
    krvu::sbutf8::BOUNDED_80 text;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(text);
    }
    bool operator==(const CSYNCHRORQ&) const = default;
};

struct CSYNCHRODONE : CMESSAGE {
    bool flag = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(flag);
    }
    bool operator==(const CSYNCHRODONE&) const = default;
};

struct CPREPAREFORSUSPENDRQ : CMESSAGE {
    bool operator==(const CPREPAREFORSUSPENDRQ&) const = default;
};

struct CPREPAREFORSUSPENDANS : CMESSAGE {
    bool operator==(const CPREPAREFORSUSPENDANS&) const = default;
};

struct CBROADCASTMSG : CMESSAGE {
    std::uint8_t byte = 0;
    krvu::sbutf8::BOUNDED_80 text;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(byte, text);
    }
    bool operator==(const CBROADCASTMSG&) const = default;
};

struct CBROADCASTKERNELSTOPWARNINGMSG : CMESSAGE {
    std::uint8_t byte = 0;
    double real = 0.0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(byte, real);
    }
    bool operator==(const CBROADCASTKERNELSTOPWARNINGMSG&) const = default;
};

struct CBROADCASTARCHIVEDISKUSAGEWARNINGMSG : CMESSAGE {
    std::string text;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(text);
    }
    bool operator==(const CBROADCASTARCHIVEDISKUSAGEWARNINGMSG&) const = default;
};

struct CKV_ARR_MSG : CMESSAGE {
    struct Entry {
        krvu::sbutf8::BOUNDED_200 long_text;
        krvu::sbutf8::BOUNDED_32 short_text;

        void fields(auto&& f) { f(long_text, short_text); }
        bool operator==(const Entry&) const = default;
    };

    std::uint32_t word = 0;
    messages::List<Entry> entries;

    void leading(auto&& f) { f(entries.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word, entries);
    }
    bool operator==(const CKV_ARR_MSG&) const = default;
};

struct CTRANSINFODESC : CMESSAGE {
    messages::SizedText text;

    void leading(auto&& f) { f(text.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(text);
    }
    bool operator==(const CTRANSINFODESC&) const = default;
};

struct CTRANSINFOTRACEBACK : CMESSAGE {
    messages::SizedText text;

    void leading(auto&& f) { f(text.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(text);
    }
    bool operator==(const CTRANSINFOTRACEBACK&) const = default;
};

struct COBJGROUPMEMBERSHIP : CMESSAGE {
    std::uint32_t word = 0;
    messages::List<std::uint32_t> words;
    double real = 0.0;

    void leading(auto&& f) { f(words.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word, words, real);
    }
    bool operator==(const COBJGROUPMEMBERSHIP&) const = default;
};

} // namespace m
