#include "client/dispatch/channel_handlers.h"

#include <vector>

namespace unicomdisp {

namespace {

struct Entry {
    const std::type_info* message_class;
    Handler handler;
};

std::vector<Entry>& entries() {
    static std::vector<Entry>& table = *new std::vector<Entry>;
    return table;
}

} // namespace

void Register(const std::type_info& message_class, Handler handler) {
    if (entries().size() == most_handlers) throw errors::PROGRAM_ERROR("the table of channel handlers is full");
    entries().push_back({&message_class, handler});
}

std::int32_t Dispatch(const unicom::TCOMCHANNELHANDLE& channel, const m::CMESSAGE& message, std::int32_t option) {
    std::int32_t called = 0;
    for (const Entry& entry : entries()) {
        if (*entry.message_class != typeid(message)) continue;
        entry.handler(channel, message, option);
        ++called;
    }
    return called;
}

} // namespace unicomdisp
