#include "tests/kernel/words/database_words.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <stdexcept>
#include <utility>

#include "tests/kernel/rows_text.h"
#include "tests/kernel/words/blob_words.h"
#include "tests/kernel/words/page_words.h"
#include "values/global/record.h"

namespace stand_in {

using global::TUNIVALKIND;
using m::db::TDBOPERATION;
using m::db::TDBTRANSCONTROL;

namespace {

template <class Value>
Value checked(const std::optional<Value>& value, std::string_view text) {
    if (!value) throw std::runtime_error("unknown: " + std::string(text));
    return *value;
}

template <class Request>
Reply asked(Names& names, Request& request) {
    if constexpr (requires { request.idOwner; }) request.idOwner = names.owner;
    if constexpr (requires { request.ctrlData.idOwner; }) request.ctrlData.idOwner = names.owner;
    return reply_of(ask(names.kernel, request));
}

// Sends a request that opens something, and keeps what it has opened under `name`.
template <class Request>
Reply opened(Names& names, const std::string& name, Request& request, Named what = {}) {
    const Reply reply = asked(names, request);
    what.number = request.TransactId;
    names.all[name] = std::move(what);
    return reply;
}

// --- definitions

Reply database(Names& names, std::string words) {
    const std::string name = next_word(words), data_source = next_word(words);
    define(names.kernel,
           Database{.id = names.defined(name).id(), .name = name, .data_source = data_source, .parameters = words});
    return {};
}

Reply structure(Names& names, std::string words) {
    const std::string name = next_word(words);
    Named& object = names.defined(name);
    Structure structure{object.id(), name, {}};
    object.structure = object.id();
    object.kinds.clear();
    while (!words.empty()) {
        const std::string column = next_word(words);
        const std::size_t colon = column.find(':');
        const auto kind = checked(enumeration::value<global::TCOLUMNKIND>(column.substr(colon + 1)), column);
        structure.columns.push_back({column.substr(0, colon), kind});
        object.kinds.push_back(Kind_Of(kind));
    }
    define(names.kernel, structure);
    return {};
}

Reply table(Names& names, std::string words) {
    const std::string name = next_word(words);
    const Named& database = names.find(next_word(words));
    const Named structure = names.find(next_word(words));
    Named& object = names.defined(name);
    object.structure = structure.id();
    object.kinds = structure.kinds;
    Table table{object.id(), name, database.id(), structure.id(), next_word(words)};
    if (!words.empty()) table.key_columns = next_word(words);
    if (!words.empty()) table.access = static_cast<std::uint8_t>(std::stoi(next_word(words)));
    if (!words.empty()) table.time_column = std::stoi(next_word(words));
    if (!words.empty()) table.time_depth = std::stoi(next_word(words));
    table.not_null_columns = words;
    define(names.kernel, table);
    return {};
}

Reply end_of_definitions(Names& names, std::string) {
    end_definitions(names.kernel);
    return {};
}

// --- SQL

messages::List<TUNIVALKIND> kinds_of(std::string text) {
    messages::List<TUNIVALKIND> kinds;
    std::ranges::replace(text, ',', ' ');
    while (!text.empty()) {
        const std::string kind = next_word(text);
        kinds.push_back(checked(enumeration::value<TUNIVALKIND>(kind), kind));
    }
    return kinds;
}

// `source` is the name of a database or table, or a connect string.
template <class Request>
void set_source(const Names& names, Request& request, const std::string& source) {
    if (source.find('=') != std::string::npos) {
        request.connectString = decltype(request.connectString)(std::string_view(source));
    } else {
        request.DbTableId = object(names, source, request.dbTransId).id();
    }
}

template <class Request>
Request on_handle(const Names& names, std::string& words) {
    Request request;
    request.Handle = names.find(next_word(words)).number;
    return request;
}

Reply connect(Names& names, std::string words) {
    const std::string handle = next_word(words);
    m::db::CSQL_CONNECTMSG request;
    set_source(names, request, next_word(words));
    return opened(names, handle, request);
}

Reply execute(Names& names, std::string words) {
    auto request = on_handle<m::db::CSQL_EXECDIRECT>(names, words);
    request.Statement = words;
    return asked(names, request);
}

Reply call(Names& names, std::string words) {
    auto request = on_handle<m::db::CSQL_EXECPROC>(names, words);
    request.procParams = next_rows(words);
    request.Statement = words;
    return asked(names, request);
}

Reply prepare(Names& names, std::string words) {
    auto request = on_handle<m::db::CSQL_PREPARE>(names, words);
    request.colKinds = kinds_of(next_word(words));
    request.Statement = words;
    request.bBindIn = words.find("#PAR#") != std::string::npos;
    return asked(names, request);
}

Reply bind(Names& names, std::string words) {
    auto request = on_handle<m::db::CSQL_BINDIN>(names, words);
    request.bindValues = next_rows(words);
    return asked(names, request);
}

Reply fetch(Names& names, std::string words) {
    auto request = on_handle<m::db::CSQL_FETCH>(names, words);
    request.MaxRows = std::stoi(words);
    return asked(names, request);
}

Reply free_statement(Names& names, std::string words) {
    names.kernel.send(on_handle<m::db::CSQL_CLOSE>(names, words));
    return {};
}

Reply select(Names& names, std::string words) {
    m::db::CSQL_SELECTMSG request;
    set_source(names, request, next_word(words));
    request.colKinds = kinds_of(next_word(words));
    request.MaxRows = std::numeric_limits<std::int32_t>::max();
    request.Statement = words;
    return asked(names, request);
}

// --- database transactions

Reply begin(Names& names, std::string words) {
    const std::string transaction = next_word(words);
    m::db::CSTARTDBTRANSACTION request;
    request.DatabaseId = names.find(words).id();
    return opened(names, transaction, request);
}

template <TDBTRANSCONTROL control>
Reply end(Names& names, std::string words) {
    m::db::CDBTRANSACTIONCONTROL request;
    request.dbTransId = names.find(words).number;
    request.control = control;
    return asked(names, request);
}

// --- rows of tables

Reply open_table(Names& names, std::string words) {
    const std::string handle = next_word(words);
    m::db::CDB_CONNECTMSG request;
    const Named table = object(names, next_word(words), request.dbTransId);
    request.DbTableId = table.id();
    request.accessMode = words.empty() ? Table::writable : static_cast<std::uint8_t>(std::stoi(words));
    return opened(names, handle, request, {0, table.structure, table.kinds, table.id()});
}

constexpr std::int32_t all_rows = -1, counted_rows = -2;

template <TDBOPERATION operation, std::int32_t rows = all_rows>
Reply control(Names& names, std::string words) {
    m::db::CDB_CTRLMSG request;
    m::db::TDBCTRLREC& data = request.ctrlData;
    const Named target = object(names, next_word(words), data.dbTransId);
    data.operation = operation;
    data.bDbsOperation = target.table == 0;
    data.DbTableId = data.bDbsOperation ? target.id() : target.table;
    data.Handle = data.bDbsOperation ? 0 : target.number;
    data.MaxRows = rows;
    if (words.starts_with('(')) {
        data.dataValue = next_rows(words, target.kinds);
        data.dataValue.record().word = target.structure;
    }
    if (next_word(words) == "where") data.Condition = words;
    return asked(names, request);
}

Reply close_named(Names& names, std::string words) {
    close(names.kernel, names.find(words).number);
    return {};
}

Reply owner(Names& names, std::string number) {
    names.owner = owner_of(number);
    return {};
}

constexpr DatabaseWord words_on_databases[] = {
    {"database", database},
    {"structure", structure},
    {"table", table},
    {"defined", end_of_definitions},

    {"connect", connect},
    {"execute", execute},
    {"call", call},
    {"prepare", prepare},
    {"bind", bind},
    {"fetch", fetch},
    {"free", free_statement},
    {"select", select},

    {"begin", begin},
    {"commit", end<TDBTRANSCONTROL::DBTRANS_COMMIT>},
    {"rollback", end<TDBTRANSCONTROL::DBTRANS_ROLLBACK>},

    {"open", open_table},
    {"read", control<TDBOPERATION::DB_READ>},
    {"read_counted", control<TDBOPERATION::DB_READ, counted_rows>},
    {"insert", control<TDBOPERATION::DB_INSERT>},
    {"update", control<TDBOPERATION::DB_UPDATE>},
    {"delete", control<TDBOPERATION::DB_DELETE>},
    {"upsert", control<TDBOPERATION::DB_INSUPD>},

    {"close", close_named},
    {"owner", owner},
};

// Returns null when the word is unknown.
const DatabaseWord* find_word(std::string_view name) {
    for (const std::span<const DatabaseWord> list :
         {std::span<const DatabaseWord>(words_on_databases), page_words(), blob_words()}) {
        if (const auto found = std::ranges::find(list, name, &DatabaseWord::name); found != list.end()) return &*found;
    }
    return nullptr;
}

} // namespace

const Named& object(const Names& names, std::string name, std::int32_t& transaction) {
    if (const std::size_t at = name.find('@'); at != std::string::npos) {
        transaction = names.find(name.substr(at + 1)).number;
        name.resize(at);
    }
    return names.find(name);
}

Reply reply_of(const Answer& answer) {
    Reply reply{outcome_of(*answer.message), {}, {}};
    for (const global::TUNIVAL& block : answer.blocks) {
        auto rows = cells_of(block);
        reply.blocks.push_back(rows.size());
        std::ranges::move(rows, std::back_inserter(reply.rows));
    }
    return reply;
}

std::string next_word(std::string& text) {
    const std::size_t end = std::min(text.find(' '), text.size());
    const std::string word = text.substr(0, end);
    text.erase(0, std::min(end + 1, text.size()));
    return word;
}

std::string outcome_of(const m::CTRANSSTATUS& answer) {
    const mess32::TTRANSSTATUSDATA& status = answer.status;
    std::string text = enumeration::image_or_number(status.result);
    if (status.status != mess32::TTRANSSTATUS::TR_SUCCESS) text.insert(0, enumeration::image_or_number(status.status) + " ");
    if (status.ExtErrorCode != 0) text += " " + std::to_string(status.ExtErrorCode);
    if (!status.text.empty()) text += ": " + status.text;
    const auto* const executed = dynamic_cast<const m::db::CSQL_ANSEXECDIRECT*>(&answer);
    if (executed && executed->RowCount >= 0) text += ", " + std::to_string(executed->RowCount) + " rows";
    return text;
}

std::string Reply::text() const {
    std::string result = outcome;
    for (const auto& row : rows) {
        char separator = '\n';
        for (const std::string& cell : row) result += std::exchange(separator, '|') + cell;
    }
    return result;
}

DatabaseWords::DatabaseWords(Kernel& kernel) : names_(new Names{kernel}) {}
DatabaseWords::DatabaseWords(const DatabaseWords& other) : names_(new Names(*other.names_)) {}
DatabaseWords::~DatabaseWords() = default;

void DatabaseWords::turn_to(Kernel& kernel) { names_ = std::make_unique<Names>(Names{kernel, names_->all}); }

bool DatabaseWords::knows(std::string_view word) { return find_word(word) != nullptr; }

Reply DatabaseWords::run(std::string line) {
    const std::string name = next_word(line);
    const DatabaseWord* const word = find_word(name);
    if (!word) throw std::runtime_error("unknown word " + name);
    return word->run(*names_, line);
}

std::int32_t DatabaseWords::number(const std::string& name) const { return names_->find(name).number; }

} // namespace stand_in
