#include "streams/dualtcpip/channel_jobs.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "foundation/text/task_name.h"
#include "process/threads/worker_pools.h"
#include "streams/core/thread_pools.h"
#include "streams/dualtcpip/diagnostics.h"
#include "streams/dualtcpip/watchdog.h"
#include "streams/sockets/tcp_sockets.h"

namespace t3iostream_dualtcpip {

using commsocket::TSOCKET;

namespace {

class TTASKCONTEXT_SEND final : public workertask::TJOB {
public:
    TTASKCONTEXT_SEND(std::shared_ptr<TSTREAM> stream, TCHANNELID channel, NextSession next_session)
        : stream_(std::move(stream)), channel_(channel), next_session_(std::move(next_session)) {}

    void Execute() override try {
        taskname::Set("DualTCPIP::TSend_Task [" + image(channel_) + "]");
        trace("TSend_Task [ch =" + image(channel_) + "] STARTED");
        while (const auto socket = next_session_(*stream_, channel_)) {
            send_frames(*socket);
            stream_->end_session(channel_);
        }
        stream_->end_jobs(channel_);
        trace("TSend_Task [ch =" + image(channel_) + "] FINISHED");
    } catch (...) {
        report_crash("TSend_Task", " exception!  channel =" + image(channel_));
    }

private:
    void send_frames(const TSOCKET& socket) {
        Bytes frames;
        while (stream_->next_frames(channel_, frames)) {
            if (!dico_commsock::Send_All(socket, frames)) return stream_->shut_down(channel_);
        }
        socket.Handle.shutdown(platform::ShutdownMode::SH_OUT);
    }

    const std::shared_ptr<TSTREAM> stream_;
    const TCHANNELID channel_;
    const NextSession next_session_;
};

class TTASKCONTEXT_RECEIVE final : public workertask::TJOB {
public:
    TTASKCONTEXT_RECEIVE(std::shared_ptr<TSTREAM> stream, TCHANNELID channel) : stream_(std::move(stream)), channel_(channel) {}

    void Execute() override try {
        taskname::Set("DualTCPIP::TReceive_Task [" + image(channel_) + "]");
        trace("TReceive_Task [ch =" + image(channel_) + "] STARTED");
        while (const auto socket = stream_->next_session(channel_)) {
            if (!receive_frames(*socket)) stream_->shut_down(channel_);
            stream_->connection_ended(channel_);
        }
    } catch (...) {
        report_crash("TReceive_Task", " exception!!!!!!!!!!!!!!!!!!!!!   channel =" + image(channel_));
    }

private:
    // Returns true when the peer has closed its side normally.
    bool receive_frames(const TSOCKET& socket) {
        Bytes buffer(4'096); // grows for a peer that sends a lot of data
        std::vector<Frame> frames;
        for (std::size_t kept = 0;;) {
            const commsocket::TTRANSFER got = commsocket::Receive(socket, std::span(buffer).subspan(kept));
            if (!got.Success || got.Disconnected) return got.Disconnected;

            const bool was_full = kept + got.Count == buffer.size();
            std::span<const std::uint8_t> rest(buffer.data(), kept + got.Count);
            FirstFrame first = first_frame(rest);
            for (frames.clear(); first.kind == FirstFrame::Kind::whole; first = first_frame(rest)) {
                frames.push_back(first.frame);
                rest = rest.subspan(first.size);
            }
            if (!frames.empty()) {
                if (!stream_->received(channel_, frames)) return false;
                std::ranges::copy(rest, buffer.begin());
            }
            if (first.kind == FirstFrame::Kind::bad) return false;
            kept = rest.size();
            if (was_full) buffer.resize(std::min(2 * buffer.size(), 4 * largest_frame));
        }
    }

    const std::shared_ptr<TSTREAM> stream_;
    const TCHANNELID channel_;
};

// Returns the wanted number of threads, or none if there are not enough.
std::vector<workertask::Task_Record> get_tasks(std::size_t count) {
    const taskpool_pools::Pool pool = taskpool_pools::Small_Stack();
    std::vector<workertask::Task_Record> tasks;
    try {
        while (pool && tasks.size() < count) {
            workertask::Task_Record task = workertask::Get_Task(pool);
            if (!workertask::Is_Valid(task)) break;
            tasks.push_back(std::move(task));
        }
    } catch (const errors::STORAGE_ERROR&) {
        // The system cannot create more threads.
    }
    if (tasks.size() == count) return tasks;
    for (workertask::Task_Record& task : tasks) workertask::Return_Task(std::move(task));
    return {};
}

} // namespace

bool Start_Jobs(const std::shared_ptr<TSTREAM>& stream, const NextSession& next_session) {
    std::vector<workertask::Task_Record> tasks = get_tasks(2 * both_channels.size());
    if (tasks.empty()) return false;
    auto task = tasks.begin();
    for (const TCHANNELID channel : both_channels) {
        workertask::Run_Job(std::move(*task++), std::make_unique<TTASKCONTEXT_SEND>(stream, channel, next_session));
        workertask::Run_Job(std::move(*task++), std::make_unique<TTASKCONTEXT_RECEIVE>(stream, channel));
    }
    start_watchdog(stream);
    return true;
}

} // namespace t3iostream_dualtcpip
