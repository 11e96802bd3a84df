// The base class of everything that goes through the queues of the system. All message classes are derived from it.
#pragma once

#include <string_view>

namespace queue {

class CQUEUEITEM {
public:
    virtual ~CQUEUEITEM() = default;

    std::string_view Name() const { return "... Bas ..."; }
    bool Flag() const { return false; }

    // The base class has no fields in the stream.
    void fields(auto&&) {}
    bool operator==(const CQUEUEITEM&) const = default;
};

} // namespace queue
