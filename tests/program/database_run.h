// Test fixture that runs the program with a stand-in kernel and a real database, which the kernel has defined as PLANT.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>

#include "tests/kernel/words/database_words.h"
#include "tests/kernel/words/upkeep_words.h"
#include "tests/odbc/test_database.h"
#include "tests/program/quillon_process.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"
#include "values/nrcalendar/calendar.h"

class DatabaseRun : public testing::Test {
protected:
    explicit DatabaseRun(Engine engine, const std::string& options = {}, std::string_view more_settings = {})
        : database(engine), quillon(kernel.options() + " " + options, more_settings) {
        nrcalendar::InitLocalTimeOffset(); // as the program does
        kernel.wait_for<m::CCONNECTMESS>();
        run("database PLANT " + database.data_source());
        run("defined");
    }
    ~DatabaseRun() override { EXPECT_EQ(kernel.next<m::CTRANSSTATUS>(), nullptr) << "an answer that nobody has asked for"; }

    struct Exchange {
        std::string request;
        std::string answer;
    };
    stand_in::Reply run(const std::string& line) {
        return upkeep.knows(line.substr(0, line.find(' '))) ? upkeep.run(line) : words.run(line);
    }
    // For the first edit of a browser after a refresh. Until a moment after the new page has come, an edit could still mean the
    // old one, and is refused if that has another row there. Sends the edit again until this is over.
    stand_in::Reply run_when_seen(const std::string& edit) {
        const auto end = std::chrono::steady_clock::now() + stand_in::Kernel::patience;
        for (;;) {
            stand_in::Reply reply = run(edit);
            if (!reply.outcome.starts_with("TR_ERROR PAGE_ERROR") || std::chrono::steady_clock::now() > end) return reply;
        }
    }
    void expect(std::initializer_list<Exchange> exchanges) {
        for (const Exchange& exchange : exchanges) EXPECT_EQ(run(exchange.request).text(), exchange.answer) << exchange.request;
    }
    // The table's name as a table definition needs it when the database definition has no user.
    std::string table(const std::string& name) const {
        return database.engine() == Engine::postgresql ? "public." + name : name;
    }
    // The program's memory in MB: "VmRSS" is the current amount, "VmHWM" the largest one so far.
    double memory(const std::string& name) const {
        std::ifstream file("/proc/" + std::to_string(quillon.id()) + "/status");
        double kilobytes = 0;
        for (std::string word; file >> word;) {
            if (word == name + ":") file >> kilobytes;
        }
        return kilobytes / 1024;
    }
    // The text log of the process.
    std::string text_log() const { return content_of(quillon.directory() / "appl/Sample/trace/Quillon.log"); }

    const TestSettings settings; // of the test program with the kernel
    const WrittenLines written;
    const TestDatabase database;
    stand_in::Kernel kernel;
    QuillonProcess quillon;
    stand_in::DatabaseWords words{kernel};
    stand_in::UpkeepWords upkeep{kernel, words};
};
