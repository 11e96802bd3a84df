#include "tests/kernel/words/page_words.h"

#include <string>
#include <utility>

#include "messages/m-o/browser.h"
#include "messages/m-o/notices.h"
#include "messages/m/control.h"
#include "tests/kernel/rows_text.h"
#include "values/global/record.h"

namespace stand_in {

using m::db::TDBOPERATION;
using m::o::TBROWSEREDIT;
using mess32::TLISTCOMMAND;

namespace {

// --- arguments

std::int32_t next_number(std::string& words) { return std::stoi(next_word(words)); }

bool takes(std::string& words, std::string_view word) {
    if (words.substr(0, words.find(' ')) != word) return false;
    next_word(words);
    return true;
}

struct Query {
    std::vector<global::TUNIVAL> values;
    std::string condition, order;
};

Query query_of(std::string words) {
    Query query;
    if (words.starts_with('(')) query.values = global::row_values(next_rows(words), 1);
    if (const std::size_t at = (" " + words).rfind(" order "); at != std::string::npos) {
        query.order = words.substr(at + 6);
        words.resize(at == 0 ? 0 : at - 1);
    }
    if (takes(words, "where")) query.condition = words;
    return query;
}

global::TUNIVAL row_for(const Named& handle, std::string words) {
    global::TUNIVAL row = next_rows(words, handle.kinds);
    row.record().word = handle.structure;
    return row;
}

// --- answers to browsers
//
// An answer has the same transaction number in its header as its request. A page that the process sends unasked has the number
// of the request that opened the browser.

// Returns a number far above those of the kernel's transactions, which other threads may use at the same time.
std::uint32_t header_number(std::int32_t request) { return 0x4000'0000u + static_cast<std::uint32_t>(request); }

bool is_of(const m::CMESSAGE& message, std::uint32_t number) { return message.header.transNr == number; }

Reply reply_of(const m::o::DBNV& page, std::string outcome = {}) {
    outcome += std::to_string(page.TotalRows) + " = " + std::to_string(page.rows_before) + " + " +
               std::to_string(page.rows_on_page) + " + " + std::to_string(page.rows_after);
    if (!page.page_read) outcome += ", not read";
    Reply reply{std::move(outcome), {}, {}};
    if (page.value.kind() == global::TUNIVALKIND::REC) reply.rows = cells_of(page.value);
    return reply;
}

Reply wait_for_page(Kernel& kernel, std::uint32_t number, std::string outcome = {}) {
    const auto page = kernel.wait_for<m::o::DBNV>([=](const m::o::DBNV& each) { return is_of(each, number); });
    const auto error = kernel.next<m::o::CERRCODERESP>({}, [=](const m::o::CERRCODERESP& each) { return is_of(each, number); });
    if (error) outcome += enumeration::image_or_number(error->Error) + ", ";
    return reply_of(*page, std::move(outcome));
}

// --- browsers

// `request` opens or refreshes a browser.
void set_query(auto& request, const Query& query) {
    request.Condition = query.condition;
    request.OrderBy = query.order;
    for (const global::TUNIVAL& value : query.values) request.values.push_back(value);
}

Reply browse(Names& names, std::string words) {
    const std::string name = next_word(words);
    const Named table = names.find(next_word(words));
    m::o::CGETDBP request;
    request.User = browsing_user;
    request.TableId = table.id();
    request.PageSize = next_number(words);
    request.access_mode = takes(words, "edit") ? 2 : 1;
    set_query(request, query_of(words));
    request.TransactId = next_request();
    const std::uint32_t number = request.header.transNr = header_number(request.TransactId);
    names.all[name] = {request.TransactId, table.structure, table.kinds, table.id()};
    names.kernel.send(request);

    const auto answer = names.kernel.wait_for<m::CMESSAGE>(
        [=](const m::CMESSAGE& each) { return is_of(each, number) && !dynamic_cast<const m::CPACKEDMESS*>(&each); });
    if (const auto* const error = dynamic_cast<const m::o::CERRCODERESP*>(answer.get()))
        return {enumeration::image_or_number(error->Error), {}, {}};
    const bool may_edit = dynamic_cast<const m::o::COBJOPENRESP&>(*answer).access_mode == 2;
    return wait_for_page(names.kernel, number, may_edit ? "editable, " : "read-only, ");
}

template <TLISTCOMMAND command>
Reply control(Names& names, std::string words) {
    const Named& browser = names.find(next_word(words));
    m::o::CDBPCTRL request;
    request.User = browsing_user;
    request.TableId = browser.table;
    request.ConnectId = browser.number;
    request.Control = command;
    if (command == TLISTCOMMAND::PAGELST || command == TLISTCOMMAND::REFRESHLST) request.PageNr = next_number(words);
    if (command == TLISTCOMMAND::REFRESHLST) {
        request.PageSize = next_number(words);
        const Query query = query_of(words);
        set_query(request, query);
        request.flag = !query.values.empty();
    }
    request.header.transNr = header_number(next_request());
    names.kernel.send(request);
    if (command == TLISTCOMMAND::CLOSELST || command == TLISTCOMMAND::REFRESHALLLST) return {};
    return wait_for_page(names.kernel, request.header.transNr);
}

template <TBROWSEREDIT action, bool of_cell = false>
Reply edit(Names& names, std::string words) {
    const Named& browser = names.find(next_word(words));
    m::o::DBSNV request;
    request.id = browser.table;
    request.ConnectId = browser.number;
    request.Action = action;
    if (action != TBROWSEREDIT::INSERT) request.Row = next_number(words);
    if (of_cell) {
        request.Col = next_number(words);
        request.value = global::Rec_Get_Element(next_rows(words), 1, 1);
    } else if (action != TBROWSEREDIT::DELETE) {
        request.value = row_for(browser, words);
    }
    return reply_of(ask(names.kernel, request));
}

Reply auto_refresh(Names& names, std::string words) {
    m::o::CCHANGEBROWSERAUTOREFRESH request;
    request.ConnectId = names.find(next_word(words)).number;
    request.auto_refresh = words == "on";
    names.kernel.send(request);
    return {};
}

Reply refresh_table(Names& names, std::string words) {
    m::db::CREFRESHTAB request;
    request.DbTableId = names.find(words).id();
    return reply_of(ask(names.kernel, request));
}

Reply refreshed(Names& names, std::string words) {
    return wait_for_page(names.kernel, header_number(names.find(words).number));
}

Reply not_refreshed(Names& names, std::string words) {
    const std::uint32_t number = header_number(names.find(words).number);
    const auto page = names.kernel.next<m::o::DBNV>({}, [=](const m::o::DBNV& each) { return is_of(each, number); });
    return page ? reply_of(*page) : Reply{};
}

// --- page connections

Reply connect_pages(Names& names, std::string words) {
    const std::string name = next_word(words);
    m::db::CPG_CONNECTMSG request;
    const Named table = object(names, next_word(words), request.dbTransId);
    request.DbTableId = table.id();
    request.idOwner = names.owner;
    request.pgSize = next_number(words);
    request.accessMode = takes(words, "edit") ? 2 : 1;
    request.Mode = takes(words, "forward") ? 1 : 0;
    const Query query = query_of(words);
    request.where = query.condition;
    request.orderBy = query.order;
    Named& handle = names.defined(name);
    handle = {handle.number, table.structure, table.kinds, table.id()};
    request.TransactId = handle.number;
    names.kernel.send(request);

    const Answer answer = wait_for_answer(names.kernel, handle.number);
    Reply reply = reply_of(answer);
    if (answer.message->status.status == mess32::TTRANSSTATUS::TR_SUCCESS)
        reply.outcome +=
            ", " + std::to_string(dynamic_cast<const m::db::CPG_ANSCONNECTMSG&>(*answer.message).RowCount) + " rows";
    return reply;
}

template <TDBOPERATION operation>
Reply on_pages(Names& names, std::string words) {
    const Named& handle = names.find(next_word(words));
    m::db::CPG_CTRLMSG request;
    request.DbTableId = handle.table;
    request.Handle = handle.number;
    request.operation = operation;
    if (operation != TDBOPERATION::DB_INSERT) request.pageNr = next_number(words);
    if (operation == TDBOPERATION::DB_UPDATE || operation == TDBOPERATION::DB_DELETE) request.rowInPage = next_number(words);
    if (!words.empty()) request.rowValue = row_for(handle, words);
    return reply_of(ask(names.kernel, request));
}

constexpr DatabaseWord words_on_pages[] = {
    {"browse", browse},
    {"next", control<TLISTCOMMAND::NEXTLST>},
    {"previous", control<TLISTCOMMAND::PREVLST>},
    {"first", control<TLISTCOMMAND::TOPLST>},
    {"last", control<TLISTCOMMAND::ENDLST>},
    {"page", control<TLISTCOMMAND::PAGELST>},
    {"refresh", control<TLISTCOMMAND::REFRESHLST>},
    {"refresh_all", control<TLISTCOMMAND::REFRESHALLLST>},
    {"end_browser", control<TLISTCOMMAND::CLOSELST>},

    {"set_cell", edit<TBROWSEREDIT::UPDATE, true>},
    {"set_row", edit<TBROWSEREDIT::UPDATE>},
    {"add_row", edit<TBROWSEREDIT::INSERT>},
    {"remove_row", edit<TBROWSEREDIT::DELETE>},

    {"auto_refresh", auto_refresh},
    {"refresh_table", refresh_table},
    {"refreshed", refreshed},
    {"not_refreshed", not_refreshed},

    {"pages", connect_pages},
    {"page_read", on_pages<TDBOPERATION::DB_READ>},
    {"page_insert", on_pages<TDBOPERATION::DB_INSERT>},
    {"page_update", on_pages<TDBOPERATION::DB_UPDATE>},
    {"page_delete", on_pages<TDBOPERATION::DB_DELETE>},
};

} // namespace

std::span<const DatabaseWord> page_words() { return words_on_pages; }

} // namespace stand_in
