#include "client/transactions/transaction_store.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "client/transactions/listing.h"
#include "platform/thread.h"
#include "process/locks/work_queue.h"
#include "tests/support/written_lines.h"

using namespace transstore::data;

namespace {

struct StoredContext final : CTS_TRANS {
    std::atomic<int> ended = 0;
    void Handle_Message(const m::CMESSAGE&) override {}
    void Trans_Ended() override { ++ended; }
};

// Takes the place of the message queue and of the thread that handles its messages.
struct Queue final : mpq::TMPQUEUEWRITER {
    semqueue::TSEMQUEUE<m::CMESSAGE> messages;
    void Put(std::unique_ptr<m::CMESSAGE> message, std::uint32_t level) override {
        EXPECT_EQ(level, 15u);
        EXPECT_TRUE(messages.Put(message));
    }
    // Ends the contexts whose end is in the queue, and returns how many there were.
    int end_contexts() {
        int ended = 0;
        for (; const auto message = messages.Get(0); ++ended) {
            dynamic_cast<CSPECMSG_UNREGISTERCONTEXT&>(*message).context->Trans_Ended();
        }
        return ended;
    }
};

struct Store : testing::Test {
    ~Store() override {
        store->Close_Store(); // needed because a registered context and its store refer to each other
        queue->end_contexts();
    }

    const std::shared_ptr<Queue> queue = std::make_shared<Queue>();
    const std::shared_ptr<TTRANSSTOREDATA> store = std::make_shared<TTRANSSTOREDATA>(queue);
    const std::shared_ptr<StoredContext> context = std::make_shared<StoredContext>();
};

mess32::THEADER first_message(std::uint8_t kind, std::uint32_t number) {
    mess32::THEADER header;
    Set_Trans(header, {kind, number});
    return header;
}

} // namespace

TEST_F(Store, ATransactionOfAPeer) {
    for (const int kind : {0, 3, 4, 9}) {
        EXPECT_THROW(store->Register_Context(first_message(static_cast<std::uint8_t>(kind), 7), *context),
                     errors::PROGRAM_ERROR);
    }
    EXPECT_THROW(store->Register_Context(first_message(10, 7), *context), errors::RANGE_ERROR);
    EXPECT_THROW(Unregister_Context({}, *context), errors::RANGE_ERROR);

    const TTRANSHANDLE handle = store->Register_Context(first_message(1, 7), *context);
    EXPECT_EQ(handle, (TTRANSHANDLE{true, false, true, 7}));
    EXPECT_THROW(store->Register_Context(first_message(2, 8), *context), errors::PROGRAM_ERROR);
    EXPECT_EQ(Answer_Trans(handle), (TTRANSSTATE{4, 7}));
    EXPECT_EQ(Close_Trans(handle), (TTRANSSTATE{6, 7}));

    EXPECT_EQ(store->Receiver({5, 7}), context);
    EXPECT_EQ(store->Receiver({4, 7}), nullptr); // a number of the other side
    EXPECT_EQ(store->Receiver({1, 7}), nullptr);
    EXPECT_EQ(store->Receiver({8, 7}), context);
    EXPECT_EQ(store->Receiver({8, 7}), nullptr);
    EXPECT_EQ(Unregister_Context(handle, *context), (TTRANSSTATE{7, 7}));
    EXPECT_EQ(queue->end_contexts(), 0); // the closing message has already ended it
}

TEST_F(Store, ATransactionOfThisProcess) {
    const auto begun = store->Begin_Trans(*context);
    const std::uint32_t number = begun.first_message.number;
    EXPECT_EQ(begun.first_message.kind, 1);
    EXPECT_EQ(begun.handle, (TTRANSHANDLE{true, true, true, number}));
    EXPECT_EQ(Answer_Trans(begun.handle).kind, 5);
    EXPECT_EQ(Close_Trans(begun.handle).kind, 8);

    const auto short_one = std::make_shared<StoredContext>();
    const auto next = store->Begin_One_Shot(*short_one).first_message;
    EXPECT_EQ(next, (TTRANSSTATE{3, (number + 1) & 0x7FFFFFFF}));
    EXPECT_EQ(store->Begin_Without_Context().first_message, (TTRANSSTATE{2, (number + 2) & 0x7FFFFFFF}));

    EXPECT_EQ(store->Receiver({4, number}), context);
    EXPECT_EQ(store->Receiver({5, number}), nullptr);
    EXPECT_EQ(store->Receiver({6, next.number}), short_one);
    EXPECT_EQ(Unregister_Context(begun.handle, *context), (TTRANSSTATE{9, number}));
    EXPECT_EQ(store->Receiver({4, number}), nullptr);
    EXPECT_EQ(context->ended, 0);
    EXPECT_EQ(queue->end_contexts(), 1);
    EXPECT_EQ(context->ended, 1);
}

TEST_F(Store, KindsOfEnds) {
    for (const auto& [kind, to_replicated, expected] : {std::tuple{1, false, 7}, {3, false, 6}, {1, true, 9}, {3, true, 8}}) {
        const auto abort = Make_Abort(static_cast<std::uint8_t>(kind), 5, to_replicated);
        EXPECT_EQ(abort.header, first_message(static_cast<std::uint8_t>(expected), 5));
    }
    EXPECT_THROW(Make_Abort(2, 5, false), errors::PROGRAM_ERROR);
    const TTRANSHANDLE registered = store->Register_Context(first_message(1, 7), *context);
    EXPECT_EQ(Make_Abort_For_Handle(registered, true).header.transKind, 7);
    EXPECT_EQ(Make_Abort_For_Handle(registered, false).header.transKind, 9);

    std::string classes;
    for (std::uint8_t kind = 1; kind <= 9; ++kind) classes += std::to_string(Closing_Class(kind));
    EXPECT_EQ(classes, "001001212");
    EXPECT_THROW(Closing_Class(0), errors::PROGRAM_ERROR);
}

TEST_F(Store, AnAnswerAtOnceEndsTheTransaction) {
    const WrittenLines lines;
    EXPECT_EQ(Answer_At_Once(first_message(0, 0)), TTRANSSTATE{});
    EXPECT_EQ(Answer_At_Once(first_message(3, 8)), (TTRANSSTATE{6, 8}));
    EXPECT_TRUE(lines.take().empty());
    EXPECT_EQ(Answer_At_Once(first_message(1, 8)), (TTRANSSTATE{6, 8}));
    const auto written = lines.take();
    ASSERT_EQ(written.size(), 1u);
    EXPECT_TRUE(written[0].starts_with("W Non-closing trans accepted w/o context.  0x"));
    EXPECT_THROW(Accept_Without_Context(first_message(5, 8)), errors::PROGRAM_ERROR);
}

TEST_F(Store, AReusedNumberBelongsToTheNewContext) {
    const TTRANSHANDLE old = store->Register_Context(first_message(1, 7), *context);
    const auto newer = std::make_shared<StoredContext>();
    store->Register_Context(first_message(1, 7), *newer);
    EXPECT_EQ(Unregister_Context(old, *context), (TTRANSSTATE{7, 7}));
    EXPECT_EQ(store->Receiver({5, 7}), newer);
    EXPECT_EQ(queue->end_contexts(), 1);
    EXPECT_EQ(context->ended, 1);
}

// Several threads register and unregister contexts while the connection ends. Each context must be told about its end exactly
// once.
TEST_F(Store, ClosingEndsEveryContextOnce) {
    constexpr int each = 300;
    std::vector<std::shared_ptr<StoredContext>> contexts(4 * each);
    for (auto& made : contexts) made = std::make_shared<StoredContext>();
    std::atomic<int> registered = 0;
    std::vector<platform::Thread> threads;
    for (int thread = 0; thread < 4; ++thread) {
        threads.emplace_back("contexts", 0, [&, thread] {
            for (int i = thread * each; i < (thread + 1) * each; ++i) {
                StoredContext& own = *contexts[static_cast<std::size_t>(i)];
                const auto handle = store->Register_Context(first_message(1, static_cast<std::uint32_t>(i)), own);
                ++registered;
                if (i % 2 == 0) Unregister_Context(handle, own);
            }
        });
    }
    while (registered < 2 * each) std::this_thread::yield();
    store->Close_Store();
    for (auto& thread : threads) thread.join();

    EXPECT_EQ(queue->end_contexts(), 4 * each);
    for (const auto& made : contexts) ASSERT_EQ(made->ended, 1);
    EXPECT_TRUE(store->Entries(false).empty());
    EXPECT_EQ(Unregister_Context({true, false, true, 1}, *contexts[1]).kind, 7);
    EXPECT_EQ(queue->end_contexts(), 0);
}

TEST_F(Store, ConsolesListTheOpenTransactions) {
    const WrittenLines lines;
    client::CRTIP_CLIENTTRANSACTIONS object;
    const auto run = [&](std::string_view command) {
        EXPECT_EQ(object.Process_Command(command), "");
        std::string written;
        for (const std::string& line : lines.take()) {
            EXPECT_TRUE(line.starts_with("D RTI::ClientTransactions "));
            written += line.substr(25, line.find("0x") - 25) + "\n";
        }
        return written;
    };
    const std::string end = " ------------------------\n";
    EXPECT_EQ(run("list"), end + end);

    store->Register_Context(first_message(1, 9), *context);
    store->Register_Context(first_message(1, 8), *std::make_shared<StoredContext>());
    Set_pgTransStoreData(store);
    const auto entry = [](const std::string& number) {
        return "  TransId: " + number + "\n    Origin     : FALSE\n    Description: STOREDCONTEXT\n" + "    Traceback  :  \n";
    };
    EXPECT_EQ(run("list"), end + entry("8") + entry("9") + end);
    EXPECT_EQ(run("list origin"), end);
    const std::string usage = run("help");
    EXPECT_EQ(std::ranges::count(usage, '\n'), 4);
    EXPECT_EQ(run("List"), " Unknown command.\n" + usage);
    Set_pgTransStoreData(nullptr);
}
