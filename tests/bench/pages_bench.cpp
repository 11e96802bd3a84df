// Measures the time and the memory for a browser that shows a million rows of four columns in pages of 100. A plain loop of
// ODBC calls in a process of its own is compared with the program, which gets its requests from the stand-in kernel. This is
// done on each database.
//
//     tests/odbc/with_databases build/release/tests/bench/pages_bench [ROWS [sqlite|postgresql|mariadb]]
//
// The limits for the program, compared with the plain loop: opening takes at most 1.15 times as long; showing a page and
// editing a cell take at most 0.5 ms more, both at the beginning and at the end of the table; the memory peak is at most 16 MB
// higher. After the browser has closed, the program uses at most 16 MB more than before.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <functional>
#include <stdexcept>
#include <string>
#include <vector>

#include <unistd.h>

#include "messages/m-o/browser.h"
#include "messages/m-o/notices.h"
#include "quillon/nrstruct_sql/login.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "quillon/nrstruct_sql/statement.h"
#include "tests/kernel/words/database_words.h"
#include "tests/odbc/test_database.h"
#include "tests/program/quillon_process.h"
#include "tests/support/test_settings.h"
#include "values/global/record.h"

using namespace nrstruct_sql;
using Clock = std::chrono::steady_clock;

namespace {

constexpr int page_size = 100, repetitions = 100;

void check(bool success, const std::string& what) {
    if (!success) throw std::runtime_error("failed: " + what);
}

// --- figures

struct Figures {
    double opening = 0;        // milliseconds, like the next two
    double page[2], cell[2];   // medians at the beginning and at the end of the table
    double peak = 0, left = 0; // MB above what the process had before the opening
};

double milliseconds(const std::function<void()>& work) {
    const auto start = Clock::now();
    work();
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

double median(const std::function<void(int)>& work) {
    std::vector<double> times;
    for (int number = 0; number < repetitions; ++number) times.push_back(milliseconds([&] { work(number); }));
    std::ranges::sort(times);
    return times[times.size() / 2];
}

// "VmRSS" or "VmHWM" of a process, in MB.
double memory(std::int32_t process, const std::string& name) {
    std::ifstream file("/proc/" + std::to_string(process) + "/status");
    double kilobytes = 0;
    for (std::string word; file >> word;) {
        if (word == name + ":") file >> kilobytes;
    }
    return kilobytes / 1024;
}

// Does the same work with the plain loop and with the program. `Browser` can open, show the page with a given number, set a
// cell in a row of that page, and close.
template <class Browser>
Figures measure(Browser& browser, std::int32_t process, int rows, int first_value) {
    Figures figures;
    const double before = memory(process, "VmRSS");
    figures.opening = milliseconds([&] { browser.open(); });
    for (const int end : {0, 1}) {
        const int first = end ? rows / page_size - repetitions + 1 : 1;
        figures.page[end] = median([&](int number) { browser.show(first + number); });
        figures.cell[end] = median([&](int number) { browser.set_level(number + 1, first_value + number); });
    }
    figures.peak = memory(process, "VmHWM") - before;
    browser.close();
    figures.left = memory(process, "VmRSS") - before;
    return figures;
}

// --- the plain loop

class Plain {
public:
    explicit Plain(const std::string& data_source) {
        check(OpenDatabase(data_source, connection_, "", "", "", false), connection_.last_error);
    }

    void open() {
        check(MyAllocStmt(connection_, select_) == SQL_SUCCESS, "allocate");
        const SQLHSTMT handle = select_.handle();
        succeed(sql_3x::utils::SQLSetScrollOptions(handle, SQL_CONCUR_READ_ONLY, SQL_SCROLL_STATIC, page_size));
        succeed(SQLPrepareW(handle, WideText("SELECT id,name,level,taken FROM items").data(), SQL_NTS));
        succeed(SQLExecute(handle));
        SQLLEN count = 0;
        if (SQLRowCount(handle, &count) != SQL_SUCCESS || count <= 0) execute("SELECT COUNT(*) FROM items");
        succeed(SQLBindCol(handle, 1, SQL_C_SBIGINT, ids_, sizeof *ids_, indicators_[0]));
        succeed(SQLBindCol(handle, 2, SQL_C_WCHAR, names_, sizeof *names_, indicators_[1]));
        succeed(SQLBindCol(handle, 3, SQL_C_DOUBLE, levels_, sizeof *levels_, indicators_[2]));
        succeed(SQLBindCol(handle, 4, SQL_C_TYPE_TIMESTAMP, times_, sizeof *times_, indicators_[3]));
        show(1);
    }

    void show(int page) {
        succeed(sql_3x::utils::SQLExtendedFetch(false, select_.handle(), SQL_FETCH_ABSOLUTE, (page - 1) * page_size + 1,
                                                fetched_, statuses_));
        check(fetched_ == page_size && Commit(connection_), "page");
    }

    void set_level(int row, double level) {
        const std::string condition = " WHERE id = " + std::to_string(ids_[row - 1]);
        execute("SELECT COUNT(*) FROM items" + condition);
        execute("UPDATE items SET level = " + std::to_string(level) + condition);
        check(Commit(connection_), "commit");
    }

    void close() { select_.free(); }

private:
    static void succeed(SQLRETURN result) { check(SQL_SUCCEEDED(result), "a call of the plain loop"); }

    void execute(const std::string& text) {
        Statement statement;
        succeed(MyAllocStmt(connection_, statement));
        succeed(SQLExecDirectW(statement.handle(), WideText(text).data(), SQL_NTS));
        std::int64_t count = 0;
        if (text.starts_with("SELECT")) succeed(Fetch_Integer(connection_, statement, count));
    }

    TDBCONNECTION connection_;
    SQLBIGINT ids_[page_size];
    SQLWCHAR names_[page_size][41];
    double levels_[page_size];
    SQL_TIMESTAMP_STRUCT times_[page_size];
    SQLLEN indicators_[4][page_size];
    SQLUSMALLINT statuses_[page_size];
    SQLULEN fetched_ = 0;
    Statement select_;
};

// Starts this program again for the plain loop, so that the memory of that process belongs only to the loop.
Figures measure_plain(const std::string& data_source, int rows) {
    const std::string command = "/proc/" + std::to_string(getpid()) + "/exe " + std::to_string(rows) + " plain " + data_source;
    std::FILE* const pipe = popen(command.c_str(), "r");
    Figures figures;
    const bool is_read = pipe && std::fread(&figures, sizeof figures, 1, pipe) == 1;
    check(pipe && pclose(pipe) == 0 && is_read, command);
    return figures;
}

// --- the program

class Program {
public:
    Program(const std::string& data_source, const std::string& table) {
        kernel_.wait_for<m::CCONNECTMESS>();
        words_.run("database PLANT " + data_source + " PRE=1;NTC=1");
        words_.run("structure ITEM id:INT name:TEXT level:REAL taken:TIMA");
        words_.run("table ITEMS PLANT ITEM " + table);
        words_.run("defined");
        check(words_.run("read ITEMS (1)").outcome == "OK", "reading a row"); // now it knows the columns
    }
    std::int32_t process() const { return quillon_.id(); }

    void open() {
        m::o::CGETDBP request;
        request.User = user;
        request.TableId = static_cast<std::uint32_t>(words_.number("ITEMS"));
        request.PageSize = page_size;
        request.access_mode = 2;
        request.TransactId = browser_;
        kernel_.send(request);
        kernel_.wait_for<m::o::COBJOPENRESP>();
        take_page();
    }

    void show(int page) {
        m::o::CDBPCTRL request;
        request.User = user;
        request.ConnectId = browser_;
        request.Control = mess32::TLISTCOMMAND::PAGELST;
        request.PageNr = page;
        kernel_.send(request);
        take_page();
    }

    void set_level(int row, double level) {
        m::o::DBSNV request;
        request.ConnectId = browser_;
        request.Row = row;
        request.Col = 3;
        request.value = global::TUNIVAL(global::TUNIVALKIND::RE, level);
        request.value.status = global::TSTATUSBIT::VALID;
        const std::string outcome = stand_in::outcome_of(*ask(kernel_, request).message);
        check(outcome == "OK", outcome);
    }

    void close() {
        stand_in::close(kernel_, browser_);
        words_.run("read ITEMS (1)"); // waits until the browser has closed, as there is only one connection
    }

private:
    void take_page() { check(global::Rec_Rows(kernel_.wait_for<m::o::DBNV>()->value) == page_size, "page"); }

    static constexpr std::uint32_t user = 7;
    const std::int32_t browser_ = stand_in::next_request();
    stand_in::Kernel kernel_;
    const QuillonProcess quillon_{kernel_.options()};
    stand_in::DatabaseWords words_{kernel_};
};

// --- side by side

void fill(const TestDatabase& database, int rows) {
    const std::string last = std::to_string(rows), time = "'2024-07-02 03:04:05.678'";
    const auto create = [](const std::string& time_type) {
        return "CREATE TABLE items (id INTEGER PRIMARY KEY, name VARCHAR(40), level DOUBLE PRECISION, taken " + time_type +
               "); INSERT INTO items ";
    };
    if (database.engine() == Engine::mariadb) {
        database.client(create("DATETIME(3)") + "SELECT seq, CONCAT('item ', seq), 0.5, " + time + " FROM seq_1_to_" + last +
                        ";");
    } else {
        database.client(create("TIMESTAMP") + "SELECT value, 'item ' || value, 0.5, " + time + " FROM generate_series(1, " +
                        last + ") AS value; ANALYZE;");
    }
}

void compare(const std::string& name, Engine engine, int rows) {
    const TestDatabase database(engine);
    fill(database, rows);
    database.client("SELECT COUNT(name) FROM items;"); // so that neither of the two has to read the table first
    const Figures plain = measure_plain(database.data_source(), rows);
    Program program(database.data_source(), engine == Engine::postgresql ? "public.items" : "items");
    const Figures own = measure(program, program.process(), rows, 1000);

    std::printf("%s, %d rows\n", name.c_str(), rows);
    std::printf("  opening:          plain %7.0f ms, program %7.0f ms: %.2f times\n", plain.opening, own.opening,
                own.opening / plain.opening);
    const auto show = [](const char* what, int end, double of_plain, double of_program) {
        std::printf("  %s at the %s plain %7.3f ms, program %7.3f ms: %+.3f ms\n", what, end ? "end:  " : "start:", of_plain,
                    of_program, of_program - of_plain);
    };
    for (const int end : {0, 1}) show("page", end, plain.page[end], own.page[end]);
    for (const int end : {0, 1}) show("cell", end, plain.cell[end], own.cell[end]);
    std::printf("  memory at most:   plain %7.1f MB, program %7.1f MB: %+.1f MB; after the close %+.1f MB\n", plain.peak,
                own.peak, own.peak - plain.peak, own.left);
    std::fflush(stdout);
}

} // namespace

int main(int argument_count, char** arguments) {
    const int rows = argument_count > 1 ? std::stoi(arguments[1]) : 1'000'000;
    const std::string only = argument_count > 2 ? arguments[2] : "";
    check(rows >= 2 * repetitions * page_size, "too few rows");
    Initialize();
    if (only == "plain") {
        Plain plain(arguments[3]);
        const Figures figures = measure(plain, getpid(), rows, 1);
        return std::fwrite(&figures, sizeof figures, 1, stdout) == 1 ? 0 : 1;
    }
    const TestSettings settings;
    const auto run = [&](const std::string& name, Engine engine) {
        if (only.empty() || only == name) compare(name, engine, rows);
    };
    run("sqlite", Engine::sqlite);
    run("postgresql", Engine::postgresql);
    run("mariadb", Engine::mariadb);
}
