#include "streams/dualtcpip/watchdog.h"

#include <utility>

#include "process/threads/periodic_actions.h"
#include "streams/dualtcpip/diagnostics.h"
#include "streams/dualtcpip/shared_stream.h"

namespace t3iostream_dualtcpip {

using enum TCHANNELSTATE;

Verdict judge(const Watched& stream, const Times& times) {
    Verdict verdict{stream.state};
    for (const TCHANNELID channel : both_channels) {
        if (!is_up(stream.state[channel])) continue;
        verdict.shut_down[channel] = stream.silence[channel] > times.shutdown;
        if (!stream.closing) verdict.state[channel] = stream.silence[channel] > times.silence ? CHSTIMEOUT : CHSCONNECTED;
    }
    const TCHANNELID spare = other(stream.write_channel);
    if (stream.closing || verdict.state[spare] != CHSCONNECTED) return verdict;
    if (verdict.state[stream.write_channel] == CHSTIMEOUT) {
        verdict.switch_reason = "timeout";
    } else if (spare == stream.preferred) {
        verdict.switch_reason = "preferred channel";
    }
    return verdict;
}

class TPA_WD final : public periodic_actions::CPACTION {
public:
    explicit TPA_WD(std::shared_ptr<TSTREAM> stream) : stream_(std::move(stream)) {}

    bool Execute() override try {
        if (stream_->watch()) return false;
        trace("TWD_Task finished.");
        return true;
    } catch (...) {
        report_crash("TWD_Task", " exception!");
        return false;
    }

private:
    const std::shared_ptr<TSTREAM> stream_;
};

void start_watchdog(std::shared_ptr<TSTREAM> stream) { periodic_actions::Add(std::make_unique<TPA_WD>(std::move(stream))); }

} // namespace t3iostream_dualtcpip
