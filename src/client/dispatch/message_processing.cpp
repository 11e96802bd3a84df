#include "client/dispatch/message_processing.h"

#include <new>
#include <string>
#include <string_view>

#include "client/connection/send.h"
#include "client/dispatch/hooks.h"
#include "client/dispatch/message_queue.h"
#include "client/dispatch/process_message.h"
#include "client/put_line.h"
#include "console/faults/fatal_report.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/task_name.h"
#include "messages/core/class_registry.h"
#include "messages/m-info/info.h"
#include "platform/process_figures.h"
#include "process/diagnostics/assertions.h"

namespace client {

namespace {

using errortolog::ERROR_KIND;

// The facts for the error report about a message. They are copied first, because the message may no longer exist when its
// handling fails.
struct Identity {
    unicom::TCOMCHANNELHANDLE channel;
    mess32::THEADER header;
    std::string_view name;

    explicit Identity(const unicom::Channel_Message& element)
        : channel(element.channel), header(element.message->header), name(messages::External_Name(*element.message)) {}

    std::string user() const { return " UserId = " + number::image(header.clientId); }
};

[[noreturn]] void report_exhausted_memory(const Identity& message) {
    errortolog::Task_Crash(ERROR_KIND::THREAD_CRASH, std::current_exception(),
                           "TProcesMessage_Task - " + std::string(message.name) + message.user());
}

void end_failed_message(const unicom::Channel_Message& element, const Identity& message) {
    // After the first failure, the message trace contains all details.
    for (auto* const detail : {&m::info::Names_Only, &m::info::Compact_Values, &m::info::Compact_Watchdogs}) *detail = false;
    const std::string line = element.message ? m::info::Trace_Line(*element.message, m::info::TMSGDIRECTION::INMESSDISP, "")
                                             : std::string(message.name);
    cono::Put_Line("EXCEPTION RAISED IN " + line + " HANDLER." + message.user() + "\n" +
                       assertutils::information(assertutils::occurrence()),
                   cono::Line_Kind::E);
    Abort_Begun_Trans(message.channel, message.header);
}

// Raises the priority of the thread when the queue is long, and lowers it again when the queue is clearly shorter.
class Backlog {
public:
    void follow(std::int32_t waiting) {
        constexpr std::int32_t raise_above = 1200, lower_below = 800;
        if (raised_ ? waiting >= lower_below : waiting <= raise_above) return;
        raised_ = !raised_;
        platform::set_thread_priority(raised_ ? platform::Priority::high : platform::Priority::normal);
    }

private:
    bool raised_ = false;
};

void process_messages() {
    Backlog backlog;
    for (;;) {
        unicom::Channel_Message element = Message_Queue().Get();
        if (!element.message) return client::Put_Line("CLIENT - CLIENT.TProcesMessage_Task end", cono::Line_Kind::D);
        backlog.follow(Queue_Count());
        const AnswersBy connection(element.connection);
        const auto hook = Process_Hook.load();
        Take_Step(element, hook ? hook : &ProcessMessage);
    }
}

} // namespace

void TProcesMessage_Task() {
    taskname::Set("CLIENT.TProcesMessage_Task");
    try {
        process_messages();
    } catch (...) {
        errortolog::Task_Crash(ERROR_KIND::THREAD_CRASH, std::current_exception(), "TProcesMessage_Task");
    }
}

void Take_Step(unicom::Channel_Message& element, void (*step)(unicom::Channel_Message& element)) {
    const Identity message(element);
    try {
        step(element);
    } catch (const std::bad_alloc&) {
        report_exhausted_memory(message);
    } catch (const errors::STORAGE_ERROR&) {
        report_exhausted_memory(message);
    } catch (const std::exception&) {
        end_failed_message(element, message);
    }
}

} // namespace client
