// Messages about users who log on and off. This program can read and write them, but does not act on them.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "messages/core/list.h"
#include "messages/core/message.h"
#include "messages/records/shared_records.h"

namespace m {

// The answer to a logon.
struct CANSLOGON : CMESSAGE {
    static constexpr std::size_t console_flag = 7; // in `flags`: the answer to the logon of a console, not of a user

    struct Entry {
        krvu::sbutf8::BOUNDED_80 text;
        std::uint8_t byte = 0;
        std::int32_t integer_a = 0;
        std::int32_t integer_b = 0;
        std::uint32_t word = 0;
        std::int32_t integer_c = 0;

        void fields(auto&& f) { f(text, byte, integer_a, integer_b, word, integer_c); }
        bool operator==(const Entry&) const = default;
    };

    mess32::TRESULTCODE result = mess32::TRESULTCODE::OK;
    std::string result_text;
    std::uint32_t word_a = 0;
    krvu::sbutf8::BOUNDED_64 text_a;
    std::array<std::uint8_t, 12> block_a{};
    std::array<std::uint8_t, 16> block_b{};
    std::array<bool, 19> flags{};
    std::int32_t integer_a = 0;
    bool flag_a = false;
    krvu::sbutf8::BOUNDED_128 long_text;
    std::array<std::uint32_t, 11> words{};
    std::array<krvu::sbutf8::BOUNDED_64, 11> short_texts;
    std::array<krvu::sbutf8::BOUNDED_128, 11> long_texts;
    bool flag_b = false;
    std::int32_t integer_b = 1;
    std::string text_b;
    double real = 0.0;
    std::array<std::int32_t, 5> integers{};
    messages::List<Entry> entries;

    void leading(auto&& f) { f(entries.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(result, result_text, word_a, text_a, block_a, block_b, flags, integer_a, flag_a, long_text, words, short_texts,
          long_texts, flag_b, integer_b, text_b, real, integers, entries);
    }
    bool operator==(const CANSLOGON&) const = default;
};

struct CLOGONONHSMESS : CMESSAGE {
    bool with_word = false;
    std::uint32_t word = 0;
    bool flag = false; // instead of the word

    void leading(auto&& f) { f(with_word); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        if (with_word)
            f(word);
        else
            f(flag);
    }
    bool operator==(const CLOGONONHSMESS&) const = default;
};

struct CLOGOFFONHSMESS : CMESSAGE {
    std::uint32_t word_a = 0;
    std::uint32_t word_b = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(word_a, word_b);
    }
    bool operator==(const CLOGOFFONHSMESS&) const = default;
};

struct CLOGOFFMESS : CMESSAGE {
    bool operator==(const CLOGOFFMESS&) const = default;
};

struct CPASSWORDEXPIREDWARNING : CMESSAGE {
    std::int32_t integer = 0;

    void leading(auto&& f) { f(integer); }
    bool operator==(const CPASSWORDEXPIREDWARNING&) const = default;
};

struct CIMPERSONATE : CMESSAGE {
    krvu::sbutf8::BOUNDED_64 text;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(text);
    }
    bool operator==(const CIMPERSONATE&) const = default;
};

struct CIMPERSONATEANS : CMESSAGE {
    std::uint8_t result = 0;
    std::string text;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(result, text);
    }
    bool operator==(const CIMPERSONATEANS&) const = default;
};

} // namespace m
