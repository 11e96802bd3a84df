#include "quillon/state/parameters.h"

#include <algorithm>
#include <optional>

#include "console/monitors/database_trace.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/letters/utf8.h"
#include "process/texts/text_fields.h"

namespace utility {

namespace {

struct Item {
    std::string_view key;
    std::optional<std::string_view> value; // none: a switch
};

template <class Visit>
void for_each_item(std::string_view text, Visit&& visit) {
    while (!text.empty()) {
        const std::string_view item = text.substr(0, text.find(';'));
        text.remove_prefix(std::min(item.size() + 1, text.size()));
        const std::size_t equals = item.find('=');
        if (equals == item.npos) {
            visit(Item{item, std::nullopt});
        } else {
            visit(Item{item.substr(0, equals), item.substr(equals + 1)});
        }
    }
}

// A key that is not valid text is treated as an unknown key. It may be the rest of a password that contains a ";", so it must
// not be converted: the report about an invalid text would show it.
std::string upper_case(std::string_view key) {
    return krvu::sfutf8::Is_Valid(key) ? krvu::sfutf8::utils::To_Upper(key) : std::string();
}

struct Number {
    std::string_view key;
    std::int32_t TDB_PARAMS::*field;
};
struct Switch {
    std::string_view key;
    bool TDB_PARAMS::*field;
};

constexpr Number of_connections[] = {
    {"CLOSE", &TDB_PARAMS::CLOSE}, {"MR", &TDB_PARAMS::MR}, {"EO", &TDB_PARAMS::EO}, {"LO", &TDB_PARAMS::LO}};
constexpr Number of_databases[] = {{"PRE", &TDB_PARAMS::PRE}, {"MAX", &TDB_PARAMS::MAX}, {"LS", &TDB_PARAMS::LS},
                                   {"NTC", &TDB_PARAMS::NTC}, {"BRC", &TDB_PARAMS::BRC}, {"WDC", &TDB_PARAMS::WDC}};
constexpr Switch switches[] = {{"DEBUG", &TDB_PARAMS::DEBUG}, {"OFF", &TDB_PARAMS::OFF}};

void take_number(std::span<const Number> numbers, std::string_view key, std::string_view value, TDB_PARAMS& parameters) {
    const auto known = std::ranges::find(numbers, key, &Number::key);
    if (known != numbers.end()) parameters.*known->field = strutils::Integer_Or_Default(value, 0);
}

void take_switch(std::string_view key, TDB_PARAMS& parameters) {
    const auto known = std::ranges::find(switches, key, &Switch::key);
    if (known != std::end(switches)) parameters.*known->field = true;
}

void apply_bounds(TDB_PARAMS& parameters) {
    if (parameters.MR <= 0) parameters.MR = default_row_limit;
    for (std::int32_t* const each : {&parameters.LS, &parameters.EO, &parameters.LO}) *each = std::max(*each, 0);
}

std::int32_t pool_size(std::int32_t most_connections) { return most_connections <= 0 ? 5 : std::max(most_connections / 4, 1); }

} // namespace

TDB_PARAMS Parse_Db_Params(std::string_view text) {
    constexpr std::size_t longest = 30;
    TDB_PARAMS parameters;
    parameters.DEBUG = qln_trace::Sql_Connect_On();
    for_each_item(text, [&](const Item& item) {
        const std::string key = upper_case(krvu::sfutf8::Cut_To_Length(item.key, longest));
        if (!item.value) return take_switch(key, parameters);
        const std::string value = krvu::sfutf8::Cut_To_Length(*item.value, longest);
        take_number(of_connections, key, value, parameters);
        take_number(of_databases, key, value, parameters);
    });
    apply_bounds(parameters);
    if (parameters.NTC <= 0) parameters.NTC = pool_size(parameters.MAX);
    return parameters;
}

TCONNECT_OPTIONS Parse_Connect_String(std::string_view text) {
    using krvu::sbutf8::BOUNDED_32;
    TCONNECT_OPTIONS options;
    options.parameters.CLOSE = 10;
    for_each_item(text, [&](const Item& item) {
        const std::string key = upper_case(BOUNDED_32(item.key));
        if (!item.value) {
            if (key == "ACD") options.AutoCommit = false;
            return take_switch(key, options.parameters);
        }
        const BOUNDED_32 value(*item.value);
        if (key == "DSN") options.login.data_source = value;
        if (key == "UID") options.login.user = value;
        if (key == "PWD") options.login.password = value;
        if (key == "TIM") options.TIM = std::max(strutils::Integer_Or_Default(value, 0), 0);
        take_number(of_connections, key, value, options.parameters);
    });
    apply_bounds(options.parameters);
    return options;
}

std::string Masked_Connect_String(std::string_view text) {
    std::string masked;
    for_each_item(text, [&](const Item& item) {
        if (!masked.empty()) masked += ';';
        masked += item.key;
        if (!item.value) return;
        // With blanks around it, the key is unknown, but its value may still be a password.
        const bool is_secret = upper_case(strutils::Remove_Blanks(item.key)) == "PWD";
        masked += '=';
        masked += is_secret ? "***" : *item.value;
    });
    return masked;
}

} // namespace utility
