#include "console/texts/result_texts.h"

#include <gtest/gtest.h>

#include "console/texts/connect_result_texts.h"
#include "console/texts/event_errors.h"

using err_text::Error_Text;
using eventerrorcodes::EVENT_ERROR_CODE;
using eventerrorcodes::Event_Error_Text;
using kernel_err_text::Connect_Result_Text;
using result_codes::TANSCONNECTRESULT;
using result_codes::TRESULTCODE;
using result_codes::TTRANSSTATUS;
using textcontainer::LANGUAGE;

TEST(CodeTexts, AreTheNamesWithoutALanguageFile) {
    const std::pair<int, const char*> texts[] = {
        {0, "OK"},
        {2, "OBJECT_NOT_FOUND"},
        {32, "ERROR_NR32"},
        {52, "QLN_DATABASE_OFF"},
        {57, "LOGON_AUTHSYSTEM_ERROR"},
        {255, "ERROR_NR255"},
    };
    for (const auto& [code, text] : texts) EXPECT_EQ(Error_Text(static_cast<TRESULTCODE>(code)), text);
    EXPECT_EQ(err_text::Logon_Text("wrong"), "..!?!");

    EXPECT_EQ(Connect_Result_Text(TANSCONNECTRESULT::ACRALREADYRUNNING), "ALREADYRUNNING");
    EXPECT_EQ(Connect_Result_Text(TANSCONNECTRESULT::ACROK), "OK");
    EXPECT_THROW(Connect_Result_Text(TANSCONNECTRESULT{13}), errors::RANGE_ERROR);

    EXPECT_EQ(Event_Error_Text(EVENT_ERROR_CODE{24}), "ERR_TIME_OUT");
    EXPECT_EQ(Event_Error_Text(EVENT_ERROR_CODE{39}), "ERR_UNIT_NOT_FOUND");
    EXPECT_THROW(Event_Error_Text(EVENT_ERROR_CODE{40}), errors::RANGE_ERROR);
    EXPECT_EQ(eventerrorcodes::From_Trans_Status(TTRANSSTATUS::TR_IGNORED), EVENT_ERROR_CODE::ERR_TRANS_IGNORED);
}

TEST(CodeTexts, FollowTheLanguageFile) {
    EXPECT_EQ(Error_Text(TRESULTCODE::QLN_OFF), "QLN_DATABASE_OFF");
    textcontainer::Begin_Section("ERR_CONST");
    textcontainer::Add_Text(LANGUAGE::SLOVAK, "QLN_DATABASE_OFF", {}, "Databáza je vypnutá");
    textcontainer::Add_Text(LANGUAGE::CZECH, "OK", {}, "Dobře");
    textcontainer::Begin_Section("EVENT_ERROR_CODES");
    textcontainer::Add_Text(LANGUAGE::SLOVAK, "ERR_TIME_OUT", {}, "Čas vypršal");

    EXPECT_EQ(Event_Error_Text(EVENT_ERROR_CODE::ERR_TIME_OUT), "Čas vypršal");
    EXPECT_EQ(Error_Text(TRESULTCODE::QLN_OFF), "QLN_DATABASE_OFF"); // has kept the text that was found before
    err_text::Reset_Texts();
    EXPECT_EQ(Error_Text(TRESULTCODE::QLN_OFF), "Databáza je vypnutá");
    EXPECT_EQ(Error_Text(TRESULTCODE::OK), "..!?");
    EXPECT_EQ(err_text::Error_Text_In_Language(TRESULTCODE::OK, LANGUAGE::CZECH), "Dobře");
    EXPECT_EQ(Error_Text(TRESULTCODE::OK), "Dobře");
    textcontainer::Clear();
    err_text::Reset_Texts();
}
