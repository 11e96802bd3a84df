#include "streams/connection/patience.h"

#include <mutex>
#include <string>
#include <utility>

#include "foundation/text/numbers/image.h"
#include "process/threads/periodic_actions.h"
#include "values/lines.h"

namespace ipc {

using t3streamchain::Stream_Chain;

struct Patience::Watch {
    explicit Watch(const Stream_Chain* watched) : chain(watched) {}
    std::mutex lock; // guards what follows
    const Stream_Chain* chain;
    bool is_over = false;
};

struct Patience::Look final : periodic_actions::CPACTION {
    Look(std::shared_ptr<Watch> its_watch, std::string its_connection, std::chrono::seconds its_limit)
        : watch(std::move(its_watch)), connection(std::move(its_connection)), limit(its_limit) {}

    bool Execute() override {
        {
            const std::scoped_lock guard(watch->lock);
            if (!watch->chain) return true;
            if (std::chrono::steady_clock::now() < start + limit) return false;
            watch->is_over = true;
            watch->chain->Abort();
        }
        cono::Put_Line("Connection to '" + connection + "' failed. Reason: No answer for" + number::image(limit.count()) +
                           " seconds.",
                       cono::Line_Kind::E);
        return true;
    }

    const std::shared_ptr<Watch> watch;
    const std::string connection;
    const std::chrono::seconds limit;
    const std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
};

Patience::Patience(const Stream_Chain& chain, std::chrono::seconds limit) : watch_(std::make_shared<Watch>(&chain)) {
    periodic_actions::Add(std::make_unique<Look>(watch_, chain.Description(), limit));
}

bool Patience::has_ended() {
    const std::scoped_lock guard(watch_->lock);
    watch_->chain = nullptr;
    return watch_->is_over;
}

} // namespace ipc
