#include "tests/plant/clients.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <random>
#include <stdexcept>
#include <utility>

#include "tests/kernel/blob_requests.h"
#include "tests/kernel/remote_console.h"
#include "tests/kernel/words/blob_words.h"
#include "tests/kernel/words/upkeep_words.h"
#include "tests/support/credentials.h"

using namespace stand_in;
using namespace std::chrono_literals;
using std::to_string;

namespace {

using Blob = std::vector<std::uint8_t>;

constexpr int item_count = 2000, page_size = 50;
constexpr const char* screens[] = {"left_screen", "right_screen"};

void require(bool condition, const std::string& fault) {
    if (!condition) throw std::runtime_error(fault);
}

bool is_ok(const Reply& reply) { return reply.outcome.starts_with("OK"); }

// A client that sends its requests as text commands. It has its own names for what it opens.
class Speaker : public Client {
protected:
    Speaker(std::string its_name, std::chrono::milliseconds its_pause, const DatabaseWords& objects)
        : Client(std::move(its_name), its_pause), kernel(objects.names().kernel), words(objects) {}

    Reply run(const std::string& line) {
        return UpkeepWords::knows(line.substr(0, line.find(' '))) ? upkeep_.run(line) : words.run(line);
    }
    void expect(const std::string& line, const std::string& answer) {
        const std::string got = run(line).text();
        require(got == answer, line + " is answered with " + got);
    }
    int one_of(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }

    Kernel& kernel;
    DatabaseWords words;

private:
    UpkeepWords upkeep_{kernel, words};
    std::mt19937 random_{std::random_device()()};
};

// --- clients that write rows; the audit of the ledger checks their answers

class Writer final : public Client {
public:
    explicit Writer(Ledger& ledger) : Client("writers", 100ms), ledger_(ledger), client_(ledger, std::random_device()()) {}

    bool work() override {
        const std::int64_t failed = ledger_.entries(Told::failed);
        client_.work();
        return ledger_.entries(Told::failed) == failed;
    }

private:
    const Ledger& ledger_;
    LedgerClient client_;
};

// --- a script that reads a table which never changes, on behalf of a user

class Report final : public Speaker {
public:
    explicit Report(const DatabaseWords& objects) : Speaker("reports", 200ms, objects) {}

    bool work() override {
        const std::string user = "user" + to_string(++turn_);
        run("declare context " + to_string(turn_) + " user=" + user);
        run("owner " + to_string(turn_));
        const Reply known = run("select PLANT TXT SELECT rtrim(\"PARAM_VALUE\") FROM Norda_PROCESS_PARAMS");
        require(!is_ok(known) || known.text() == "OK\n" + user, user + " is known as " + known.text());
        const int first = 1 + one_of(item_count - 200);
        const bool is_read = one_of(2) == 0 ? select(first) : fetch(first);
        run("finish context");
        return is_ok(known) && is_read;
    }

private:
    bool select(int first) {
        const std::string range = to_string(first) + " AND " + to_string(first + 199);
        return has_rows(run("select PLANT INT,TXT SELECT id, name FROM items WHERE id BETWEEN " + range + " ORDER BY id"),
                        first, 200);
    }
    bool fetch(int first) {
        if (!is_ok(run("connect c PLANT"))) return false;
        const bool is_read = is_ok(run("prepare c INT,TXT SELECT id, name FROM items WHERE id >= #PAR# ORDER BY id")) &&
                             is_ok(run("bind c (" + to_string(first) + ")")) && has_rows(run("fetch c 30"), first, 30) &&
                             has_rows(run("fetch c 30"), first + 30, 30);
        run("close c");
        return is_read;
    }
    static bool has_rows(const Reply& reply, int first, int count) {
        std::string wanted = "OK";
        for (int id = first; id < first + count; ++id) wanted += "\n" + to_string(id) + "|Úsek " + to_string(id);
        require(!is_ok(reply) || reply.text() == wanted, "the rows from " + to_string(first) + " are " + reply.text());
        return is_ok(reply);
    }

    int turn_ = 0;
};

// --- an operator's screen that shows a table of its own: each change must cause one notice and one new page

class Screen final : public Speaker {
public:
    Screen(const DatabaseWords& objects, std::string table) : Speaker("browsers", 250ms, objects), table_(std::move(table)) {
        expect("trigger t " + table_, "TAB_TRIGGER_INSTALLED");
    }

    bool work() override {
        if (is_open_ && one_of(100) == 0) close();
        if (!is_open_) return open();
        const int page = 1 + one_of(item_count / page_size), row = 1 + one_of(page_size);
        const int first = (page - 1) * page_size + 1;
        if (!shows(run("page b " + to_string(page)), first)) return false;

        const std::string text = "change " + to_string(++changes_);
        const bool in_browser = one_of(2) == 0;
        const std::string change = in_browser ? "set_cell b " + to_string(row) + " 2 ("
                                              : "update " + table_ + " (" + to_string(first + row - 1) + ", ";
        if (!is_ok(run(change + "'" + text + "')"))) return false;
        if (in_browser) run("refresh_all b");
        expect("notice t", "TAB_CHANGED");
        // When a refresh fails, the old page comes again.
        const Reply refreshed = run("refreshed b");
        return shows(refreshed, first) && refreshed.rows[static_cast<std::size_t>(row - 1)][1] == text;
    }
    void finish() override {
        if (is_open_) close();
        run("finish t");
    }

private:
    bool open() {
        const Reply opened = run("browse b " + table_ + " " + to_string(page_size) + " edit order id");
        is_open_ = opened.outcome.starts_with("editable") || opened.outcome.starts_with("read-only");
        if (opened.outcome.starts_with("read-only")) close(); // the browser before this one has not ended yet
        return is_open_;
    }
    void close() {
        run("end_browser b");
        is_open_ = false;
    }
    static bool shows(const Reply& page, int first) {
        const std::string place = to_string(item_count) + " = " + to_string(first - 1) + " + " + to_string(page_size) + " + " +
                                  to_string(item_count - first + 1 - page_size);
        if (page.outcome.find(',') != std::string::npos) return false; // an error, or a page that was not read
        bool is_right = page.outcome == place && std::ssize(page.rows) == page_size;
        for (const auto& row : page.rows) is_right = is_right && row[0] == to_string(first++);
        require(is_right, "the page " + place + " is " + page.text());
        return true;
    }

    const std::string table_;
    bool is_open_ = false;
    int changes_ = 0;
};

// --- pictures that are stored in a column and read back; sometimes a transfer is aborted

class Pictures final : public Speaker {
public:
    Pictures(const DatabaseWords& objects, const std::string& table)
        : Speaker("BLOBs", 1000ms, objects), row_(table + " data 65536 (1)") {}

    bool work() override {
        Blob picture = some_bytes(static_cast<std::size_t>(1 + one_of(1'000'000)), ++turn_);
        const bool is_stored = outcome_of(*put_blob(kernel, blob_request(words.names(), row_), picture)) == "OK";
        if (is_stored) possible_.clear();
        possible_.push_back(std::move(picture));
        if (turn_ % 10 == 0) give_up();

        Blob read;
        const auto keep = [&](Bytes block) { read.insert(read.end(), block.begin(), block.end()); };
        if (outcome_of(*get_blob(kernel, blob_request(words.names(), row_), keep)) != "OK") return false;
        require(std::ranges::find(possible_, read) != possible_.end(),
                "a BLOB of " + to_string(read.size()) + " bytes is wrong");
        return is_stored;
    }
    void finish() override {
        if (given_up_) given_up_->discard();
    }

private:
    void give_up() {
        finish();
        run("abort_put_blob " + row_);
        given_up_.emplace(kernel, blob_request(words.names(), row_));
        given_up_->next();
        given_up_->abort();
    }

    const std::string row_;
    std::uint32_t turn_ = 0;
    std::vector<Blob> possible_{Blob{}}; // the last one that was stored, and those that have failed since then
    std::optional<BlobTransfer> given_up_;
};

// --- an operator who sends commands all the time

class Operator final : public Speaker {
public:
    explicit Operator(const DatabaseWords& objects) : Speaker("listings", 2000ms, objects) {}

    bool work() override {
        expect("hark SHOW_CONNECT * DETAIL", "TR_SUCCESS");
        expect("hark TIME_STATISTICS * DETAIL", "TR_SUCCESS");
        if (run("hark SHOW_HANDLE").outcome != "TR_SUCCESS") return false; // no handle is open at this moment
        return one_of(5) > 0 || is_ok(run("test items"));
    }
};

class VisitingConsole final : public Client {
public:
    explicit VisitingConsole(ipc::KernelAddress listener) : Client("consoles", 10s), listener_(std::move(listener)) {}

    bool work() override {
        RemoteConsole console(listener_, true, credentials::client());
        console.start();
        for (int line = 0; line < 10; ++line) require(console.next().has_value(), "a console is cut off");
        return true;
    }

private:
    const ipc::KernelAddress listener_;
};

} // namespace

void make_tables(const TestDatabase& database, DatabaseWords& objects) {
    objects.run("structure ITEM id:INT name:TEXT");
    const auto make = [&](const std::string& table, int rows, const std::string& more_columns = {}) {
        database.client("CREATE TABLE " + table + " (id INTEGER PRIMARY KEY, name VARCHAR(40)" + more_columns + ");" +
                        "INSERT INTO " + table + " SELECT n, 'Úsek ' || n FROM generate_series(1, " + to_string(rows) + ") n;");
        objects.run("table " + table + " PLANT ITEM public." + table);
    };
    make("items", item_count);
    for (const char* table : screens) make(table, item_count);
    make("pictures", 1, ", data BYTEA");
    database.client("CREATE EXTENSION lo;");
    make("films", 2, ", data lo");
    database.client("CREATE TRIGGER tidy BEFORE UPDATE ON films FOR EACH ROW EXECUTE FUNCTION lo_manage(data);");
}

Clients make_clients(Ledger& ledger, const DatabaseWords& objects, const ipc::KernelAddress& listener) {
    Clients clients;
    for (int count = 0; count < 6; ++count) clients.push_back(std::make_unique<Writer>(ledger));
    clients.push_back(std::make_unique<Report>(objects));
    for (const char* table : screens) clients.push_back(std::make_unique<Screen>(objects, table));
    for (const char* table : {"pictures", "films"}) clients.push_back(std::make_unique<Pictures>(objects, table));
    clients.push_back(std::make_unique<Operator>(objects));
    clients.push_back(std::make_unique<VisitingConsole>(listener));
    return clients;
}

std::string measure_blob(Kernel& kernel, const DatabaseWords& objects) {
    using Clock = std::chrono::steady_clock;
    const Blob film = some_bytes(64'000'000);
    const auto request = blob_request(objects.names(), "films data 65536 (2)");
    const auto rate_since = [&](Clock::time_point start) {
        return to_string(std::ssize(film) / ((Clock::now() - start) / 1us));
    };

    Clock::time_point start = Clock::now();
    require(outcome_of(*put_blob(kernel, request, film)) == "OK", "the large BLOB is not stored");
    const std::string up = rate_since(start);
    Blob read;
    read.reserve(film.size());
    start = Clock::now();
    get_blob(kernel, request, [&](Bytes block) { read.insert(read.end(), block.begin(), block.end()); });
    const std::string down = rate_since(start);
    require(read == film, "the large BLOB is wrong");
    return "a BLOB of 64 MB: " + up + " MB/s up, " + down + " MB/s down";
}
