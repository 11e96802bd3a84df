// plant MINUTES PROGRAM: simulates the kernel, the clients and the faults of a plant. Start it with `run_plant`, which prepares
// the database, the network and the service manager.
//
// The exit code is 0 when all of this is true: every request got one correct answer; no kind of client has failed for a whole
// minute; one remote console has got every line; the ledger agrees with the database; the service has stopped properly; and
// memory, threads and descriptors have not grown between the second and the last sixth of the time. The growth is checked only
// when the test runs for at least half an hour, because the network cuts repeat every five minutes.
#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <map>
#include <mutex>
#include <stdexcept>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "messages/m/control.h"
#include "platform/terminal/terminal.h"
#include "tests/kernel/remote_console.h"
#include "tests/plant/clients.h"
#include "tests/plant/service.h"
#include "tests/support/credentials.h"
#include "tests/support/test_settings.h"
#include "values/lines.h"
#include "values/nrcalendar/calendar.h"

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using std::to_string;

// The kernel's addresses on the two networks. The remote consoles connect to the program through the same addresses.
constexpr const char* networks[] = {"127.0.0.11", "127.0.0.12"};

// Interruptions of one of the networks. The long one lasts longer than a channel waits before it gives up.
struct Cut {
    std::chrono::seconds begin, end;
    int network;
};
constexpr Cut cuts[] = {{20s, 40s, 1}, {90s, 165s, 1}, {230s, 250s, 2}};
constexpr auto cycle = 300s;

// --- messages

const Clock::time_point start = Clock::now();
std::atomic<int> faults = 0;

void say(const std::string& text) {
    std::printf("%5ld s  %s\n", static_cast<long>((Clock::now() - start) / 1s), text.c_str());
    std::fflush(stdout);
}
void check(bool condition, const std::string& fault) {
    if (condition) return;
    ++faults;
    say("FAULT: " + fault);
}
void guarded(const std::string& who, const std::function<void()>& work) try { work(); } catch (const std::exception& failure) {
    check(false, who + ": " + std::string(failure.what()).substr(0, 2000));
}

// --- the clients at work

class Tallies {
public:
    void count(const std::string& name, bool is_done, Clock::duration time) {
        const std::scoped_lock guard(lock_);
        Tally& tally = tallies_[name];
        ++(is_done ? tally.done : tally.failed);
        tally.slowest = std::max(tally.slowest, time);
        tally.longest_gap = std::max(tally.longest_gap, Clock::now() - tally.last_done);
        if (is_done) tally.last_done = Clock::now();
    }
    void report() const {
        for (const auto& [name, tally] : tallies_) {
            say(name + ": " + to_string(tally.done) + " pieces of work done, " + to_string(tally.failed) +
                " failed; the slowest took " + to_string(tally.slowest / 1ms) + " ms");
            check(tally.longest_gap < 1min && tally.done > 2 * tally.failed, name + " fail too much");
        }
    }

private:
    struct Tally {
        std::int64_t done = 0, failed = 0;
        Clock::duration slowest{}, longest_gap{};
        Clock::time_point last_done = Clock::now();
    };
    std::mutex lock_;
    std::map<std::string, Tally> tallies_;
};

void work_until(const std::stop_token& stop, Client& client, Tallies& tallies) {
    while (!stop.stop_requested()) {
        guarded(client.name, [&] {
            const Clock::time_point begin = Clock::now();
            const bool is_done = client.work();
            tallies.count(client.name, is_done, Clock::now() - begin);
        });
        std::this_thread::sleep_for(client.pause);
    }
    guarded(client.name, [&] { client.finish(); });
}

// Discards the messages that the program sends unasked. Any message that is left is an answer that nobody has asked for.
void clear_away(stand_in::Kernel& kernel) {
    static constexpr std::string_view routine[] = {"M.CCLIENTINFO",
                                                   "M.D.CGETSTRUCTSDEFDATA",
                                                   "M.O.CSENDCHILDRENMSG",
                                                   "M.O.COBJOPENSTD",
                                                   "M.O.RISNV",
                                                   "M.O.NV",
                                                   "M.LOG.CLOGWRITEMSG",
                                                   "M.WD"};
    const auto is_routine = [](const m::CMESSAGE& message) {
        return std::ranges::count(routine, messages::External_Name(message)) > 0;
    };
    while (kernel.next<m::CMESSAGE>({}, is_routine)) {
    }
}

// --- faults

// Interrupts one of the networks; 0 restores both. The rules drop packets when they arrive, because a sender would get an error
// for packets that are dropped when they leave.
void cut_network(int network) {
    std::string rules = "add table ip cuts; add chain ip cuts arriving { type filter hook input priority 0; }; "
                        "flush chain ip cuts arriving";
    if (network > 0) {
        for (const char* side : {"saddr ", "daddr "})
            rules += std::string("; add rule ip cuts arriving ip ") + side + networks[network - 1] + " drop";
    }
    shell("nft '" + rules + "'");
    say(network > 0 ? "network " + to_string(network) + " is cut" : "both networks work");
}

int network_to_cut(Clock::duration time) {
    for (const Cut& cut : cuts) {
        if (time % cycle >= cut.begin && time % cycle < cut.end) return cut.network;
    }
    return 0;
}

// --- figures

using Samples = std::vector<Service::Figures>;
using Figure = double Service::Figures::*;

std::vector<double> sorted(const Samples& samples, Figure figure) {
    std::vector<double> values;
    for (const Service::Figures& sample : samples) values.push_back(sample.*figure);
    std::ranges::sort(values);
    return values;
}
double median(const Samples& samples, Figure figure) { return sorted(samples, figure).at(samples.size() / 2); }

std::string summary(const Samples& samples) {
    const auto spread = [&](Figure figure, int digits) {
        const std::vector<double> values = sorted(samples, figure);
        char text[100];
        std::snprintf(text, sizeof text, "%.*f (%.*f to %.*f)", digits, median(samples, figure), digits, values.front(), digits,
                      values.back());
        return std::string(text);
    };
    return spread(&Service::Figures::megabytes, 1) + " MB, " + spread(&Service::Figures::threads, 0) + " threads, " +
           spread(&Service::Figures::descriptors, 0) + " descriptors";
}

// Allows a little growth, because connections come and go, and each has a thread, a socket and memory of the driver.
void compare(const Samples& early, const Samples& late) {
    const auto growth = [&](Figure figure) { return median(late, figure) - median(early, figure); };
    check(growth(&Service::Figures::megabytes) <= median(early, &Service::Figures::megabytes) / 10, "the memory grows");
    check(growth(&Service::Figures::threads) <= 2, "the threads grow");
    check(growth(&Service::Figures::descriptors) <= 2, "the descriptors grow");
}

// Interrupts the networks and records the figures, once a second.
void watch(const Service& service, stand_in::Kernel& kernel, std::chrono::seconds duration) {
    const Clock::time_point begin = Clock::now();
    const double used_before = service.processor_seconds();
    Samples sixths[6];
    int cut = 0;
    for (int sixth = 0; sixth < 6; ++sixth) {
        for (; Clock::now() < begin + duration * (sixth + 1) / 6; std::this_thread::sleep_for(1s)) {
            if (const int wanted = network_to_cut(Clock::now() - begin); wanted != cut) cut_network(cut = wanted);
            sixths[sixth].push_back(service.figures());
            clear_away(kernel);
        }
        say("sixth " + to_string(sixth + 1) + ": " + summary(sixths[sixth]));
    }
    if (cut != 0) cut_network(0);
    const double share = (service.processor_seconds() - used_before) / static_cast<double>(duration.count());
    say("the program has used " + to_string(static_cast<int>(share * 100)) + " % of a processor");
    if (duration >= 6 * cycle) compare(sixths[1], sixths[5]);
}

// --- the whole

void serve_clients(const Service& service, Ledger& ledger, const stand_in::DatabaseWords& objects,
                   const ipc::KernelAddress& listener, std::chrono::seconds duration) {
    const Clients clients = make_clients(ledger, objects, listener);
    Tallies tallies;
    std::vector<std::jthread> threads;
    for (const auto& client : clients) threads.emplace_back(work_until, std::ref(*client), std::ref(tallies));
    threads.emplace_back([&](const std::stop_token& stop) {
        for (; !stop.stop_requested(); std::this_thread::sleep_for(10s)) ledger.end_some_sessions();
    });
    guarded("the service", [&] { watch(service, ledger.kernel, duration); });
    for (std::jthread& thread : threads) thread.request_stop();
    threads.clear();
    tallies.report();
}

void run_plant(const std::string& program, std::chrono::seconds duration) {
    const TestSettings settings(credentials::server_settings() + credentials::trusted());
    const TestDatabase database(Engine::postgresql);
    std::atomic<std::int64_t> messages = 0;
    stand_in::Kernel kernel({}, networks[0], 0, [&](const m::CMESSAGE&) { ++messages; });
    kernel.open(stand_in::Way::dual);
    const Service service(program, kernel.options());
    kernel.wait_for<m::CCONNECTMESS>();

    stand_in::DatabaseWords objects(kernel);
    objects.run("database PLANT " + database.data_source() + " PRE=2;MAX=16;NTC=5;BRC=2;CLOSE=20");
    Ledger ledger(kernel, database, static_cast<std::uint32_t>(objects.number("PLANT")));
    make_tables(database, objects);
    kernel.performance_variable.define(std::vector<std::string>{"PLANT", "SELF.QLN"});
    objects.run("defined");

    const ipc::KernelAddress listener{ipc::TTRANSPORT_KIND::IPC_DUALTCPIP, networks[0], networks[1], start_listener(kernel)};
    stand_in::RemoteConsole console(listener, false, credentials::client());
    console.start();
    say(console.read_until("|TLS").text);
    std::atomic<bool> is_stopping = false;
    std::jthread reading([&] {
        std::int64_t lines = 0;
        guarded("the console", [&] {
            while (console.next()) ++lines;
        });
        say("the console has got " + to_string(lines) + " lines");
        check(is_stopping, "the console is cut off");
    });

    guarded("the plant", [&] {
        say(measure_blob(kernel, objects));
        serve_clients(service, ledger, objects, listener, duration);
        const Ledger::Audit audit = ledger.audit();
        say("the ledger: " + audit.summary);
        for (const std::string& fault : audit.faults) check(false, fault);
        say("at the end: " + summary({service.figures()}) + "; " + to_string(messages) + " messages have come");
    });

    is_stopping = true;
    const std::string result = service.stop();
    check(result == "success" && kernel.wait_for_end() && kernel.next<m::CDISCONNECT>(), "no orderly stop: " + result);
    reading.join();
    clear_away(kernel);
    for (int count = 0; const auto message = kernel.next<m::CMESSAGE>(); ++count) {
        if (count < 20) check(false, "nobody has asked for " + message->Image());
    }
    if (faults > 0) say("the program's files are in " + service.keep_files());
}

} // namespace

int main(int argument_count, char** arguments) {
    if (argument_count != 3 || !std::getenv("QUILLON_OWN_NETWORK")) { // the rules must not affect the real network
        std::fputs("This is a part of tests/plant/run_plant.\n", stderr);
        return 2;
    }
    platform::survive_lost_readers();
    nrcalendar::InitLocalTimeOffset();
    cono::set_line_writer([](std::string_view, cono::Line_Kind, bool, bool, const cono::LineOptions&) noexcept {});
    guarded("the start", [&] { run_plant(arguments[2], std::chrono::minutes(std::stoi(arguments[1]))); });
    say(faults == 0 ? "all is well" : to_string(faults) + " faults");
    return faults == 0 ? 0 : 1;
}
