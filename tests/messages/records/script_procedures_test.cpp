#include "messages/records/script_procedures.h"

#include <gtest/gtest.h>

using namespace qrl::identifier;
using global::TUNIVALKIND;
using proc::TPARAMMODE;
using proc::TPROC;
using proc::TPROCKIND;
using proc::TTCCODE;
using variable::TVARCLASS;
using variable::TVARIDENT;

namespace {

const TVARIDENT integer{TVARCLASS::VC_NT, TUNIVALKIND::INT, 0, ""};
const TVARIDENT row{TVARCLASS::VC_RN, TUNIVALKIND::NAN_, 7, "ROW"};

TPROC procedure(TPROCKIND kind) {
    TPROC result;
    result.id = {"p", "obj", 15};
    result.kind = kind;
    return result;
}

} // namespace

TEST(QrlIdentifier, TypeTexts) {
    const struct {
        TVARIDENT type;
        const char* text;
    } cases[] = {
        {integer, "INT"},
        {{TVARCLASS::VC_NTC, TUNIVALKIND::TMA, 0, ""}, "TIME"},
        {{TVARCLASS::VC_NT, TUNIVALKIND::TMR, 0, ""}, "ERROR"},
        {{TVARCLASS::VC_NT, static_cast<TUNIVALKIND>(200), 0, ""}, "ERROR"},
        {{TVARCLASS::VC_AN, TUNIVALKIND::INT, 3, "X"}, "ALIAS"},
        {{TVARCLASS::VC_AT, TUNIVALKIND::NAN_, 42, ""}, "ALIAS ($42)"},
        {row, "RECORD NOALIAS (ROW)"},
        {{TVARCLASS::VC_R, TUNIVALKIND::NAN_, 0, ""}, "RECORD ()"},
    };
    for (const auto& test : cases) EXPECT_EQ(Type_Text(test.type), test.text);
    EXPECT_THROW(Detail_Text(integer), errors::RANGE_ERROR);
    EXPECT_THROW(variable::Type_Text({static_cast<TVARCLASS>(6), TUNIVALKIND::INT, 0, ""}), errors::RANGE_ERROR);
}

TEST(QrlIdentifier, OnlyTheFieldsOfTheKindAreCompared) {
    TVARIDENT other = row;
    other.ValueKind = TUNIVALKIND::INT;
    EXPECT_EQ(other, row);
    other.Number = 8;
    EXPECT_NE(other, row);
    other = integer;
    other.Name = "X";
    EXPECT_EQ(other, integer);
    other.ValueKind = TUNIVALKIND::RE;
    EXPECT_NE(other, integer);
}

TEST(QrlIdentifier, IdentifiersAreOrderedByNameThenObject) {
    const proc::TPROCID ordered[] = {
        {"", "z", 9}, {"a", "a", 4'294'967'295}, {"a", "ab", 0}, {"a", "ab", 4'294'967'295}, {"ab", "", 0}};
    for (std::size_t i = 1; i < std::size(ordered); ++i) EXPECT_LT(ordered[i - 1], ordered[i]);
    EXPECT_EQ(ordered[1], ordered[1]);
    EXPECT_EQ(proc::Id_Text({"p", "", 0}), "p");
    EXPECT_EQ(proc::Id_Text({"p", "", 15}), "$ 15^p");
    EXPECT_EQ(proc::Id_Text({"p", "obj", 15}), "obj^p");
}

TEST(QrlIdentifier, Declarations) {
    TPROC call = procedure(TPROCKIND::P_RPC);
    EXPECT_EQ(Declaration_Text(call, false), "RPC PROCEDURE  obj^p()");
    EXPECT_EQ(Declaration_Text(call, true), "obj^p - RPC PROCEDURE  ()");
    call.X = true;
    call.tc_code = TTCCODE::TC_BE;
    call.tc_name = "e";
    call.parameters = {{"a", TPARAMMODE::PARAM_IN, integer, {}}, {"b", TPARAMMODE::PARAM_IN_OUT, row, {}}};
    EXPECT_EQ(Declaration_Text(call, false), "RPCX PROCEDURE  [e, TC_BE] obj^p(IN INT a, RECORD NOALIAS (ROW) b)");

    const struct {
        TPROCKIND kind;
        const char* text;
    } cases[] = {
        {TPROCKIND::P_INTERNAL, "PROCEDURE"},
        {TPROCKIND::P_ENTRY, "ENTRYX"},
        {TPROCKIND::P_IMPLEMENTATION, "IMPLEMENTATION RPCX PROCEDURE [e, ERROR]"},
        {TPROCKIND::P_PUBLIC, "PUBLIC PROCEDURE"},
    };
    for (const auto& test : cases) EXPECT_EQ(proc::Keyword_Text(test.kind, true, TTCCODE::TC_ERROR, "e"), test.text);
    EXPECT_THROW(proc::Keyword_Text(static_cast<TPROCKIND>(5), true, TTCCODE::TC_B, ""), errors::RANGE_ERROR);
    EXPECT_THROW(proc::TC_Text("", static_cast<TTCCODE>(7)), errors::RANGE_ERROR);
}

TEST(QrlIdentifier, Digest) {
    TPROC call = procedure(TPROCKIND::P_PUBLIC);
    call.flag = true;
    call.numbers = {-3, 4};
    call.tc_name = "tc";
    call.parameters = {{"a", TPARAMMODE::PARAM_IN, integer, {true, false}}, {"b", TPARAMMODE::PARAM_IN_OUT, row, {}}};
    const std::string_view parts = " 5setpobj 15P_PUBLICFALSETRUE-3 4TC_NONEtc"
                                   "aPARAM_INVC_NTINTTRUEFALSE"
                                   "bPARAM_IN_OUTVC_RN 7ROWFALSEFALSE"
                                   "onetwo";
    const std::vector<std::string> texts{"one", "two"};
    EXPECT_EQ(proc::Digest(5, "set", {&call, 1}, texts),
              security::crypt::md5::Digest({reinterpret_cast<const std::uint8_t*>(parts.data()), parts.size()}));
}
