// Test fixture for browsers: a `DatabaseRun` whose database has a table ITEMS.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <stdexcept>
#include <string>

#include "messages/m-o/notices.h"
#include "messages/m-o/values.h"
#include "tests/program/database_run.h"

class BrowserRun : public DatabaseRun {
protected:
    explicit BrowserRun(Engine engine) : DatabaseRun(engine) {
        run("structure ITEM id:INT name:TEXT level:REAL taken:TIMA");
        run("table ITEMS PLANT ITEM " + table("items"));
    }
    ~BrowserRun() override {
        EXPECT_EQ(kernel.next<m::o::DBNV>(), nullptr) << "a page that nobody has asked for";
        EXPECT_EQ(kernel.next<m::o::CERRCODERESP>(), nullptr) << "an error that nobody has asked for";
    }

    bool is(Engine engine) const { return database.engine() == engine; }

    // Creates the table `items` with the rows (1, 'item 1', 0.5, `time`), (2, 'item 2', 0.5, `time`) and so on.
    void create_items(int rows, const std::string& id_type = "BIGINT PRIMARY KEY") const {
        std::string text = "CREATE TABLE items (id " + id_type + ", name VARCHAR(6000), level DOUBLE PRECISION, taken " +
                           (is(Engine::mariadb) ? "DATETIME(3)" : "TIMESTAMP") + ");";
        for (int id = 1; id <= rows; ++id) {
            text += id == 1 ? "INSERT INTO items VALUES " : ",";
            text += "(" + std::to_string(id) + ", 'item " + std::to_string(id) + "', 0.5, '" + time + "')";
        }
        database.client(text + ";");
    }
    std::string stored(const std::string& columns = "id, name", const std::string& condition = "1 = 1") const {
        return database.client("SELECT " + columns + " FROM items WHERE " + condition + " ORDER BY 1;");
    }

    // A short form of the answer: the outcome without the error message of the database, and the first cell of the first and
    // the last row.
    std::string brief(const std::string& request) {
        const stand_in::Reply reply = run(request);
        std::string text = reply.outcome;
        if (text.starts_with("TR_ERROR ")) text.resize(std::min(text.find_first_of(" :", 9), text.size()));
        if (!reply.rows.empty()) text += ": " + reply.rows.front().front() + ".." + reply.rows.back().front();
        return text;
    }
    void expect_brief(std::initializer_list<Exchange> exchanges) {
        for (const Exchange& exchange : exchanges) EXPECT_EQ(brief(exchange.request), exchange.answer) << exchange.request;
    }
    // The first two cells of each row in the answer.
    std::string names(const std::string& request) {
        std::string text;
        for (const auto& row : run(request).rows) text += row[0] + "|" + row[1] + "\n";
        return text;
    }

    // Ends all sessions of the program, as a restart of the database server does.
    void end_sessions() const {
        // First those that execute something, so that none of them gets a lock that another one has held.
        if (is(Engine::postgresql)) {
            database.client("SELECT pg_terminate_backend(pid, 30000) FROM (SELECT pid FROM pg_stat_activity "
                            "WHERE datname = current_database() AND pid <> pg_backend_pid() ORDER BY state) AS sessions;");
            return;
        }
        const std::string others =
            " FROM information_schema.processlist WHERE db = DATABASE() AND id <> CONNECTION_ID() ORDER BY command = 'Sleep';";
        for (std::string kills; !(kills = database.client("SELECT CONCAT('KILL ', id, ';')" + others)).empty();) {
            try {
                database.client(kills);
            } catch (const std::runtime_error&) { // the session has ended meanwhile
            }
        }
    }

    const std::string time = "2024-07-02 03:04:05.678";
    const std::string failed = "TR_ERROR ODBC_ERROR", no_row = "TR_ERROR PAGE_ERROR",
                      broken = "TR_ERROR QLN_CONNECTION_BROKEN_ERROR";
};
