#include "tests/kernel/words/upkeep_words.h"

#include <algorithm>
#include <cctype>
#include <iterator>
#include <stdexcept>
#include <utility>
#include <vector>

#include "messages/m-o/notices.h"
#include "messages/m-ping/ping.h"
#include "messages/m-registertabtrigger/table_triggers.h"
#include "messages/m/commands.h"
#include "messages/m/control.h"
#include "tests/kernel/console.h"

namespace stand_in {

namespace {

using Known = UpkeepWords::Known;

// The kinds of a transaction's first and last message, when both sides keep a context.
constexpr std::uint8_t beginning = 1, ending = 9;

Reply reply_of(std::string outcome) { return {std::move(outcome), {}, {}}; }

std::uint32_t object(const Known& known, const std::string& name) {
    return static_cast<std::uint32_t>(std::isdigit(name.at(0)) ? std::stoi(name) : known.objects.number(name));
}

// --- operators

Reply hark(Known& known, std::string line) {
    m::CCOMMANDMESS request;
    request.TID = next_request();
    request.command = line;
    known.kernel.send(request);
    const auto answer = wait_for_answer(known.kernel, request.TID).message;
    const auto* const with_text = dynamic_cast<const m::CTRANSANSWER*>(answer.get());
    return reply_of(enumeration::image_or_number(answer->status.status) + (with_text ? ": " + with_text->answer : ""));
}

Reply commands(Known& known, std::string) {
    m::vct::CGETSUPPORTEDCOMANDS request;
    request.replyTo = console_id;
    Reply reply;
    for (const auto answer = known.kernel.ask<m::vct::CSUPPORTEDCOMMANDS>(request); const auto& entry : answer->entries) {
        reply.rows.push_back({std::string(entry.name), entry.parameters, entry.description});
    }
    return reply;
}

Reply ping(Known& known, std::string bytes) {
    m::ping::CPING request;
    request.ping = {krvu::sbutf8::BOUNDED_64("ping"), console_id, next_request(), -5'000'000'000};
    for (int count = std::stoi(bytes); count > 0; --count) request.data.push_back(static_cast<std::uint8_t>(count));
    const auto echo = known.kernel.ask<m::ping::CPING>(request);
    return reply_of(echo->ping == request.ping && echo->data == request.data ? "OK" : "another ping");
}

// --- objects

Reply withdraw(Known& known, std::string name) {
    m::o::CNEWSTATUS notice;
    notice.object_id = object(known, name);
    notice.new_status = m::o::CNEWSTATUS::withdrawn;
    known.kernel.send(notice);
    return {};
}

Reply drop(Known& known, std::string name) {
    m::o::COBJECTDELETE notice;
    notice.object_id = object(known, name);
    known.kernel.send(notice);
    return {};
}

Reply variable(Known& known, std::string words) {
    std::vector<std::string> names;
    while (!words.empty()) names.push_back(next_word(words));
    known.kernel.performance_variable.define(names);
    return {};
}

// --- tests and information

Reply test(Known& known, std::string words) {
    m::db::CDB_TESTMSG request;
    request.testObjectId = object(known, next_word(words));
    request.bAllTables = words != "alone";
    const Answer asked = ask(known.kernel, request);
    const auto& answer = dynamic_cast<const m::db::CDB_ANSTESTMSG&>(*asked.message);
    Reply reply = reply_of(outcome_of(answer) + (answer.TablesFailed ? ", all tables" : "") +
                           (answer.TestReport.empty() ? "" : " " + answer.TestReport));
    for (const auto& table : answer.tables) {
        reply.rows.push_back({std::string(table.name), enumeration::image_or_number(table.result), table.report});
    }
    return reply;
}

Reply columns(Known& known, std::string words) {
    m::db::CDB_GETTABLEDEFMSG request;
    request.DatabaseId = object(known, next_word(words));
    request.tableName = words;
    const Answer asked = ask(known.kernel, request);
    const auto& answer = dynamic_cast<const m::db::CDB_ANSGETTABLEDEFMSG&>(*asked.message);
    Reply reply = reply_of(outcome_of(answer) + (answer.answer.empty() ? "" : " " + answer.answer));
    for (const auto& column : answer.columns) {
        reply.rows.push_back({std::string(column.ColumnName), std::to_string(column.ColumnFlag)});
    }
    return reply;
}

// --- triggers and contexts

Reply notice(Known& known, std::string name) {
    using m::registertabtrigger::CTABOPERATION;
    const std::uint32_t number = known.transactions.at(name);
    const auto next = known.kernel.wait_for<CTABOPERATION>([=](const auto& each) { return each.header.transNr == number; });
    return reply_of(enumeration::image_or_number(next->operation));
}

Reply trigger(Known& known, std::string words) {
    const std::string name = next_word(words);
    m::registertabtrigger::CREGISTERTABTRIGGER request;
    request.tableId = object(known, words);
    request.text = words;
    known.transactions[name] = known.kernel.begin_transaction(request, beginning);
    known.kernel.send(request);
    return notice(known, name);
}

m::db::CDBCTX_SETPARAMS declaration(std::string words) {
    m::db::CDBCTX_SETPARAMS message;
    message.idOwner = owner_of(next_word(words));
    while (!words.empty()) message.params.push_back(next_word(words));
    return message;
}

Reply declare(Known& known, std::string words) {
    const std::string name = next_word(words);
    auto message = declaration(words);
    known.transactions[name] = known.kernel.begin_transaction(message, beginning);
    known.kernel.send(message);
    return {};
}

Reply redeclare(Known& known, std::string words) {
    known.kernel.send(declaration(words));
    return {};
}

template <class Message>
Reply end(Known& known, std::string name) {
    Message last;
    last.header.transKind = ending;
    last.header.transNr = known.transactions.at(name);
    known.kernel.send(last);
    return {};
}

struct UpkeepWord {
    std::string_view name;
    Reply (*run)(Known& known, std::string arguments);
};
constexpr UpkeepWord words_of_upkeep[] = {
    {"hark", hark},
    {"commands", commands},
    {"ping", ping},

    {"withdraw", withdraw},
    {"drop", drop},
    {"variable", variable},

    {"test", test},
    {"columns", columns},

    {"trigger", trigger},
    {"notice", notice},
    {"declare", declare},
    {"redeclare", redeclare},
    {"finish", end<m::CTRANSSTATUS>},
    {"abort", end<m::CTRANSABORT>},
};

} // namespace

bool UpkeepWords::knows(std::string_view word) {
    return std::ranges::find(words_of_upkeep, word, &UpkeepWord::name) != std::end(words_of_upkeep);
}

Reply UpkeepWords::run(std::string line) {
    const std::string name = next_word(line);
    const auto word = std::ranges::find(words_of_upkeep, name, &UpkeepWord::name);
    if (word == std::end(words_of_upkeep)) throw std::runtime_error("unknown word " + name);
    return word->run(known_, line);
}

} // namespace stand_in
