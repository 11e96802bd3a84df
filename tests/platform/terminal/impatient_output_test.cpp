#include "platform/terminal/impatient_output.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <regex>
#include <string>
#include <thread>

#include <fcntl.h>
#include <sys/socket.h>

#include "tests/support/eventually.h"

using namespace std::chrono_literals;
using platform::Descriptor;
using platform::ImpatientOutput;

namespace {

struct Ends {
    Descriptor reader;
    Descriptor writer;

    std::string read_what_is_there() const {
        ::fcntl(reader.number(), F_SETFL, O_NONBLOCK);
        std::string all;
        std::array<char, 4096> block{};
        for (ssize_t count = 0; (count = ::read(reader.number(), block.data(), block.size())) > 0;) {
            all.append(block.data(), static_cast<std::size_t>(count));
        }
        return all;
    }
};

Ends pipe_ends() {
    int ends[2]{-1, -1};
    EXPECT_EQ(::pipe(ends), 0);
    return {Descriptor(ends[0]), Descriptor(ends[1])};
}

Ends socket_ends() {
    int ends[2]{-1, -1};
    EXPECT_EQ(::socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
    return {Descriptor(ends[0]), Descriptor(ends[1])};
}

// The two ends of a pseudo-terminal. Empty on a minimal system that does not provide one.
Ends terminal_ends() {
    Descriptor screen(::posix_openpt(O_RDWR | O_NOCTTY));
    if (::grantpt(screen.number()) != 0 || ::unlockpt(screen.number()) != 0) return {};
    Descriptor terminal(::open(::ptsname(screen.number()), O_RDWR | O_NOCTTY));
    return {std::move(screen), std::move(terminal)};
}

} // namespace

TEST(ImpatientOutput, CountsWhatAReaderMissesWhoStandsStill) {
    for (const auto make : {&pipe_ends, &socket_ends, &terminal_ends}) {
        const Ends ends = make();
        if (!ends.writer) continue;
        ImpatientOutput output(ends.writer.number(), 200ms);
        const std::string line = std::string(300, 'x') + "$\n";
        long lines = 0;
        const auto start = std::chrono::steady_clock::now();
        for (; lines < 5000; ++lines) output.write(line);
        EXPECT_LT(std::chrono::steady_clock::now() - start, 100 * 200ms) << "each line waits";
        EXPECT_EQ(::fcntl(ends.writer.number(), F_GETFL) & O_NONBLOCK, 0);

        std::string shown;
        ASSERT_TRUE(eventually([&] {
            shown += ends.read_what_is_there();
            if (shown.find('#') != std::string::npos) return true;
            output.write("#\n");
            ++lines;
            return false;
        }));
        output.write("end");
        ASSERT_TRUE(eventually([&] { return (shown += ends.read_what_is_there()).ends_with("end"); }));

        std::erase(shown, '\r');
        std::erase(shown, 'x');
        long told = 0;
        const std::regex notice("\n([0-9]+) lines were not shown\\.\n"), whole_line("[$#]\n");
        for (std::sregex_iterator each(shown.begin(), shown.end(), notice), end; each != end; ++each) {
            told += std::stol((*each)[1]);
        }
        shown = std::regex_replace(shown, notice, "");
        EXPECT_GT(told, 0);
        EXPECT_EQ(std::ranges::count(shown, '\n') + told, lines);
    }
}

TEST(ImpatientOutput, WaitsForAReaderWhoIsOnlySlow) {
    Ends ends = pipe_ends();
    ASSERT_EQ(::fcntl(ends.writer.number(), F_SETPIPE_SZ, 4096), 4096);
    const std::string text = std::string(5000, 'x') + "\n";
    std::string shown;
    // The reader takes longer to read a page of output, which would make room, than the writer waits.
    std::jthread reader([&] {
        std::array<char, 20> block{};
        for (ssize_t count = 0; (count = ::read(ends.reader.number(), block.data(), block.size())) > 0;) {
            shown.append(block.data(), static_cast<std::size_t>(count));
            if (shown.size() < 4096) std::this_thread::sleep_for(12ms);
        }
    });
    ImpatientOutput(ends.writer.number(), 2s).write(text);
    ends.writer.close();
    reader.join();
    EXPECT_EQ(shown, text);
}
