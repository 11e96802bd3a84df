#include "client/dispatch/handlers.h"

#include <algorithm>
#include <typeindex>
#include <unordered_map>
#include <vector>

namespace client {

namespace {

std::unordered_map<std::type_index, std::vector<Handler>>& handlers() {
    static auto& table = *new std::unordered_map<std::type_index, std::vector<Handler>>;
    return table;
}

} // namespace

void Register_Handler(const std::type_info& message_class, Handler handler) {
    std::vector<Handler>& registered = handlers()[message_class];
    if (std::ranges::find(registered, handler) == registered.end()) registered.push_back(handler);
}

std::int32_t Call_Handlers(const m::CMESSAGE& message) {
    const auto found = handlers().find(typeid(message));
    if (found == handlers().end()) return 0;
    // A handler may register other handlers, even for the same class. Then the vector grows during this loop.
    const std::vector<Handler>& registered = found->second;
    std::int32_t called = 0;
    for (std::size_t i = 0; i < registered.size(); ++i, ++called) registered[i](message);
    return called;
}

} // namespace client
