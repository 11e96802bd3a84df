// The base class of the older byte sources. It only has the name of the source.
#pragma once

#include <string>
#include <string_view>

namespace inputstream {

class CINPUTSTREAM {
public:
    virtual ~CINPUTSTREAM() = default;
    const std::string& Name() const { return name_; }
    void Set_Name(std::string_view name) { name_ = name; }

protected:
    CINPUTSTREAM() = default;

private:
    std::string name_;
};

} // namespace inputstream
