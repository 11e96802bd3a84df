// For the files that give the words of database_words.h their meaning: what the names in a line stand for.
#pragma once

#include <cstdint>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "tests/kernel/words/database_words.h"

namespace stand_in {

struct Named {
    std::int32_t number = 0;
    // Of a structure, and of tables and handles that have its rows:
    std::uint32_t structure = 0;
    std::vector<global::TUNIVALKIND> kinds{};
    std::uint32_t table = 0; // of a handle

    std::uint32_t id() const { return static_cast<std::uint32_t>(number); }
};

struct DatabaseWords::Names {
    Kernel& kernel;
    std::map<std::string, Named> all{};
    m::db::TOWNER owner{};

    const Named& find(const std::string& name) const {
        const auto found = all.find(name);
        if (found == all.end()) throw std::runtime_error("nothing has the name " + name);
        return found->second;
    }
    // The object to define: a known name keeps its number.
    Named& defined(const std::string& name) {
        Named& object = all[name];
        if (object.number == 0) object.number = next_request();
        return object;
    }
};
using Names = DatabaseWords::Names;

// The object of PLANT@t, and the transaction's number.
const Named& object(const Names& names, std::string name, std::int32_t& transaction);

Reply reply_of(const Answer& answer);

struct DatabaseWord {
    std::string_view name;
    Reply (*run)(Names& names, std::string arguments);
};

} // namespace stand_in
