#include "quillon/databases/waiting_line.h"

#include <algorithm>
#include <exception>
#include <list>
#include <optional>
#include <string>
#include <utility>

#include "client/dispatch/message_queue.h"
#include "process/arguments/arguments.h"
#include "process/diagnostics/assertions.h"
#include "process/threads/periodic_actions.h"
#include "quillon/databases/connection_choice.h"
#include "quillon/databases/queue_length.h"
#include "quillon/reports/connection_count.h"
#include "quillon/reports/log.h"
#include "quillon/state/connection_state.h"
#include "quillon/state/process_state.h"

namespace utility {

using mess32::TRESULTCODE;
using Request = std::unique_ptr<TMSGQUEUEEL>;

namespace {

struct Waiting {
    TCONNECTIONWISH wish;
    Request request;
    TRESULTCODE result; // of the last attempt
    std::int32_t tries = 1;
};

struct Line {
    std::list<Waiting> requests; // for all databases, in the order of arrival
    bool is_timed = false;       // a later call of `Try_Waiting_Requests` is already planned
};

Line& line() {
    static Line& only = *new Line;
    return only;
}

std::int32_t most_tries() {
    const std::int32_t given = arguments::Free_Connection_Attempts;
    return given > 0 ? given : 10;
}

TCHOSENCONNECTION choose(const TCONNECTIONWISH& wish, const std::string& creation_text) {
    if (wish.begins_transaction) return XGetMyConnect(wish.database, wish.dbTransId, MayCreate::yes, creation_text);
    if (wish.dbTransId != 0) return XGetMyConnect(wish.database, wish.dbTransId, MayCreate::no, creation_text);
    return Get_Free_Connection(wish.database, wish.browse_limit, creation_text);
}

// Returns the reason why the request still waits, or nothing if a connection has taken it.
std::optional<TRESULTCODE> hand_over(const TCONNECTIONWISH& wish, Request& request) {
    const std::string creation_text(request->fields().Comment);
    // A script can connect a page connection again before it is open, so its requests stay together.
    request->any_connection = wish.dbTransId == 0 && request->kind != TREQUESTKIND::PG_CONNECT;
    TCHOSENCONNECTION chosen;
    {
        const synchro::Guard guard(wish.database->lock);
        chosen = choose(wish, creation_text);
        if (!chosen) return chosen.result;
        Check_Queue_Length(*chosen.con);
        if (!chosen.con->queue.put(request)) return TRESULTCODE::OTHER_ERROR;
    }
    chosen.con->queue.wake();
    if (chosen.is_new) Send_Connection_Count(*wish.database);
    return std::nullopt;
}

// A request waits for all earlier requests that need the same kind of connection. But work in a database transaction only waits
// for the request that begins this transaction.
bool stands_behind(const TCONNECTIONWISH& wish, const TCONNECTIONWISH& earlier) {
    if (wish.database != earlier.database) return false;
    if (wish.dbTransId != 0 && !wish.begins_transaction) return earlier.dbTransId == wish.dbTransId;
    const auto kind = [](const TCONNECTIONWISH& each) { return std::pair(each.dbTransId != 0, each.browse_limit > 0); };
    return kind(wish) == kind(earlier);
}

using Place = std::list<Waiting>::iterator;

// Returns a request before this place that must be executed first; null if there is none.
const Waiting* before(Place end, const TCONNECTIONWISH& wish) {
    const Place found =
        std::find_if(line().requests.begin(), end, [&](const Waiting& earlier) { return stands_behind(wish, earlier.wish); });
    return found == end ? nullptr : &*found;
}

struct Round : runnableaction::CRUNNABLEACTION {
    void Run() override {
        line().is_timed = false;
        Try_Waiting_Requests();
    }
};

struct OneSecond : periodic_actions::CPACTION {
    bool Execute() override {
        client::Post_Runnable_Action(std::make_shared<Round>());
        return true;
    }
};

void be_called_again() {
    if (line().requests.empty() || std::exchange(line().is_timed, true)) return;
    periodic_actions::Add(std::make_unique<OneSecond>());
}

// Returns true if the request has left the queue.
bool try_again(Place place) {
    Waiting& waiting = *place;
    std::optional<TRESULTCODE> failure = waiting.result;
    if (const Waiting* const earlier = before(place, waiting.wish)) {
        failure = earlier->result;
    } else if (Process_Is_Active()) {
        failure = hand_over(waiting.wish, waiting.request);
    } else {
        waiting.tries = most_tries();
    }
    if (!failure) return true;
    waiting.result = *failure;
    if (++waiting.tries < most_tries() && *failure != TRESULTCODE::QLN_SEQUENCE_ERROR) return false;
    Turn_Down(waiting.request, {.result = *failure});
    return true;
}

struct ExtraRound : runnableaction::CRUNNABLEACTION {
    void Run() override {
        std::list<Waiting>& requests = line().requests;
        for (Place place = requests.begin(); place != requests.end() && Process_Is_Active();) {
            if (!before(place, place->wish))
                Take_Guarded(place->request, [&](Request& request) { hand_over(place->wish, request); });
            place = place->request ? std::next(place) : requests.erase(place);
        }
    }
};

} // namespace

void Try_At_Each_Opening() {
    on_first_use = [] { client::Post_Runnable_Action(std::make_shared<ExtraRound>()); };
}

void Queue_To_Database(TCONNECTIONWISH wish, Request& request) {
    if (!request->database) request->database = wish.database->definition.get();
    TRESULTCODE result = TRESULTCODE::OTHER_ERROR;
    if (const Waiting* const earlier = before(line().requests.end(), wish)) {
        result = earlier->result;
    } else {
        const std::optional<TRESULTCODE> failure = hand_over(wish, request);
        if (!failure) return;
        result = *failure;
        // For every other failure, a later attempt may succeed.
        if (result == TRESULTCODE::QLN_SEQUENCE_ERROR || most_tries() == 1) return Turn_Down(request, {.result = result});
    }
    line().requests.push_back({std::move(wish), std::move(request), result});
    be_called_again();
}

void Try_Waiting_Requests() {
    for (Place place = line().requests.begin(); place != line().requests.end();) {
        bool has_left = true;
        Take_Guarded(place->request, [&](Request&) { has_left = try_again(place); });
        place = has_left ? line().requests.erase(place) : std::next(place);
    }
    be_called_again();
}

bool Withdraw_Waiting(const std::function<bool(const TMSGQUEUEEL&)>& has_ended) {
    const auto withdrawn = std::erase_if(line().requests, [&](Waiting& each) {
        if (!has_ended(*each.request)) return false;
        Turn_Down(each.request, {.result = each.result});
        return true;
    });
    return withdrawn > 0;
}

void Turn_Down(Request& request, const Refusal& refusal) {
    const Request refused = std::move(request);
    Refuse(*refused, refusal);
}

void Take_Guarded(Request& request, const std::function<void(Request&)>& step) {
    const TREQUESTKIND kind = request->kind; // the request may no longer exist when the step fails
    try {
        step(request);
    } catch (const std::exception&) {
        Write_Log({}, std::string(enumeration::image(kind)) + " - exception " +
                          assertutils::information(assertutils::occurrence()));
        if (request) Turn_Down(request, {.result = TRESULTCODE::OTHER_ERROR});
    }
}

} // namespace utility
