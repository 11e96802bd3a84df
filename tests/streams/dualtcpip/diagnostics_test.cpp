#include "streams/dualtcpip/diagnostics.h"

#include <gtest/gtest.h>

#include "process/diagnostics/debug_categories.h"
#include "tests/support/dual_site.h"
#include "tests/support/relay.h"

namespace t3iostream_dualtcpip {
namespace {

// Switches on a debug category while the object exists.
struct SwitchedOn {
    explicit SwitchedOn(std::string_view category) {
        Unit_Start();
        debuginfo::Set_By_Pattern(category, true, true);
    }
    ~SwitchedOn() { debuginfo::Set_By_Pattern("*.TRANSPORT.*", false, true); }
};

} // namespace

TEST_F(DualStream, Statistics) {
    Site site(patient);
    const Wire wire(site, "\0\1\0"s);
    const Chain chain = site.next_stream();
    const auto answers = [&](std::string_view command, const std::string& line) {
        const auto object = living_streams().at(0);
        written.take();
        lines.clear();
        return rti::executive::Execute({object.index, object.serial}, command) == "" && has_line(line);
    };
    write(chain, "four");
    write(chain, "five.");
    EXPECT_TRUE(answers("stats_show all", "I DualTCPIP::RTI::STATS_SHOW:  Total blocks = 2 Total size = 9 Avg block size = 5"));
    EXPECT_TRUE(answers("stats_reset", "I DualTCPIP::RTI::STATS_RESET:"));
    EXPECT_TRUE(answers("stats_show", "I DualTCPIP::RTI::STATS_SHOW:  no blocks yet."));
    EXPECT_TRUE(answers("STATS_SHOW", "E DualTCPIP::RTI:: Unknown command."));
}

TEST_F(DualStream, Traces) {
    const SwitchedOn traces("DBG.TRANSPORT.DUALTCPIP");
    Site site(patient);
    Relay a(site.port()), b(site.port());
    const Chain client = connect(a.port(), b.port(), CHANNEL_A, patient);
    const Chain server = site.next_stream();
    EXPECT_TRUE(channels_become(client, true, true) && channels_become(server, true, true));
    const auto comes = [&](const std::string& text) { return eventually([&] { return has_line("D DualTCPIP::" + text); }); };
    EXPECT_TRUE(comes(" channel =CHANNEL_B connected OK to 127.0.0.1: " + std::to_string(b.port())));
    EXPECT_TRUE(comes("*** ATTACHED ***   channel =CHANNEL_A"));

    EXPECT_TRUE(eventually([&] { // until the stream writes on the preferred channel
        const std::size_t before = a.bytes_passed();
        write(client, "x");
        return read(server) == "x" && a.bytes_passed() > before;
    }));
    write(server, "acknowledged");
    EXPECT_EQ(read(client), "acknowledged");
    write(client, "one");
    write(client, "two");
    a.cut();
    EXPECT_TRUE(comes("Write channel switch to CHANNEL_B Reason: disconnected Msgs re-sent = 2"));
}

TEST_F(DualStream, FaultsOnPurposeLoseNothing) {
    Site site(lively);
    Chain client, server;
    const std::string banner = "D DualTCPIP::### TDebug_Task ***  ";
    const auto has_happened = [&](const std::string& action) {
        return has_line(banner + action + " =CHANNEL_A") || has_line(banner + action + " =CHANNEL_B");
    };
    const SwitchedOn faults("TEST.TRANSPORT.DUALTCPIP_RUNDEBUG");
    int number = 0;
    EXPECT_TRUE(eventually([&] {
        if (!client) {
            client = connect(site.port(), site.port(), CHANNEL_ANY, lively);
            server = site.next_stream();
        }
        write(client, std::to_string(++number));
        const std::string arrived = read(server);
        if (arrived == "end") { // both sides simulate faults, so both channels may be lost
            client.reset();
        } else {
            EXPECT_EQ(arrived, std::to_string(number));
        }
        return has_happened("closing socket channel") && has_happened("simulate timeout channel") &&
               has_happened("closing socket channel after timeout");
    }));
}

} // namespace t3iostream_dualtcpip
