#include "messages/m-qrl_rpc/remote_calls.h"

#include "messages/m-qrl_rpc/classes.h"
#include "tests/messages/filled.h"
#include "tests/messages/frame.h"

using namespace m::qrl_rpc;
using messages_test::expect_travels;
using messages_test::Frame;

namespace {

struct MQrlRpc : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.QRL_RPC.CDOREMOTEPROC")) m::qrl_rpc::register_classes();
    }
};

} // namespace

TEST_F(MQrlRpc, FilledForms) {
    expect_travels<CDOREMOTEPROC, CENDREMOTEPROC, CCHECKRPCPRESENCE_RQ, CCHECKSBAPRESENCE_RQ, CCHECKRPCPRESENCE_ANS,
                   CQRLRPCINFO, CGETPROFILERDATA, CGETPROFILERDATA_ANS, CJAVARPC_SENDBYTEARRAYREQ>();
    for (const TSBARESULT result : enumeration::values<TSBARESULT>()) {
        CJAVARPC_SENDBYTEARRAYANS answer;
        answer.result = result;
        expect_travels(answer);
    }
}

TEST_F(MQrlRpc, DefaultForms) { messages_test::expect_default_forms("M.QRL_RPC", {10, 895, 1124}); }

TEST_F(MQrlRpc, CallNamedBytes) {
    const auto value = [](int number) { return global::TUNIVAL(global::TUNIVALKIND::INT, number); };
    Frame frame;
    const auto add_value = [&](int number) { put(frame, value(number)); };
    frame.i32(2).header().u8(1).u8(0).u32(3).bounded(64, "user").u32(4).u8(0).text("caller").u32(12).i32(-6).i32(7);
    frame.bounded(64, "proc").u32(8);
    add_value(101);
    add_value(102);
    frame.i32(103).u8(104).i32(105).u8(106);
    frame.i32(1).u8(1).u32(9).i32(10).u8(1).i32(11);
    frame.i32(1).i32(13).u8(14).u8(15).u8(1).u8(0).i32(2);
    for (int number = 201; number <= 204; ++number) add_value(number);
    frame.text("one").text("two").i32(16).bounded(64, "tail");
    CDOREMOTEPROC message;
    messages::input(frame, message);
    EXPECT_TRUE(frame.at_end());
    EXPECT_EQ(message.toObj, 12u);
    ASSERT_EQ(message.parameters.size(), 2u);
    EXPECT_EQ(message.parameters[1].value, value(102));
    EXPECT_EQ(message.parameters[1].mark, (CDOREMOTEPROC::Mark{105, 106}));
    EXPECT_EQ(message.chain.links.at(0).Image(), "(ScriptType => SEJAVA, idProc =>  9, idInternal =>  10)");
    const TCNTITEM& counter = message.counters.items.at(0);
    EXPECT_EQ(counter.values.at(0).second, value(202));
    EXPECT_EQ(counter.values.at(1).first, value(203));
    EXPECT_EQ(counter.closing_number, 16);
    EXPECT_EQ(message.Image(),
              "M.QRL_RPC.CDOREMOTEPROC 0 bToJava=TRUE bBroadcast=FALSE callerProcess= 3 callerObject= 4 callerIsJava=FALSE "
              "callerUserName=user toObj= 12 instanceId=-6 caller_currLngIdx= 7 procName=proc qrlInterfaceHOBJ= 8 paramsNr= 2 "
              "bSync=TRUE");
}

TEST_F(MQrlRpc, WhatReadersRefuse) {
    Frame answer;
    answer.u8(4).header();
    CJAVARPC_SENDBYTEARRAYANS message;
    EXPECT_THROW(messages::input(answer, message), errors::RANGE_ERROR);

    Frame negative;
    negative.i32(-1);
    TRPCCALLCHAIN chain;
    EXPECT_THROW(get(negative, chain), errors::RANGE_ERROR);
    TCNT counters;
    negative.position = 0;
    EXPECT_THROW(get(negative, counters), errors::RANGE_ERROR);

    // A negative number of parameters means that there are none.
    ByteStream call;
    messages::output(call, CDOREMOTEPROC());
    std::fill_n(call.bytes.begin(), 4, std::uint8_t{0xFF});
    CDOREMOTEPROC without_parameters;
    messages::input(call, without_parameters);
    EXPECT_TRUE(call.at_end());
    EXPECT_TRUE(without_parameters.parameters.empty());
}

TEST_F(MQrlRpc, InfoOfProcedures) {
    using namespace qrl::identifier::proc;
    TPROC procedure;
    procedure.id = {"call", "object", 15};
    procedure.flag = true;
    const CQRLRPCINFO info = To_Info(std::vector{procedure, TPROC()});
    EXPECT_EQ(info.entries, (messages::List<CQRLRPCINFO::Entry>{{"call", 15, true}, {"", 0, false}}));
}
