#include "streams/dualtcpip/diagnostics.h"

#include <cmath>
#include <mutex>
#include <optional>
#include <random>
#include <utility>

#include "foundation/text/numbers/image.h"
#include "platform/thread.h"
#include "process/diagnostics/assertions.h"
#include "process/diagnostics/debug_categories.h"
#include "process/threads/periodic_actions.h"
#include "streams/dualtcpip/shared_stream.h"
#include "values/lines.h"

namespace t3iostream_dualtcpip {

using cono::Line_Kind;

namespace {

std::int32_t trace_category = 0;
std::int32_t debug_category = 0;

void put(std::string_view text, Line_Kind kind) { cono::Put_Line("DualTCPIP::" + std::string(text), kind); }

class Generator {
public:
    std::uint32_t next() {
        const std::scoped_lock guard(lock_);
        return static_cast<std::uint32_t>(engine_());
    }

private:
    std::mutex lock_;
    std::mt19937 engine_;
};

bool Random_Bit() {
    static Generator& generator = *new Generator;
    return generator.next() % 2 != 0;
}

void banner(std::string_view action, TCHANNELID channel) {
    const std::string rule(54, '#');
    const std::string text = "### TDebug_Task ***  " + std::string(action) + " =" + image(channel);
    for (const std::string& line : {std::string(), rule, text, rule, std::string()}) put(line, Line_Kind::D);
}

} // namespace

void Unit_Start() {
    debug_category = debuginfo::Register("TEST.TRANSPORT.DUALTCPIP_RUNDEBUG");
    trace_category = debuginfo::Register("DBG.TRANSPORT.DUALTCPIP");
}

std::uint32_t Random_Sequence() {
    static Generator& generator = *new Generator;
    return generator.next();
}

std::string image(TCHANNELID channel) { return channel == TCHANNELID::CHANNEL_A ? "CHANNEL_A" : "CHANNEL_B"; }

void trace(std::string_view text) {
    if (debuginfo::Is_On(trace_category)) put(text, Line_Kind::D);
}

void trace(TCHANNELID channel, std::string_view text) { trace(" channel =" + image(channel) + std::string(text)); }

void report_crash(std::string_view task, std::string_view text) {
    put(std::string(task) + std::string(text), Line_Kind::E);
    put(assertutils::information(assertutils::occurrence()), Line_Kind::E);
    platform::report_escape("DStream.DualTcpIp." + std::string(task));
}

// --- statistics

class CRTIP_DUALTCPIP final : public rti::CDMRTIPROCESS {
public:
    explicit CRTIP_DUALTCPIP(std::weak_ptr<TSTREAM> stream) : stream_(std::move(stream)) {}

    std::string Get_Name() const override { return "DualTCPIP::"; }

    std::string Process_Command(std::string_view command) override {
        const std::shared_ptr<TSTREAM> stream = stream_.lock();
        if (!stream) return {};
        if (command.starts_with("stats_show")) {
            put("RTI::STATS_SHOW:  " + text_of(stream->statistics()), Line_Kind::I);
        } else if (command.starts_with("stats_reset")) {
            stream->reset_statistics();
            put("RTI::STATS_RESET:", Line_Kind::I);
        } else {
            put("RTI:: Unknown command.", Line_Kind::E);
        }
        return {};
    }

private:
    static std::string text_of(const TSTREAM::Statistics& total) {
        if (total.blocks <= 0) return "no blocks yet.";
        const long average = std::lround(static_cast<float>(total.size) / static_cast<float>(total.blocks));
        return "Total blocks =" + number::image(total.blocks) + " Total size =" + number::image(total.size) +
               " Avg block size =" + number::image(average);
    }

    const std::weak_ptr<TSTREAM> stream_;
};

std::shared_ptr<rti::CDMRTIPROCESS> make_statistics_object(std::weak_ptr<TSTREAM> stream) {
    return std::make_shared<CRTIP_DUALTCPIP>(std::move(stream));
}

// --- faults on purpose

// `Execute` is called once a second.
class TDebug_Task final : public periodic_actions::CPACTION {
public:
    explicit TDebug_Task(std::shared_ptr<TSTREAM> stream) : stream_(std::move(stream)) {}

    bool Execute() override try {
        if (stream_->is_closing()) return true;
        if (--seconds_left_ == 0) seconds_left_ = stalled_ ? after_stall() : next_fault();
        return false;
    } catch (...) {
        report_crash("TDebug_Task", " exception!");
        return true;
    }

private:
    static constexpr int pause = 5; // in seconds, before each fault

    // Both functions return the seconds until the next step.
    int next_fault() {
        const TCHANNELID channel = Random_Bit() ? TCHANNELID::CHANNEL_B : TCHANNELID::CHANNEL_A;
        if (!stream_->Channels_Up()[channel]) return pause;
        const bool stalls = Random_Bit();
        survives_ = Random_Bit();
        if (!stalls) {
            shut_down("closing socket channel", channel);
            return 5 + pause;
        }
        banner("simulate timeout channel", channel);
        stream_->stall(channel);
        stalled_ = channel;
        return 10;
    }

    int after_stall() {
        const TCHANNELID channel = *std::exchange(stalled_, std::nullopt);
        if (!survives_ && stream_->Channels_Up()[channel]) shut_down("closing socket channel after timeout", channel);
        return 20 + pause;
    }

    void shut_down(std::string_view action, TCHANNELID channel) {
        banner(action, channel);
        stream_->shut_down(channel);
    }

    const std::shared_ptr<TSTREAM> stream_;
    int seconds_left_ = pause;
    std::optional<TCHANNELID> stalled_;
    bool survives_ = false; // whether the connection of the stalled channel survives
};

void start_debug_task(const std::shared_ptr<TSTREAM>& stream) {
    if (debuginfo::Is_On(debug_category)) periodic_actions::Add(std::make_unique<TDebug_Task>(stream));
}

} // namespace t3iostream_dualtcpip
