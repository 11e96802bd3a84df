#include <gtest/gtest.h>

#include "messages/m-d/classes.h"
#include "messages/m-d/database.h"
#include "messages/m-d/events.h"
#include "messages/m-d/modules.h"
#include "messages/m-d/points.h"
#include "messages/m-d/procedures.h"
#include "messages/m-d/structures.h"
#include "messages/m-d/system.h"
#include "messages/m-d/values.h"
#include "tests/messages/filled.h"
#include "tests/messages/frame.h"

using namespace m::d;
using messages_test::Frame;
using messages_test::read;

namespace messages_test {

// The kind decides which fields follow, so the filler uses all kinds in turn.
void fill(Filler& filler, qrl::identifier::variable::TVARIDENT& type) {
    static int kind = 0;
    type.Kind = static_cast<qrl::identifier::variable::TVARCLASS>(kind++ % 6);
    filler(type.ValueKind, type.Number, type.Name);
}

} // namespace messages_test

namespace {

struct MD : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.D.CSTRUCTMSG")) m::d::register_classes();
    }
};

// Adds the fields that every definition has before its own.
Frame& add_object(Frame& frame) {
    const std::size_t start = frame.bytes.size();
    frame.header().u32(4711).bounded(64, "name").bounded(128, "long text").u8(6).u32(81);
    frame.u8(1).i32(2).i32(3).f64(4.0).f64(5.0).u32(6).u8(1).bounded(12, "short");
    constexpr std::size_t end = 1165; // the offset of the closing text
    return frame.zeros(start + end - frame.bytes.size()).text("");
}

void expect_object(const m::COBJDESCRIPT& message) {
    const sqlrec32::TOBJITEMDATA& item = message.object.item;
    EXPECT_EQ(message.header, mess32::THEADER());
    EXPECT_EQ(item.object_id, 4711u);
    EXPECT_EQ(item.object_name, "name");
    EXPECT_EQ(item.long_text, "long text");
    EXPECT_EQ(item.object_type, global::TOBJECTTYPE::GRAPH);
    EXPECT_EQ(item.database_id, 81u);
    EXPECT_EQ(item.word_b, 6u);
    EXPECT_EQ(item.short_text, "short");
    EXPECT_EQ(item.real_c, 0.0);
}

} // namespace

TEST_F(MD, FilledForms) {
    using messages_test::expect_travels;
    expect_travels<CDB_CONNECTDEFMSG, CDB_TABLEMSG>();
    expect_travels<CSTRUCTMSG, CGETSTRUCTSDEFDATA, CSTRUCTSDEFDATAEND, CGETSTRUCTSDEFJAVADATA, CRECORDMSG, CARRAYMSG>();
    expect_travels<CPOINTMSG, CSTATIONMSG, CLINEMSG, CPROCESMSG, CREMOBJMSG, CSWITCHMSG, CGETVALIDPROTMSG, CVALIDPROTMSG>();
    expect_travels<CARCHIVMSG, CCALCMSG, COBJUSERVAR>();
    expect_travels<CEVENTMSG, CALARMMSG, CEVENTENDMSG, CGETEVENTSCRIPT_FINDTODO, CPOSTEVENTSCRIPT_FINDTODO>();
    expect_travels<CLOGGROUPMSG, CLOGGROUPCHANGEMSG, CLOGDEFDATA, CEDITLOGDEFDATA>();
    expect_travels<CKALENDARMSG, CDAYTYPEMSG, CTOPOLOGYMSG, COPIMENUMSG, CSHOWMASKMSG, CTCJOBSMSG, CTPLERRLIST>();
    expect_travels<CAPPMODULEDATAMSG, CGETALLAPPMODULESDATA, CQRLINTERFACEDATAMSG>();
    expect_travels<CEXTFNCTMSG, CGETEXTFNCTDATA, CDISABLEEXTFNCT>();
    // Each message has four parameters, so two messages are needed for all six kinds.
    expect_travels<CQRLRPCPROCEDURES, CQRLRPCPROCEDURES, CQRLINTERFACEIMPLEMENTATION>();
    expect_travels<CGETQRLRPCPROC_BASE, CGETQRLRPCPROC_FPS, CGETQRLRPCPROC, CGETQRLRPCPROC_CACHE, CGETQRLRPCPROC_BATCHEND>();
}

TEST_F(MD, DefaultForms) { messages_test::expect_default_forms("M.D", {48, 50752, 256579}); }

TEST_F(MD, DatabaseNamedBytes) {
    Frame frame;
    add_object(frame).bounded(32, "user").bounded(32, "password").bounded(32, "source").u8(1).i32(-3).bounded(80, "DEBUG");
    const auto message = read<CDB_CONNECTDEFMSG>(frame);
    expect_object(message);
    EXPECT_EQ(message.connection.user_name, "user");
    EXPECT_EQ(message.connection.password, "password");
    EXPECT_EQ(message.connection.data_source, "source");
    EXPECT_TRUE(message.connection.times_in_utc);
    EXPECT_EQ(message.connection.utc_offset, -3);
    EXPECT_EQ(message.connection.parameters, "DEBUG");
    EXPECT_EQ(message.Image().find("password"), std::string::npos);
}

TEST_F(MD, TableNamedBytes) {
    Frame frame;
    add_object(frame).u32(91).u8(2).bounded(64, "TABLE").bounded(32, "1,2").i32(3).i32(48);
    frame.bounded(1000, "4").bounded(1000, "5,6").u8(1);
    const auto message = read<CDB_TABLEMSG>(frame);
    expect_object(message);
    EXPECT_EQ(message.table.structure_id, 91u);
    EXPECT_EQ(message.table.access_right, 2);
    EXPECT_EQ(message.table.table_name, "TABLE");
    EXPECT_EQ(message.table.key_columns, "1,2");
    EXPECT_EQ(message.table.DB_DeepCol, 3);
    EXPECT_EQ(message.table.time_depth, 48);
    EXPECT_EQ(message.table.optional_columns, "4");
    EXPECT_EQ(message.table.not_null_columns, "5,6");
    EXPECT_TRUE(message.table.flag);
}

TEST_F(MD, StructureNamedBytes) {
    Frame frame;
    frame.i32(2).i32(1).i32(1).i32(1);
    add_object(frame);
    frame.i32(1).bounded(32, "TIME").bounded(50, "of the row").u8(3).u8(1).u8(0).u8(0).u32(7).i32(8);
    frame.i32(2).bounded(32, "VALUE").bounded(50, "").u8(2).u8(0).u8(1).u8(1).u32(9).i32(10);
    frame.u32(11).u32(12).bounded(200, "entry");
    frame.u32(13).u32(14).u8(1).zeros(30).u8(1).zeros(96).i32(15).u8(0).u8(1).zeros(3).u32(16).zeros(31 * 4);
    frame.u32(17).u32(18).u8(19).f64(20.0).u32(21).i32(22).i32(23).i32(24).zeros(3 * 25).f64(25.0);
    frame.characters("0123456789abcdef");
    const auto message = read<CSTRUCTMSG>(frame);
    expect_object(message);
    ASSERT_EQ(message.columns.size(), 2u);
    EXPECT_EQ(message.columns[0].number, 1);
    EXPECT_EQ(message.columns[0].column_name, "TIME");
    EXPECT_EQ(message.columns[0].column_text, "of the row");
    EXPECT_EQ(message.columns[0].kind, global::TCOLUMNKIND::TIMA);
    EXPECT_EQ(message.columns[0].marks, (std::array{true, false, false}));
    EXPECT_EQ(message.columns[1].column_name, "VALUE");
    EXPECT_EQ(message.columns[1].kind, global::TCOLUMNKIND::REAL);
    EXPECT_EQ(message.columns[1].word, 9u);
    EXPECT_EQ(message.columns[1].value, 10);
    EXPECT_EQ(message.texts.at(0).word_2, 12u);
    EXPECT_EQ(message.texts.at(0).text, "entry");
    EXPECT_TRUE(message.flag_blocks.at(0).sets[0][0] && message.flag_blocks[0].sets[0][31]);
    EXPECT_EQ(message.flag_blocks[0].integer, 15);
    EXPECT_EQ(message.flag_blocks[0].words[0], 16u);
    EXPECT_EQ(message.value_blocks.at(0).items[0].id, (global::TVALUEID{21, 22, 23}));
    EXPECT_EQ(message.value_blocks[0].real, 25.0);
    EXPECT_EQ(message.trailing[15], 'f');

    // The number of columns must not be negative.
    std::fill_n(frame.bytes.begin(), 4, std::uint8_t{0xFF});
    EXPECT_THROW(read<CSTRUCTMSG>(frame), errors::RANGE_ERROR);
}

TEST_F(MD, DefaultsOfListElements) {
    std::vector<std::uint8_t> entry(14);
    std::fill_n(entry.end() - 3, 3, std::uint8_t{1});
    EXPECT_EQ(bytes_of(sqlrec32::TRECORDITEMDATA()), entry);

    Frame module;
    module.bounded(32, "").bounded(200, "").u8(0).bounded(200, "").i32(0).u8(5);
    module.u32(0x8000'0000).u32(0x7FFF'FFFF).f64(-1.0e38).f64(1.0e38).zeros(16 + 59);
    EXPECT_EQ(bytes_of(sqlrec32::TAPPMODULE()), module.bytes);

    EXPECT_EQ(bytes_of(mess32::TTOPOLNODE()).size(), 293u);
    EXPECT_EQ(bytes_of(mess32::TTOPOLLINK()).size(), 424u);
    EXPECT_EQ(bytes_of(sqlrec32::TAPPENTRY())[0], 64);
}

TEST_F(MD, ProceduresNamedBytes) {
    using qrl::identifier::variable::TVARCLASS;
    Frame frame;
    frame.i32(1).u32(2).bounded(64, "set");
    frame.i32(3).bounded(64, "call").bounded(64, "object").u32(4).u8(2).u8(1).u8(0);
    frame.bounded(64, "a").u8(0).u8(0).u8(2).u8(0).u8(1);
    frame.bounded(64, "b").u8(1).u8(2).u8(1).u8(0);
    frame.bounded(64, "c").u8(1).u8(5).u32(6).bounded(64, "ROW").u8(0).u8(0);
    frame.i32(7).i32(8).u8(3).bounded(64, "tc").text("code");
    frame.characters("0123456789abcdef").u8(1).header(11);
    const auto message = read<CQRLRPCPROCEDURES>(frame);
    EXPECT_EQ(message.header.priority, 11u);
    EXPECT_EQ(message.set_id, 2u);
    EXPECT_EQ(message.digest[15], 'f');
    EXPECT_EQ(message.procedures.at(0).text, "code");
    const qrl::identifier::proc::TPROC& procedure = message.procedures[0].procedure;
    EXPECT_EQ(procedure.id.name, "call");
    EXPECT_EQ(procedure.id.object_name, "object");
    EXPECT_TRUE(procedure.X);
    EXPECT_FALSE(procedure.flag);
    EXPECT_EQ(procedure.numbers, (std::array{7, 8}));
    EXPECT_EQ(procedure.tc_code, qrl::identifier::proc::TTCCODE::TC_E);
    ASSERT_EQ(procedure.parameters.size(), 3u);
    EXPECT_EQ(procedure.parameters[0].type.ValueKind, global::TUNIVALKIND::INT);
    EXPECT_EQ(procedure.parameters[0].flags, (std::array{false, true}));
    EXPECT_EQ(procedure.parameters[1].type.Kind, TVARCLASS::VC_AN);
    EXPECT_EQ(procedure.parameters[2].type.Number, 6u);

    const std::size_t kind_of_a = 4 + 4 + 68 + 4 + 68 + 68 + 4 + 3 + 68 + 1;
    frame.bytes[kind_of_a] = 6;
    EXPECT_THROW(read<CQRLRPCPROCEDURES>(frame), errors::RANGE_ERROR);
    frame.bytes[kind_of_a] = 0;
    std::fill_n(frame.bytes.begin() + 76, 4, std::uint8_t{0xFF}); // the number of parameters
    EXPECT_THROW(read<CQRLRPCPROCEDURES>(frame), errors::RANGE_ERROR);
}
