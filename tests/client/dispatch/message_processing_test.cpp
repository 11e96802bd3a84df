#include "client/dispatch/message_processing.h"

#include <algorithm>
#include <stdexcept>

#include <sys/resource.h>
#include <unistd.h>

#include "client/dispatch/channel_handlers.h"
#include "client/dispatch/handlers.h"
#include "client/dispatch/hooks.h"
#include "client/dispatch/process_message.h"
#include "client/transactions/transaction_store.h"
#include "messages/m-o/notices.h"
#include "messages/m-o/values.h"
#include "messages/m-vct/management_console.h"
#include "messages/m/commands.h"
#include "messages/m/connection.h"
#include "messages/m/notices.h"
#include "messages/messdc/connection_control.h"
#include "platform/process_figures.h"
#include "process/diagnostics/debug_categories.h"
#include "process/diagnostics/run_time_information.h"
#include "tests/client/connection/sending_run.h"
#include "tests/support/eventually.h"

namespace {

std::vector<std::string> happened;

void note(const char* what) { happened.emplace_back(what); }
std::vector<std::string> take_happened() { return std::exchange(happened, {}); }

// Handlers stay registered, so each test uses other message classes.
void first(const m::CSYNCHRORQ&) { note("first"); }
void late(const m::CSYNCHRORQ&) { note("late"); }
void second(const m::CMESSAGE&) {
    note("second");
    client::Register_Handler<m::CSYNCHRORQ, late>();
}
void parent(const m::CTRANSSTATUS&) { note("parent"); }
void fails(const m::CSENDALLVALUE&) { throw errors::RANGE_ERROR("no such value"); }

struct Action final : runnableaction::CRUNNABLEACTION {
    ~Action() override { note("released"); }
    void Run() override { note("run"); }
};

struct Context final : transstore::data::CTS_TRANS {
    void Handle_Message(const m::CMESSAGE&) override { note("message"); }
    void Trans_Ended() override { note("ended"); }
};

} // namespace

struct MessageProcessing : SendingRun {
    ~MessageProcessing() override {
        client::Process_Hook = nullptr;
        client::Class_Dispatch_Hook = nullptr;
        client::Exit_Callback = nullptr;
        arguments::Offline_Allowed = false;
        arguments::Redundancy_Group = "";
    }
};

TEST_F(MessageProcessing, HandlersAreCalledForTheirClassInOrder) {
    client::Register_Handler<m::CSYNCHRORQ, first>();
    client::Register_Handler<m::CTRANSSTATUS, parent>();
    client::Register_Handler<m::CSYNCHRORQ, second>();
    client::Register_Handler<m::CSYNCHRORQ, first>();
    process<m::CSYNCHRORQ>(1);
    EXPECT_EQ(take_happened(), (Texts{"first", "second", "late"}));
    process<m::CTRANSANSWER>(1);
    EXPECT_EQ(take_happened(), Texts{});
    EXPECT_EQ(sent_texts(), Texts{"M.CTRANSABORT COB(7) to 0 from 5"}); // for the second message, which has no handler
}

TEST_F(MessageProcessing, ChannelHandlersKnowTheChannel) {
    const auto handler = [](const unicom::TCOMCHANNELHANDLE& channel, const m::CMESSAGE&, std::int32_t) {
        happened.push_back(unicom::Image(channel));
    };
    unicomdisp::Register(typeid(m::CSYNCHRODONE), handler);
    unicomdisp::Register(typeid(m::CSYNCHRODONE), handler);
    debuginfo::Set_By_Pattern("DBG.MSG_HANDLER_COUNT", true, true);
    process<m::CSYNCHRODONE>(1);
    debuginfo::Set_By_Pattern("DBG.MSG_HANDLER_COUNT", false, true);
    EXPECT_EQ(take_happened(), (Texts{"CH_Server", "CH_Server"}));
    EXPECT_EQ(lines.take(), Texts{"D iHandlerCount = 2"});
    for (std::size_t i = 2; i < unicomdisp::most_handlers; ++i) unicomdisp::Register(typeid(int), handler);
    EXPECT_THROW(unicomdisp::Register(typeid(int), handler), errors::PROGRAM_ERROR);
}

TEST_F(MessageProcessing, AMessageThatNobodyTakesIsAbortedWhenItBeganATransaction) {
    for (const auto& [kind, answer] :
         {std::pair{0, ""}, {1, "M.CTRANSABORT COB(7) to 0 from 5"}, {2, ""}, {3, "M.CTRANSABORT COO(7) to 0 from 5"}}) {
        process<m::CDISCONNECT>(static_cast<std::uint8_t>(kind));
        EXPECT_EQ(sent_texts(), *answer ? Texts{answer} : Texts{}) << kind;
    }
    // The abort for a message from an envelope goes back through the channel of its sender.
    receive(message<m::CDISCONNECT>(1), client::CreateRemoteProcessChannel(5, 9));
    process();
    EXPECT_EQ(sent_texts(), Texts{"M.CTRANSABORT COB(7) to 9 from 5"});
}

TEST_F(MessageProcessing, AFailingHandlerEndsOnlyItsMessage) {
    client::Register_Handler<m::CSENDALLVALUE, fails>();
    receive(message<m::CSENDALLVALUE>(1));
    receive(message<m::CSENDALLVALUE>(2));
    receive(message<m::CDISCONNECT>(3));
    process();
    EXPECT_EQ(sent_texts(), (Texts{"M.CTRANSABORT COB(7) to 0 from 5", "M.CTRANSABORT COO(7) to 0 from 5"}));
    const auto written = lines.take();
    ASSERT_EQ(written.size(), 2u);
    EXPECT_TRUE(written[0].starts_with("E EXCEPTION RAISED IN InMsg+\tprio: 10 M.CSENDALLVALUE"));
    EXPECT_NE(written[0].find(" HANDLER. UserId =  5\nException name: RANGE_ERROR\nMessage: no such value\n"),
              std::string::npos)
        << written[0];
}

TEST_F(MessageProcessing, HeadersFromOutsideAreJudged) {
    auto urgent = message<m::CDISCONNECT>();
    urgent->header.priority = 99;
    receive(std::move(urgent));
    receive(message<m::CDISCONNECT>(12));
    EXPECT_EQ(lines.take(), Texts{"E Message with unknown kind of transaction 12 dropped. Msg = M.CDISCONNECT UserId = 5"});
    EXPECT_EQ(client::Message_Queue().Count(), 1);
    EXPECT_EQ(client::Message_Queue().Get().message->header.priority, 15u);
}

TEST_F(MessageProcessing, ConsolesAreAnsweredWithAndWithoutATransaction) {
    for (const std::uint8_t kind : {std::uint8_t{0}, std::uint8_t{3}}) {
        const std::string transaction = kind == 0 ? "" : " COO(7)";
        auto debug = message<m::vct::CGETREGISTEREDDEBUGINFO>(kind);
        debug->replyTo = 8;
        debug->header.headerInt2 = 6;
        auto objects = message<m::vct::CDM_RTI_GETRTIPS>(kind);
        objects->replyTo = 8;
        auto command = message<m::vct::CDM_RTICMDRQ>(kind);
        command->index = rti::executive::List_Registered()[0].index;
        command->serial = rti::executive::List_Registered()[0].serial;
        command->command = "help";
        receive(std::move(debug));
        receive(std::move(objects));
        receive(std::move(command));
        receive(message<m::vct::CDM_RTICMDRQ>(kind)); // names no object
        process();

        const auto sent = take_sent();
        ASSERT_EQ(sent.size(), 4u);
        const auto& categories = sent[0].as<m::vct::CRESPREGISTEREDDEBUGINFO>();
        EXPECT_EQ(categories.header.headerInt2, 6);
        EXPECT_EQ(categories.answeringClientId, connection_id);
        EXPECT_EQ(std::ranges::count(categories.entries, "DBG.CLIENT", &debuginfo::TCATEGORYDESCR::name), 1);
        EXPECT_EQ(sent[1].as<m::vct::CDM_RTI_REGISTEREDRTIPS>().entries.at(0).name, "RTI::ClientTransactions");
        EXPECT_TRUE(sent[2].as<m::vct::CDM_RTICMDRESP>().success);
        EXPECT_FALSE(sent[3].as<m::vct::CDM_RTICMDRESP>().success);
        EXPECT_EQ(texts_of(sent), (Texts{"M.VCT.CRESPREGISTEREDDEBUGINFO" + transaction + " to 8 from 5",
                                         "M.VCT.CDM_RTI_REGISTEREDRTIPS" + transaction + " to 8 from 5",
                                         "M.VCT.CDM_RTICMDRESP" + transaction + " to 5 from 5",
                                         "M.VCT.CDM_RTICMDRESP" + transaction + " to 5 from 5"}));
    }
}

TEST_F(MessageProcessing, RequestsForRemoteConsolesAreAnsweredToTheirRequesters) {
    auto listen = message<messdc::CMSGDC_STARTLISTEN_REQUEST>(3);
    listen->Requester = 8;
    listen->RequestId = 4;
    listen->Port = -1;
    auto connect = message<messdc::CMSGDC_CONNECT_REQUEST>(3);
    connect->Requester = 9;
    receive(std::move(listen));
    receive(std::move(connect));
    process();
    std::vector<Sent> sent;
    ASSERT_TRUE(eventually([&] { // a pool thread sends the second message
        for (Sent& one : take_sent()) sent.push_back(std::move(one));
        return sent.size() == 2;
    }));
    const auto& refusal = sent[0].as<messdc::CMSGDC_STARTLISTEN_RESPONSE>();
    EXPECT_EQ(refusal.Status, messdc::TLISTENSTATUS::CSERROR);
    EXPECT_EQ(refusal.RequestId, 4u);
    EXPECT_EQ(refusal.Error_Code, -1);
    EXPECT_FALSE(sent[1].as<messdc::CMSGDC_CONNECT_RESP>().Accepted);
    EXPECT_EQ(texts_of(sent), (Texts{"MESSDC.CMSGDC_STARTLISTEN_RESPONSE COO(7) to 8 from 5",
                                     "MESSDC.CMSGDC_CONNECT_RESP COO(7) to 9 from 42"}));
}

TEST_F(MessageProcessing, OrdersToTheProcess) {
    client::Exit_Callback = [](std::int32_t code) { happened.push_back("exit " + std::to_string(code)); };
    const auto order = [&](std::uint8_t command) {
        auto made = message<m::o::CPROCESCTRLMSG>(1);
        made->command = command;
        receive(std::move(made));
        process();
        return take_happened();
    };
    EXPECT_EQ(order(1), Texts{"exit 0"});
    EXPECT_EQ(lines.take(), Texts{"E ExitProcess - CProcesCtrlMsg was received"});
    arguments::Offline_Allowed = true;
    EXPECT_EQ(order(3), Texts{"exit 0"});
    EXPECT_EQ(sent_texts(), Texts{});
    EXPECT_EQ(order(1), Texts{});
    EXPECT_EQ(sent_texts().size(), 1u);

    process<m::CCHANGERDSTATUS>(1);
    EXPECT_EQ(sent_texts().size(), 1u);
    arguments::Redundancy_Group = "group";
    process<m::CCHANGERDSTATUS>(1);
    EXPECT_EQ(sent_texts(), Texts{});
}

TEST_F(MessageProcessing, OpenTransactionsGoToTheirContexts) {
    transstore::data::Set_pgTransStoreData(nullptr); // the connections of earlier tests may have left a store
    process<m::CTRANSABORT>(9);
    const auto store = std::make_shared<transstore::data::TTRANSSTOREDATA>(std::make_shared<client::TMPQW_CLIENT>());
    transstore::data::Set_pgTransStoreData(store);
    const auto context = std::make_shared<Context>();
    const auto run = [&]<class Message>(std::uint8_t kind) {
        const auto begun = message<m::CMESSAGE>(1);
        store->Register_Context(begun->header, *context);
        process<Message>(kind);
        process<Message>(8);
        return take_happened();
    };
    EXPECT_EQ(run.template operator()<m::CUSERMESS>(5), (Texts{"message", "message"}));
    EXPECT_EQ(run.template operator()<m::CTRANSABORT>(5), (Texts{"message", "ended"}));
    EXPECT_EQ(lines.take(), Texts{});
    process<m::CUSERMESS>(6);
    EXPECT_EQ(lines.take(), Texts{"E Unknown trans COO(7) received. Msg = M.CUSERMESS UserId = 5"});

    // When this process ends a transaction itself, the end overtakes the messages in the queue.
    const auto handle = store->Register_Context(message<m::CMESSAGE>(1)->header, *context);
    receive(message<m::CSYNCHRORQ>());
    client::Register_Handler<m::CSYNCHRORQ, first>();
    Unregister_Context(handle, *context);
    EXPECT_EQ(take_happened(), Texts{});
    process();
    EXPECT_EQ(take_happened().front(), "ended");
    transstore::data::Set_pgTransStoreData(nullptr);
}

TEST_F(MessageProcessing, ActionsRunOnceAndAreReleased) {
    client::Post_Runnable_Action(std::make_shared<Action>(), 15);
    process();
    EXPECT_EQ(take_happened(), (Texts{"run", "released"}));
}

TEST_F(MessageProcessing, HooksComeFirstAndLast) {
    static std::unique_ptr<m::CMESSAGE> kept;
    client::Process_Hook = [](unicom::Channel_Message& element) {
        if (typeid(*element.message) == typeid(m::CUSERMESS))
            kept = std::move(element.message);
        else
            client::ProcessMessage(element);
    };
    client::Class_Dispatch_Hook = [](const m::CMESSAGE& message) { return typeid(message) == typeid(m::CDISCONNECT); };
    process<m::CUSERMESS>(1);
    process<m::CDISCONNECT>(1);
    EXPECT_EQ(sent_texts(), Texts{});
    EXPECT_EQ(kept->header.clientId, 5u);
    kept.reset();
    process<m::CCLIENTINFO>(1);
    EXPECT_EQ(sent_texts().size(), 1u);

    // The sender gets an answer even when a hook has moved the message away and then fails.
    client::Process_Hook = [](unicom::Channel_Message& element) {
        const auto taken = std::move(element.message);
        throw std::runtime_error("refused");
    };
    process<m::CUSERMESS>(1);
    EXPECT_EQ(sent_texts(), Texts{"M.CTRANSABORT COB(7) to 0 from 5"});
    EXPECT_TRUE(lines.take().at(0).starts_with("E EXCEPTION RAISED IN M.CUSERMESS HANDLER. UserId =  5\n"));
}

TEST_F(MessageProcessing, ALongQueueRaisesItsThread) {
    const auto own_priority = [] { return getpriority(PRIO_PROCESS, static_cast<id_t>(gettid())); };
    static int raised = 0;
    static const int usual = own_priority(); // above 0 under `nice`
    client::Process_Hook = [](unicom::Channel_Message&) {
        raised += getpriority(PRIO_PROCESS, static_cast<id_t>(gettid())) < usual;
    };
    if (!platform::set_thread_priority(platform::Priority::high)) GTEST_SKIP() << "the system forbids it here";
    platform::set_thread_priority(platform::Priority::normal);
    // After the first message has been taken, `waiting` elements are in the queue, including the one that ends the thread.
    for (const auto& [waiting, expected] : {std::pair{1200, 0}, {1201, 1201 - 799}}) {
        for (int i = 0; i < waiting; ++i) receive(message<m::CUSERMESS>());
        process();
        EXPECT_EQ(std::exchange(raised, 0), expected);
        EXPECT_EQ(own_priority(), usual);
    }
}

TEST_F(MessageProcessing, DebugCategoriesAreSwitchedByMessage) {
    const std::int32_t one = debuginfo::Register("DBG.TEST.ONE"), two = debuginfo::Register("DBG.TEST.TWO");
    const auto set = [&](std::string settings) {
        auto request = message<m::CSETDEBUGINFO>();
        request->settings = std::move(settings);
        receive(std::move(request));
        process();
        return std::pair(debuginfo::Is_On(one), debuginfo::Is_On(two));
    };
    EXPECT_EQ(set("+DBG.TEST.ONE  DBG.TEST.T*"), std::pair(true, true));
    EXPECT_EQ(set("  -DBG.TEST.ONE  "), std::pair(false, true));
    EXPECT_EQ(set("   "), std::pair(false, true));
    EXPECT_EQ(set("+DBG.TEST.* -DBG.TEST.TWO"), std::pair(true, false));
}

TEST_F(MessageProcessing, TracesShowWhatIsProcessed) {
    const auto traced = [&](std::initializer_list<std::string_view> on) {
        for (const auto category : on) debuginfo::Set_By_Pattern(category, true, true);
        process<m::o::NV>();
        process<m::CCLIENTINFO>();
        for (const auto category : on) debuginfo::Set_By_Pattern(category, false, true);
        return lines.take();
    };
    EXPECT_EQ(traced({}), Texts{});
    EXPECT_EQ(traced({"DBG.NV.IN"}).size(), 1u);
    EXPECT_EQ(traced({"DBG.MSG.IN", "DBG.CLIENT"}),
              (Texts{"D M.O.NV - Not Processing [ 5]", "D CLIENT - CLIENT.TProcesMessage_Task end",
                     "D PROCESSING: M.CCLIENTINFO 5 prio = 10 ", "D M.CCLIENTINFO - Not Processing [ 5]",
                     "D CLIENT - CLIENT.TProcesMessage_Task end"}));

    arguments::Message_Trace_Callback = [](std::string_view image, bool outgoing, std::string_view) {
        happened.push_back((outgoing ? "sent " : "came ") + std::string(image));
    };
    arguments::Message_Trace = true;
    for (const int mode : {0, 1, 2}) {
        arguments::Message_Trace_Mode = mode;
        process<m::CCLIENTINFO>();
        EXPECT_EQ(take_happened().size(), mode == 0 ? 0u : 1u);
    }
    arguments::Message_Trace = false;
}
