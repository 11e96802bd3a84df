// Measures how fast lines are written to the log. The limits: One thread reaches at least half the rate of a simple loop that
// opens the file, appends the line and closes the file. Eight threads together reach at least half the rate of one thread. With
// one remote console that reads, one thread keeps at least 60 % of its rate, with four such consoles 35 %, and with one console
// that does not read 85 %.
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include <fcntl.h>
#include <unistd.h>

#include "console/hub/hub.h"
#include "console/hub/line.h"
#include "messages/packages.h"
#include "messages/stream/observers.h"
#include "platform/thread.h"
#include "process/diagnostics/debug_categories.h"
#include "streams/connection/default_acceptors.h"
#include "streams/connection/listener.h"
#include "tests/kernel/remote_console.h"
#include "values/nrcalendar/pictures.h"

namespace {

constexpr int lines = 200'000;
const std::string text = "ReadRecord: SELECT ID, NAME, VALUE FROM MEASUREMENTS WHERE ID BETWEEN 100 AND 200";

double seconds(const std::function<void()>& action) {
    const auto start = std::chrono::steady_clock::now();
    action();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void print_rate(const char* name, double taken) { std::printf("%-24s %9.0f lines/s\n", name, lines / taken); }

void append_in_a_bare_loop(const std::string& file) {
    const std::string line = "[2026-12-15 10:20:30.125]I " + text + "\r\n";
    for (int i = 0; i < lines; ++i) {
        const int descriptor = open(file.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0666);
        if (write(descriptor, line.data(), line.size()) < 0) std::perror("write");
        close(descriptor);
    }
}

void put_lines(int count) {
    for (int i = 0; i < count; ++i) cono::Put_Line(text, cono::Line_Kind::I);
}

void put_lines_in_threads(int count) {
    std::vector<platform::Thread> writers;
    for (int i = 0; i < count; ++i) writers.emplace_back("writer", 0, [count] { put_lines(lines / count); });
    for (platform::Thread& writer : writers) writer.join();
}

enum class Consoles : bool { standing_still, reading };

// The time for the lines of one thread. They are written in steps with new consoles for each step, which are so short that no
// console is cut off.
double seconds_with(int count, Consoles behaviour, std::int32_t port) {
    constexpr int steps = 4;
    double taken = 0;
    for (int step = 0; step < steps; ++step) {
        std::vector<stand_in::RemoteConsole> consoles;
        for (int i = 0; i < count; ++i) {
            consoles.emplace_back(ipc::KernelAddress{.host1 = "127.0.0.1", .host2 = "", .port = port}).start();
            consoles.back().next();
        }
        const std::string last = "the end of " + std::to_string(nrcalendar::Clock());
        std::vector<std::jthread> readers;
        if (behaviour == Consoles::reading) {
            for (auto& console : consoles) readers.emplace_back([&] { console.read_until(last); });
        }
        taken += seconds([] { put_lines(lines / steps); });
        cono::Put_Line(last, cono::Line_Kind::I);
    }
    return taken;
}

void print_share(const char* name, double taken, double alone) {
    std::printf("%-24s %9.0f lines/s %4.0f %%\n", name, lines / taken, 100 * alone / taken);
}

} // namespace

// An optional argument names the directory for the files, because file systems differ in speed.
int main(int count, char** arguments) {
    const std::filesystem::path parent = count > 1 ? arguments[1] : std::filesystem::temp_directory_path();
    const std::string directory = parent / "quillon-log-lines";
    std::filesystem::create_directories(directory);
    nrcalendar::InitLocalTimeOffset();
    cono::Start_Up();
    debuginfo::Set(cono::categories.file_log, true, true);
    messages::register_packages();
    taskpool_pools::Create_Pools();
    dccono::Start_Up();
    cono::Init({.screen = false, .directory = directory});
    ipc::server::TLISTENER listener(default_dcsd_sockaccept::Register_Acceptors());
    const std::int32_t port = listener.Start_Listener(0).value();

    for (int round = 0; round < 3; ++round) {
        print_rate("bare loop", seconds([&] { append_in_a_bare_loop(directory + "/bare"); }));
        const double alone = seconds([] { put_lines(lines); });
        print_rate("one thread", alone);
        print_share("one console reads", seconds_with(1, Consoles::reading, port), alone);
        print_share("four consoles read", seconds_with(4, Consoles::reading, port), alone);
        print_share("one console stands still", seconds_with(1, Consoles::standing_still, port), alone);
        print_rate("eight threads", seconds([] { put_lines_in_threads(8); }));
    }
    std::filesystem::remove_all(directory);
    return 0;
}
