#include "process/arguments/parsing.h"

#include <gtest/gtest.h>

#include "process/arguments/arguments.h"
#include "process/arguments/help.h"
#include "process/diagnostics/debug_categories.h"
#include "process/identity/client_names.h"
#include "process/os/files_and_process.h"
#include "tests/support/written_lines.h"

using namespace arguments;
using Lines = std::vector<std::string>;

namespace {

template <class T>
T value_of(const Setting<T>& setting) {
    return setting;
}
template <class T>
std::string value_of(const TextSetting<T>& setting) {
    return setting;
}

// The value of a setting after this argument was parsed.
auto after(std::string_view argument, const auto& setting) {
    argset::Parse_Argument(argument, false);
    return value_of(setting);
}

} // namespace

TEST(ArgSet, SetsWhatTheOptionsSay) {
    const WrittenLines lines;
    EXPECT_EQ(after("/P:3120x", Server_Port), 3120);
    EXPECT_EQ(after("\\F5", Watchdog_Period), 5);
    EXPECT_EQ(after("-T20", Server_Wait_Time), 20);
    EXPECT_EQ(Server_Wait_Limit, 29);
    EXPECT_EQ(after("/X2", Service_Mode), 2);
    EXPECT_EQ(after("/X4ab", Service_Mode), 2);
    EXPECT_EQ(after("/X4abc", Service_Mode), 4);
    EXPECT_FALSE(after("/CT", Take_Server_Time));
    EXPECT_FALSE(after("/NQ", Quote_Identifiers));
    EXPECT_TRUE(after("/RO", Read_Only_Databases));
    EXPECT_TRUE(after("/KX", Offline_Allowed));
    EXPECT_TRUE(after("/DW", Keep_Console_Window));
    EXPECT_TRUE(after("/TP", Use_TCP));
    EXPECT_FALSE(after("/TPx", Use_TCP_Packed));
    EXPECT_TRUE(after("/TPPx", Use_TCP_Packed));

    EXPECT_TRUE(after("/DP", Message_Trace));
    EXPECT_EQ(after("/DPA", Message_Trace_Mode), 2);
    EXPECT_EQ(after("/DPX", Message_Trace_Mode), 2);

    EXPECT_EQ(after("/DBS2000", Text_Column_Limit), 2000);
    EXPECT_TRUE(after("/DBSH", Shared_Database));
    EXPECT_EQ(Text_Column_Limit, 2000);
    EXPECT_EQ(after("/DBD7", Queue_Log_Threshold), 7);
    EXPECT_EQ(after("/KD90", Database_Watchdog_Timeout), 90);
    EXPECT_EQ(after("/KDInfo", Database_Watchdog_Timeout), 90);
    EXPECT_EQ(after("/KDx", Database_Watchdog_Timeout), 0);
    EXPECT_EQ(after("/KS5", Free_Connection_Attempts), 5);
    EXPECT_EQ(after("/KS-5", Free_Connection_Attempts), 0);

    EXPECT_EQ(after("/Shost1,host2", Server_Name), "host1");
    EXPECT_EQ(Second_Server_Name.get(), "host2");
    EXPECT_EQ(after("/Shost1,", Second_Server_Name), "");
    EXPECT_EQ(after("/S", Server_Name), "");
    EXPECT_EQ(after("/RFabc", Redundancy_Group), "abc");
    EXPECT_FALSE(Group_Multicast);

    EXPECT_EQ(after("/Wpc1,2", Workstation_Name), "pc1");
    EXPECT_EQ(Workstation_Number, 2);
    const krvu::sbutf8::BOUNDED_64 host(os_services::Get_Local_Host_Name(false));
    EXPECT_EQ(after("/W", Workstation_Name), std::string_view(uniqclientname::Make(host)));

    EXPECT_TRUE(after("/DMone", Kernel_Instance_Given));
    EXPECT_EQ(Kernel_Instance_Names[0].get(), "one");
    argset::Parse_Line("/ZS 15 \"/ZS 15 \" /ZS15 /ZNlast", false);
    EXPECT_EQ(Kernel_Instance_Names[15].get(), "last");

    EXPECT_EQ(after("/LgB", Language), TLANGUAGE::EN);
    EXPECT_EQ(after("/LRS", Language), TLANGUAGE::RS);
    for (const char* ignored : {"/lEN", "/LDE", "/L"}) EXPECT_EQ(after(ignored, Language), TLANGUAGE::RS);

    EXPECT_EQ(lines.take(), (Lines{"W Parameter Error : /ZS",
                                   "E invalid command line argument: 15(missing one of the following "
                                   "characters: \\,-,/,@ )",
                                   "E invalid command line argument: \"/ZS 15 \"(missing one of the following characters: "
                                   "\\,-,/,@ )"}));
}

TEST(ArgSet, SwitchesDebugCategories) {
    const std::int32_t category = debuginfo::Register("TEST.ARGSET");
    for (const auto& [argument, on] : {std::pair("/ETEST.*", true), {"/E-TEST.ARGSET", false}, {"-E+test.argset", true}}) {
        argset::Parse_Argument(argument, false);
        EXPECT_EQ(debuginfo::Is_On(category), on) << argument;
    }
}

TEST(ArgSet, ReportsMistakes) {
    const WrittenLines lines;
    Server_Port = 3000;
    Redundancy_Group = "group";
    const std::string long_name(81, 'n');
    for (const std::string& argument : std::initializer_list<std::string>{"",
                                                                          "/",
                                                                          "@",
                                                                          "/P",
                                                                          "/P:",
                                                                          "/P:-1",
                                                                          "/P:65536",
                                                                          "/P:99999999999",
                                                                          "/X",
                                                                          "/X5",
                                                                          "/T2147483639",
                                                                          "/TZ1",
                                                                          "/KAabc",
                                                                          "/KM4",
                                                                          "/RD",
                                                                          "/RD" + std::string(33, 'g'),
                                                                          "/Child=3x",
                                                                          "/Random=",
                                                                          "/Random=x",
                                                                          "/ZS16",
                                                                          "/ZS1x",
                                                                          "/DBSx",
                                                                          "/FS",
                                                                          "/FSx",
                                                                          "/D",
                                                                          "/S" + long_name,
                                                                          "/W" + long_name,
                                                                          "/L" + long_name,
                                                                          "/Wpc,x",
                                                                          "/\xFF",
                                                                          "/B"}) {
        argset::Parse_Argument(argument, false);
        EXPECT_EQ(lines.take(), argument == "/Random=" ? Lines() : Lines{"W Parameter Error : " + argument});
    }
    EXPECT_EQ(Server_Port, 3000);
    EXPECT_EQ(Redundancy_Group.get(), "group");
    EXPECT_EQ(Workstation_Name.get(), "pc");

    // Options of other kinds of processes, and texts that are not options.
    argset::Parse_Line("@Sample -Child=3 /B7 /RX /NO_OBJLIFE /U /5 /C /Cabc /XMLC /XP /KMx2 --WORKERTASKS=x /\xC5\xBE", false);
    EXPECT_EQ(lines.take(), Lines{"W Parameter Error : /KMx2"});
    EXPECT_EQ(Application_Name.get(), "");
}

TEST(ArgSet, HidesPasswords) {
    const WrittenLines lines;
    const std::string secret(33, 's');
    argset::Parse_Line("/AP" + secret + " AP" + secret + " \"/AP" + secret + "\"", false);
    for (const std::string& line : lines.take()) EXPECT_EQ(line.find("sss"), std::string::npos) << line;
}

TEST(ArgSet, SetsTheSpinCountOfLocks) {
    const WrittenLines lines;
    argset::Parse_Line("--cssPinCount=4000 --CSSPINCOUNT=x", false);
    EXPECT_EQ(lines.take(), (Lines{"I CSSPINCOUNT = 4000", "I CSSPINCOUNT =-1"}));
}

TEST(ArgSet, TakesTheApplicationFromAnOptionWhereThatIsAccepted) {
    const WrittenLines lines;
    argset::Parse_Argument("/Cx", true);
    EXPECT_EQ(Application_Name.get(), "");
    argset::Parse_Argument("/CSample", true);
    EXPECT_EQ(Application_Name.get(), "Sample");
    argset::Parse_Argument("/COther", true);
    EXPECT_EQ(Application_Name.get(), "Sample");
    EXPECT_EQ(lines.take(), Lines{"W Cannot use parameter '/C' together with '@'. '/C' ignored."});
    Application_Name = "";
}

// The tests in tests/program compare the complete help text of this program.
TEST(CmdHelp, BreaksLinesAtBlanksAndLongWordsAtTheEnd) {
    constexpr auto without_options = static_cast<prockind::TPROCESSKIND>(60);
    EXPECT_EQ(cmdhelp::Show_Help(without_options, 12),
              "Help Parameter : \n - No \n   command \n   prompt \n   paramete\n   rs.\n\n\n");
    EXPECT_EQ(cmdhelp::Show_Help(without_options, 160), "Help Parameter : \n - No command prompt parameters.\n\n\n");
    EXPECT_THROW(cmdhelp::Show_Help(static_cast<prockind::TPROCESSKIND>(61), 80), errors::RANGE_ERROR);
}
