// The program with a redundancy group whose kernels announce themselves by multicast.
#include <algorithm>
#include <chrono>
#include <optional>

#include "messages/m-d/structures.h"
#include "tests/kernel/console.h"
#include "tests/kernel/words/database_words.h"
#include "tests/multicast/own_network.h"
#include "tests/odbc/test_database.h"
#include "tests/program/change_over.h"
#include "tests/program/quillon_process.h"
#include "tests/support/eventually.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

using namespace stand_in;
using namespace std::chrono_literals;
using enum mess32::TRDSTATE;

namespace {

struct AnnouncedGroup : InOwnNetwork {
    std::string options() const { return "/RDPLANT /P:" + std::to_string(a->port()); }

    const TestSettings settings;
    const WrittenLines written;
    std::optional<Kernel> a{std::in_place, answering_as(RS_HS), "127.0.0.2"};
    Kernel b{answering_as(RS_HS), "127.0.0.3", a->port()};
};

bool has(const std::string& text, std::string_view part) { return text.find(part) != std::string::npos; }

std::string since_two_were_hot(const QuillonProcess& quillon) {
    const std::string log = quillon.log();
    return log.substr(std::min(log.rfind("TOO MANY HOTs !!!"), log.size()));
}

} // namespace

TEST_F(AnnouncedGroup, FindsTheHotKernelOfItsGroupAndEndsWithIt) {
    const Announcer standby("B", "PLANT", "127.0.0.3", RS_SBS), foreign("C", "OTHER", "127.0.0.3", RS_HS),
        hot("A", "PLANT", "127.0.0.2", RS_HS);
    QuillonProcess quillon(options());
    a->wait_for<m::d::CGETSTRUCTSDEFDATA>();
    EXPECT_EQ(b.next<m::CCONNECTMESS>(), nullptr);
    EXPECT_FALSE(has(quillon.log(), "]E ") || has(quillon.log(), "]W ") || has(quillon.log(), "Send_BCReqInfo"))
        << quillon.log();

    hot.send(std::vector<std::uint8_t>{1, 0, 0, 0, 80});
    quillon.wait_for("  Unmarshall to UNKNOWN MESSAGE: \r\n");
    switch_debug_categories(*a, "+DBG.BROADCAST");
    list_objects(*a);
    const std::vector<std::uint8_t> answer = hot.ask();
    ASSERT_EQ(answer.size(), 185u);
    EXPECT_EQ(std::string(answer.begin(), answer.begin() + 16), std::string("\1\0\0\0\7\0\0\0QUILLON\0", 16));
    EXPECT_EQ(answer[172], 0);
    quillon.wait_for(". Unm beg ...  msg = M.BCAST.CBCREQINFO");
    quillon.wait_for(" OK. Message = M.BCAST.CBCINFO");

    a.reset();
    EXPECT_EQ(quillon.exit_code(), 3);
}

TEST_F(AnnouncedGroup, FollowsChangeOversAndLeavesNothingOpen) {
    const TestDatabase database(Engine::sqlite);
    database.client("CREATE TABLE items (id INTEGER PRIMARY KEY);");
    const std::string definition = "database PLANT " + database.data_source() + " MAX=2";
    Announcer voice_a("A", "PLANT", "127.0.0.2", RS_HS), voice_b("B", "PLANT", "127.0.0.3", RS_SBS);
    QuillonProcess quillon(options());
    a->wait_for<m::d::CGETSTRUCTSDEFDATA>();
    DatabaseWords words(*a);
    for (const std::string line : {definition.c_str(), "defined", "begin t PLANT", "connect c PLANT@t"}) words.run(line);
    EXPECT_EQ(words.run("execute c INSERT INTO items VALUES (1)").text(), "OK, 1 rows");
    m::db::CSTARTDBTRANSACTION waiting; // must wait, as the database has only one connection for transactions
    waiting.DatabaseId = static_cast<std::uint32_t>(words.number("PLANT"));
    waiting.TransactId = next_request();
    a->send(waiting);

    // The next hot kernel is known before the order to change comes, so the process is active again at once.
    voice_a.set_state(RS_SBS);
    voice_b.become_hot();
    quillon.wait_for("RD: Receiv_IamHot from (127.0.0.1)");
    ASSERT_TRUE(eventually([&] { return has(since_two_were_hot(quillon), ";RS_HS;"); }));
    a->send(change_to(RS_SBS, "B"));
    a->wait_for<m::CDISCONNECT>();
    quillon.wait_for("RD: RestoreConnect: HS found.");
    b.wait_for<m::CCONNECTMESS>();
    b.wait_for<m::d::CGETSTRUCTSDEFDATA>();
    words.turn_to(b);
    words.run(definition);
    for (const char* line : {"begin t PLANT", "connect c PLANT@t", "execute c INSERT INTO items VALUES (2)", "commit t"}) {
        EXPECT_TRUE(words.run(line).text().starts_with("OK")) << line;
    }
    EXPECT_EQ(database.client("SELECT id FROM items;"), "2\n");
    const auto late = b.next<m::CTRANSSTATUS>();
    EXPECT_TRUE(!late || outcome_of(*late) != "OK");

    // Now back to the first kernel. This time, the process must wait until a kernel announces that it is hot.
    voice_b.set_state(RS_SBS);
    b.send(change_to(RS_SBS, "A"));
    b.wait_for<m::CDISCONNECT>();
    quillon.wait_for("RD: RestoreConnect: HS not found => WAITING.");
    voice_a.become_hot();
    a->wait_for<m::d::CGETSTRUCTSDEFDATA>();
    words.turn_to(*a);
    EXPECT_EQ(words.run("select PLANT INT SELECT id FROM items").text(), "OK\n2");
    EXPECT_FALSE(watchdog_has_helped(quillon.log())) << quillon.log();
}

// While the process waits for the announcement, it holds the lock of its connection.
TEST_F(AnnouncedGroup, TurnsAwayFromAKernelThatIsNoLongerHot) {
    Announcer voice_a("A", "PLANT", "127.0.0.2", RS_HS), voice_b("B", "PLANT", "127.0.0.3", RS_SBS);
    a->set_answers({.connect = std::nullopt});
    QuillonProcess quillon(options());
    a->wait_for<m::CCONNECTMESS>();
    voice_a.set_state(RS_SBS);
    voice_b.set_state(RS_HS);
    a->send(*answering_as(RS_SBS).connect);
    b.wait_for<m::d::CGETSTRUCTSDEFDATA>();
    EXPECT_FALSE(watchdog_has_helped(quillon.log())) << quillon.log();
}

TEST_F(AnnouncedGroup, EndsWithoutAHotKernel) {
    const Announcer standby("A", "PLANT", "127.0.0.2", RS_SBS);
    QuillonProcess quillon(options());
    EXPECT_EQ(quillon.exit_code(), 3);
    EXPECT_TRUE(has(quillon.log(), "FindHS waiting ...  2")) << quillon.log();
}

TEST_F(AnnouncedGroup, EndsWhenItsPortIsTaken) {
    commsocket::TSOCKET other{.Kind = commsocket::TSOCKETKIND::ST_UDP};
    ASSERT_TRUE(OpenSocketCon(other) && BindSocketCon(other, "", 3119, false));
    QuillonProcess quillon(options());
    EXPECT_EQ(quillon.exit_code(), 3);
    EXPECT_TRUE(has(quillon.log(), "]E Broadcast:: CommSocket.BindSocketCon(MulticastSocket) failed.")) << quillon.log();
}

TEST_F(AnnouncedGroup, AsksTwoHotKernelsOnceASecondUntilOneIsLeft) {
    Announcer voice_a("A", "PLANT", "127.0.0.2", RS_HS), voice_b("B", "PLANT", "127.0.0.3", RS_SBS);
    QuillonProcess quillon(options());
    a->wait_for<m::d::CGETSTRUCTSDEFDATA>();

    const auto start = std::chrono::steady_clock::now();
    const int before = voice_a.requests();
    voice_b.become_hot();
    constexpr int groups = 2;
    ASSERT_TRUE(eventually([&] { return voice_a.requests() >= before + 4 * groups; }));
    EXPECT_GE(std::chrono::steady_clock::now() - start, 2s);

    voice_b.set_state(RS_SBS);
    EXPECT_TRUE(eventually([&] {
        const std::string since = since_two_were_hot(quillon);
        return has(since, ";RS_SBS;") && has(since, ";RS_HS;");
    })) << quillon.log();
}
