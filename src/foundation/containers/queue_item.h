// The root of everything that travels through the system's queues: all message classes descend from it.
#pragma once

#include <string_view>

namespace queue {

class CQUEUEITEM {
public:
    virtual ~CQUEUEITEM() = default;

    std::string_view Name() const { return "... Bas ..."; }
    bool Flag() const { return false; }

    // The root's part of every message's stream form is empty.
    void fields(auto&&) {}
    bool operator==(const CQUEUEITEM&) const = default;
};

} // namespace queue
