#include "console/monitors/resource_watch.h"

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <ranges>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/checked.h"
#include "foundation/containers/keyed_table.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/letters/utf8_search.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/numbers/integer_literal.h"
#include "process/diagnostics/run_time_information.h"
#include "process/locks/locks.h"
#include "process/locks/watch_hooks.h"
#include "values/lines.h"

namespace resourcewatch_rtm {

namespace {

using number::image;
using resourcewatch::CRESOURCEDESCRIPTOR;
using Lines = std::vector<std::string>;

struct Resource {
    std::string type; // "CS", "EVENT", "MUTEX"
    std::unique_ptr<CRESOURCEDESCRIPTOR> descriptor;
};

std::atomic<std::uint64_t> Next_Serial = 1;

// Every lock of the process is registered here when it is created, and removed when it is deleted. So a thread that holds
// `Registry_Lock` must not take another lock.
struct Registry {
    synchro::TCRITICALSECTION Registry_Lock;
    gavltree::TTREE<std::uint64_t, Resource, "RESOURCEWATCH_RTM.PKGTREE"> resources;
};

Registry& registry() {
    static Registry& registry = *new Registry;
    return registry;
}

std::uint64_t Register(std::string_view type, std::unique_ptr<CRESOURCEDESCRIPTOR> descriptor) {
    const std::uint64_t serial = Next_Serial++;
    const synchro::Guard guard(registry().Registry_Lock);
    registry().resources.Insert(serial, {std::string(type), std::move(descriptor)});
    return serial;
}

void Unregister(std::uint64_t serial) {
    const synchro::Guard guard(registry().Registry_Lock);
    registry().resources.Delete(serial);
}

// Calls `visit(serial, resource)` for all resources of a type, or for all resources if the type is empty or "*".
void for_each(std::string_view type, auto&& visit) {
    const synchro::Guard guard(registry().Registry_Lock);
    for (const auto& [serial, resource] : registry().resources) {
        if (type.empty() || type == "*" || type == resource.type) visit(serial, resource);
    }
}

Lines info(std::string_view arguments) {
    std::map<std::string, std::uint32_t> counts;
    for_each(krvu::sfutf8::Trim(arguments), [&](std::uint64_t, const Resource& resource) { ++counts[resource.type]; });
    Lines lines;
    for (const auto& [type, count] : counts) lines.push_back(type + image(count));
    return lines;
}

// The arguments are a type, and the first and the last position in the list of resources of this type.
Lines list(std::string_view arguments) {
    Lines words;
    for (const auto word : std::views::split(arguments, ' ')) {
        if (!word.empty()) words.emplace_back(word.begin(), word.end());
    }
    words.resize(3);
    const std::int32_t first = integer_literal::whole(words[1]).value_or(1);
    const std::int32_t last = integer_literal::whole(words[2]).value_or(checked::add(first, 99));

    Lines lines;
    std::int64_t position = 0;
    for_each(words[0], [&](std::uint64_t serial, const Resource& resource) {
        if (++position < first || position > last) return;
        lines.push_back(image(position) + ";serialId=" + image(serial) + ";resType=" + resource.type + ";" +
                        resource.descriptor->Image());
    });
    return lines;
}

class CRTIP_RESOURCEWATCH final : public rti::CDMRTIPROCESS {
public:
    std::string Get_Name() const override { return "RTI:CRTIP_ResourceWatch"; }

    std::string Process_Command(std::string_view command) override {
        for (const std::string& line : answer(krvu::sfutf8::utils::To_Upper(command))) {
            cono::Put_Line(line, cono::Line_Kind::I);
        }
        return {};
    }

private:
    static Lines answer(std::string_view request) {
        if (request.starts_with("INFO")) return info(request.substr(4));
        if (request.starts_with("LIST")) return list(request.substr(4));
        return {"Usage: ", "  info <type>", "  list <type> <fromIndex> <toIndex>"};
    }
};

} // namespace

void Start() {
    synchro::Initialize(registry().Registry_Lock);
    resourcewatch::On_Register = &Register;
    resourcewatch::On_Unregister = &Unregister;
    rti::executive::Register(std::make_shared<CRTIP_RESOURCEWATCH>());
}

} // namespace resourcewatch_rtm
