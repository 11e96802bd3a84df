// numbered-inserts ADDRESS PORT
//
// A stand-in kernel on two networks, with this address and the one after it. It makes the process that connects insert the rows
// 1, 2, 3 ... into the table `numbers` of the data source "plant". From time to time it reads the last rows back. It checks
// every answer. When its standard input ends or the process has gone, it writes
//
//     answered ROWS longest_pause MILLISECONDS
//
// The exit code is 1 when an answer was wrong or came without a request.
#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <iostream>
#include <limits>
#include <string>
#include <thread>

#include "platform/terminal/terminal.h"
#include "tests/kernel/words/database_words.h"
#include "values/nrcalendar/calendar.h"

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr int rows_read_back = 500; // so many that the answer needs several frames

std::atomic<int> answered = 0;
std::atomic<Clock::duration> longest_pause{};

[[noreturn]] void finish(const std::string& fault = {}) {
    if (!fault.empty()) std::cout << "WRONG: " << fault << '\n';
    std::cout << "answered " << answered << " longest_pause " << longest_pause.load() / 1ms << std::endl;
    std::_Exit(fault.empty() ? 0 : 1);
}

// The text in the row with this number. The shell script that runs this program computes the same text.
std::string note_of(int number) {
    std::string note;
    for (int i = 0; i <= number % 25; ++i) note += std::to_string(number) + "-";
    return note;
}

void expect(stand_in::DatabaseWords& words, const std::string& request, const std::string& answer) {
    const Clock::time_point start = Clock::now();
    const std::string got = words.run(request).text();
    longest_pause = std::max(longest_pause.load(), Clock::now() - start);
    if (got != answer) finish(request + "\nis answered with " + got);
}

void insert_until(const std::atomic<bool>& stop, stand_in::Kernel& kernel) {
    stand_in::DatabaseWords words(kernel);
    words.run("database PLANT plant");
    words.run("defined");
    expect(words, "connect c PLANT", "OK");
    std::string rows;
    for (int number = 1; !stop; ++number) {
        expect(words, "execute c INSERT INTO numbers VALUES (" + std::to_string(number) + ", '" + note_of(number) + "')",
               "OK, 1 rows");
        answered = number;
        rows += "\n" + std::to_string(number) + "|" + note_of(number);
        if (number % rows_read_back == 0) {
            const std::string condition = "number > " + std::to_string(number - rows_read_back);
            expect(words, "select PLANT INT,TXT SELECT * FROM numbers WHERE " + condition + " ORDER BY 1", "OK" + rows);
            rows.clear();
        }
        if (kernel.next<m::CTRANSSTATUS>()) finish("an answer that nobody has asked for");
        std::this_thread::sleep_for(2ms);
    }
}

} // namespace

int main(int argument_count, char** arguments) {
    if (argument_count != 3) return 2;
    platform::survive_lost_readers();
    nrcalendar::InitLocalTimeOffset();
    stand_in::Kernel kernel({}, arguments[1], std::stoi(arguments[2]));
    kernel.open(stand_in::Way::dual);
    std::cout << "listening" << std::endl;
    kernel.wait_for<m::CCONNECTMESS>();

    std::atomic<bool> stop = false;
    const std::jthread input([&] {
        std::cin.ignore(std::numeric_limits<std::streamsize>::max());
        stop = true;
    });
    const std::jthread loss([&] {
        while (!kernel.wait_for_end()) {
        }
        finish();
    });
    try {
        insert_until(stop, kernel);
    } catch (const std::exception& failure) {
        if (!kernel.wait_for_end(10s)) finish(failure.what());
    }
    kernel.close();
}
