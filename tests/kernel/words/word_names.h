// The objects, handles and transactions that the names in a text command stand for. Only for the files that implement the
// commands of database_words.h.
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
    // For structures, and for tables and handles whose rows have this structure:
    std::uint32_t structure = 0;
    std::vector<global::TUNIVALKIND> kinds{};
    std::uint32_t table = 0; // only for handles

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
    // Returns the object that is being defined. A name that exists keeps its number.
    Named& defined(const std::string& name) {
        Named& object = all[name];
        if (object.number == 0) object.number = next_request();
        return object;
    }
};
using Names = DatabaseWords::Names;

// Finds an object by a name that may include a transaction, as in PLANT@t, and sets `transaction` to that one's number.
const Named& object(const Names& names, std::string name, std::int32_t& transaction);

Reply reply_of(const Answer& answer);

struct DatabaseWord {
    std::string_view name;
    Reply (*run)(Names& names, std::string arguments);
};

} // namespace stand_in
