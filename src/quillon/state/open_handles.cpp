#include "quillon/state/open_handles.h"

#include "quillon/state/handle_registry.h"

namespace utility {

TOPENHANDLE& OpenHandles::open(std::shared_ptr<TTRANSDETAIL> handle, std::uint64_t opening) {
    TOPENHANDLE entry;
    entry.opening = opening;
    const std::int32_t id = handle->id;
    entry.Det = std::move(handle);
    TOPENHANDLE& opened = handles_.insert_or_assign(id, std::move(entry)).first->second;
    count_ = static_cast<std::int32_t>(handles_.size());
    return opened;
}

TOPENHANDLE* OpenHandles::find(std::int32_t id) {
    const auto found = handles_.find(id);
    return found == handles_.end() ? nullptr : &found->second;
}

void OpenHandles::close(std::int32_t id) {
    handles_.erase(id);
    count_ = static_cast<std::int32_t>(handles_.size());
}

void OpenHandles::close_all() {
    handles_.clear();
    count_ = 0;
}

} // namespace utility
