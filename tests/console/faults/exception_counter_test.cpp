#include "console/faults/exception_counter.h"

#include <gtest/gtest.h>

#include <sstream>
#include <stdexcept>
#include <vector>

#include "base/errors.h"
#include "platform/thread.h"
#include "process/diagnostics/run_time_information.h"
#include "tests/support/written_lines.h"

namespace {

std::string ask(std::string_view command) {
    static const rti::executive::Registration object = [] {
        const WrittenLines written;
        exceptmgmt::Install();
        const rti::executive::TRTIPDESCR known = rti::executive::List_Registered().back();
        EXPECT_EQ(known.name, "RTI::ExceptionCount");
        return rti::executive::Registration{known.index, known.serial};
    }();
    return rti::executive::Execute(object, command).value_or("gone");
}

int count() { return std::stoi(ask("show").substr(std::string("Exception count =").size())); }

void raise_and_handle(const auto& exception) {
    try {
        throw exception;
    } catch (const std::exception&) {
    }
}

// The traced lines, without the rules above and below them.
std::vector<std::string> traced() {
    std::istringstream listing(ask("showtrace"));
    std::vector<std::string> lines;
    for (std::string line; std::getline(listing, line);) lines.push_back(line);
    EXPECT_EQ(lines.front(), "{{" + std::string(54, '-'));
    EXPECT_EQ(lines.back(), "}}" + std::string(54, '-'));
    return {lines.begin() + 1, lines.end() - 1};
}

} // namespace

TEST(ExceptionCount, AnswersCommands) {
    ask("reset");
    EXPECT_EQ(ask("show"), "Exception count = 0\n");
    for (const char* unknown : {"Show", "show ", ""}) EXPECT_TRUE(ask(unknown).starts_with("USAGE:\n  show\n")) << unknown;
    EXPECT_THROW(static_cast<void>(std::string().at(1)), std::out_of_range);
    WrittenLines::take();
    EXPECT_EQ(ask("show"), "Exception count = 1\n");
    EXPECT_EQ(WrittenLines::take(), (std::vector<std::string>{"I RTI::ExceptionCount::Request:", "I show",
                                                              "I RTI::ExceptionCount::Response:", "I Exception count = 1\n"}));
}

TEST(ExceptionCount, KeepsTheLastTwentyWhileItTraces) {
    ask("starttrace");
    for (int number = 1; number <= 24; ++number) raise_and_handle(errors::RANGE_ERROR("number " + std::to_string(number)));
    // The limits for the message and for the whole text are both inside a character.
    const std::string long_message = std::string(2000, 'y').replace(979, 2, "ž").replace(999, 2, "ž");
    raise_and_handle(std::runtime_error(long_message));
    ask("stoptrace");
    raise_and_handle(errors::RANGE_ERROR("later"));

    const std::vector<std::string> lines = traced();
    ASSERT_EQ(lines.size(), 20u);
    constexpr std::size_t lead = std::string_view("EX: 2026-12-31 23:59:59.999").size();
    EXPECT_TRUE(lines[0].substr(lead).starts_with("RANGE_ERROR: number 6 0x")) << lines[0];
    EXPECT_TRUE(lines[18].substr(lead).starts_with("RANGE_ERROR: number 24 0x")) << lines[18];
    EXPECT_TRUE(lines[19].substr(lead).starts_with("std::runtime_error: yyyy")) << lines[19];
    EXPECT_EQ(lines[19].size(), lead + 999);
}

TEST(ExceptionCount, LosesNoneOfManyThreads) {
    ask("starttrace");
    const int before = count();
    std::vector<platform::Thread> threads;
    for (int number = 0; number < 8; ++number) {
        threads.emplace_back("raiser", 0, [] {
            for (int pair = 0; pair < 5000; ++pair) {
                raise_and_handle(errors::RANGE_ERROR("own"));
                try {
                    static_cast<void>(std::string().at(1));
                } catch (const std::out_of_range&) {
                }
            }
        });
    }
    for (platform::Thread& thread : threads) thread.join();
    EXPECT_EQ(count() - before, 80'000);
    ask("stoptrace");
    EXPECT_EQ(traced().size(), 20u);
}
