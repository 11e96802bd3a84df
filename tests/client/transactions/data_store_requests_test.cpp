#include "client/transactions/data_store_requests.h"

#include "client/dispatch/handlers.h"
#include "client/transactions/answer_delivery.h"
#include "client/transactions/waiting_object.h"
#include "messages/m-o/notices.h"
#include "process/diagnostics/debug_categories.h"
#include "tests/client/dispatch/processing_run.h"

using datastore::client::Add_Trans;
using datastore::client::Find_Trans;
using datastore::client::Lookup_Trans;
using datastore::client::Remove_Trans;

namespace {

struct Waiting final : dstrans::CDS_TRANS {
    std::vector<const m::CMESSAGE*> handled;
    void Handle_Message(const m::CMESSAGE& message) override { handled.push_back(&message); }
};

void direct(const m::CMESSAGE& message) { dstranshandler::CommonDSTransHandlerDirect(message); }
void direct_again(const m::CMESSAGE& message) { dstranshandler::CommonDSTransHandlerDirect(message); }

} // namespace

using DataStore = ProcessingRun;

TEST_F(DataStore, KeysCountUpAndAreUsedAgain) {
    std::vector<datastore::TKEY> keys;
    for (int i = 0; i < 10; ++i) keys.push_back(Add_Trans(std::make_shared<Waiting>()));
    const auto written = lines.take();
    ASSERT_EQ(written.size(), 1u);
    EXPECT_TRUE(written[0].starts_with("I DataStore trans count = 10  recent entry TB =  0x"));
    EXPECT_EQ(keys[0].word_1, 1000u);
    EXPECT_EQ(keys[9].word_1, 1009u);

    const datastore::TKEY key = keys[1], foreign{1000, key.word_2 + 1};
    Remove_Trans(key);
    EXPECT_EQ(Find_Trans(key), nullptr);
    EXPECT_EQ(Lookup_Trans(key), nullptr);
    EXPECT_ANY_THROW(Remove_Trans(key));
    EXPECT_EQ(Add_Trans(std::make_shared<Waiting>()), key);

    EXPECT_EQ(Find_Trans({}), nullptr);
    EXPECT_THROW(Lookup_Trans({}), datastore::E_NULL_KEY);
    EXPECT_THROW(Remove_Trans({}), datastore::E_NULL_KEY);
    EXPECT_EQ(Lookup_Trans(foreign), nullptr);
    EXPECT_THROW(Remove_Trans(foreign), datastore::E_FOREIGN_KEY);
    for (const datastore::TKEY& added : keys) Remove_Trans(added);
}

TEST_F(DataStore, AnAnswerReachesTheObjectThatWaitsForIt) {
    client::Register_Handler<m::o::CERRCODERESP, direct>();
    const auto waiting = std::make_shared<Waiting>();
    const datastore::TKEY key = Add_Trans(waiting);
    const auto answer = [&](datastore::TKEY to) {
        auto made = message<m::o::CERRCODERESP>();
        made->header.dsTransId = to;
        receive(std::move(made));
        process();
        return lines.take();
    };
    debuginfo::Set_By_Pattern("DBG.SHOW.ASSERTIONS", true, true);
    debuginfo::Set_By_Pattern("DBG.DSTRANS.EXEC", true, true);
    const std::string both = "M.O.CERRCODERESP -> WAITING";
    EXPECT_EQ(answer(key), (Texts{"D BEGIN DSTRANS " + both, "D END DSTRANS " + both}));
    debuginfo::Set_By_Pattern("DBG.DSTRANS.EXEC", false, true);
    EXPECT_EQ(answer({}), Texts{});
    EXPECT_EQ(waiting->handled.size(), 1u);

    // Two handlers for one class are a programming error, which is reported.
    client::Register_Handler<m::o::CERRCODERESP, direct_again>();
    auto written = answer(key);
    ASSERT_EQ(written.size(), 1u);
    EXPECT_TRUE(written[0].starts_with("W ASSERTION FAILED: \"iDSCount >= 2 Tag=M.O.CERRCODERESP\""));
    EXPECT_EQ(waiting->handled.size(), 3u);

    Remove_Trans(key);
    written = answer(key);
    ASSERT_EQ(written.size(), 2u);
    EXPECT_TRUE(written[0].starts_with(
        "W ASSERTION FAILED: \"CommonDSTransHandlerDirect::Unknown trans received. M.O.CERRCODERESP UserId = 5\""));
    debuginfo::Set_By_Pattern("DBG.SHOW.ASSERTIONS", false, true);
}
