// What the process knows about its redundancy group, from announcements and from the settings. These tests open no sockets.
#include "client/redundancy/kernel_table.h"

#include <cmath>
#include <limits>
#include <regex>

#include "client/redundancy/server_list.h"
#include "streams/sockets/socket.h"
#include "tests/client/dispatch/processing_run.h"
#include "tests/kernel/announcer.h"
#include "tests/support/test_settings.h"
#include "values/nrcalendar/calendar.h"

using namespace rd::state;
using enum mess32::TRDSTATE;
using Info = m::bcast::CBCINFO_1_1_REDUNDKRNL;

namespace {

Info says(std::string_view name, mess32::TRDSTATE state, void (*change)(Info&) = nullptr) {
    Info info = stand_in::announcement(name, "PLANT", "192.0.2.1", state);
    if (change) change(info);
    return info;
}

struct KernelTable : ProcessingRun {
    KernelTable() {
        Init("PLANT");
        arguments::Group_Multicast = false; // so that no request is waiting when a test ends
    }
    ~KernelTable() override {
        Init("");
        arguments::Group_Multicast = true;
    }

    static std::string kernels() {
        std::string names;
        for (const Heard& kernel : Kernels()) names += kernel.Name;
        return names;
    }
};

} // namespace

TEST_F(KernelTable, Election) {
    const struct {
        Info message;
        bool changed;
        std::string kernels, hot, ready;
    } steps[] = {
        {says("A", RS_SBS), true, "A", "", ""},
        {says("B", RS_HS, [](Info& info) { info.GroupName = "plant"; }), false, "A", "", ""},
        {says("B", RS_HS, [](Info& info) { info.IsKernel = false; }), false, "A", "", ""},
        {says("B", RS_HS, [](Info& info) { info.NotReady = true; }), true, "AB", "B", ""},
        {says("B", RS_HS), true, "AB", "B", "B"},
        {says("B", RS_HS), false, "AB", "B", "B"},
        {says("B", RS_HS, [](Info& info) { info.HostName = "other", info.StartTime = 5; }), false, "AB", "B", "B"},
        {says("B", RS_HS, [](Info& info) { info.IPAddr2 = "192.0.2.2"; }), true, "AB", "B", "B"},
        {says("A", RS_SBS, [](Info& info) { info.StateNumber = 1; }), true, "AB", "B", "B"},
        {says("A", RS_SBS, [](Info& info) { info.StateNumber = 1, info.StateTime = 1; }), true, "AB", "B", "B"},
        {says("b", RS_FS), true, "ABb", "B", "B"},
        {says("B", mess32::TRDSTATE{200}), true, "ABb", "", ""},
        {says("A", RS_HS), true, "ABb", "A", "A"},
        {says("B", RS_HS), true, "", "", ""},
        {says("B", RS_HS), true, "B", "B", "B"},
    };
    for (const auto& step : steps) {
        SCOPED_TRACE(&step - steps);
        EXPECT_EQ(Receive_Info(step.message), step.changed);
        EXPECT_EQ(kernels(), step.kernels);
        EXPECT_EQ(Get_Hot_Name(), step.hot);
        EXPECT_EQ(Get_Ready_Hot_Name(), step.ready);
        EXPECT_EQ(Get_Hot_Addresses().has_value(), !step.hot.empty());
    }
    EXPECT_FALSE(Receive_Info(m::bcast::CBCINFO_1_KRNL(says("C", RS_HS))));

    SetCSIfHot("A");
    EXPECT_EQ(Get_Hot_Addresses(), (client::ServerAddresses{"192.0.2.1", ""}));
    SetCSIfHot("b");
    EXPECT_EQ(Get_Hot_Name(), "");
    EXPECT_EQ(Kernel_Info("B").value().State, RS_CS);
    EXPECT_TRUE(Receive_Info(says("B", RS_HS)));
    SetCurrentHotasCS();
    EXPECT_FALSE(Is_Hot_Ready());

    Receive_Info(says("C", RS_SS, [](Info& info) { info.StateNumber = 5; }));
    EXPECT_TRUE(Standby_Or_SS_Above(4) && !Standby_Or_SS_Above(5) && !Standby_Above(0));
    Receive_Info(says("D", RS_SBS, [](Info& info) { info.StateNumber = 2; }));
    EXPECT_TRUE(Standby_Or_SS_Above(5) && Standby_Above(1) && !Standby_Above(2));
}

TEST_F(KernelTable, LinesWhateverADatagramBrings) {
    nrcalendar::Set_Local_Offsets(0, 0);
    const auto shown = [&] {
        const std::regex now("= \\d\\d-\\d\\d-2\\d{3} .{12} ");
        Texts texts = lines.take();
        for (std::string& text : texts) text = std::regex_replace(text, now, "= NOW");
        return texts;
    };
    Receive_Info(says("A", RS_HS, [](Info& info) { info.StateTime = 61.5, info.StateNumber = 3; }));
    EXPECT_EQ(shown(), (Texts{"I RD: Entries =  1", "I RD: [RDInfo] A;host;Sample;PLANT;192.0.2.1;;stateTime = 01-01-1972 "
                                                    "00:01:01.500 ;RS_HS; 3;FALSE;lastUpdateTime(NC) = NOW; CHANGED"}));
    Receive_Info(says("B", RS_HS, [](Info& info) { info.IsKernel = false, info.AddrText = "192.0.2.9"; }));
    Receive_Info(says("B", RS_HS));
    EXPECT_EQ(shown(), (Texts{"I RD: Receiv CBCInfo_1_1_redundKrnl'Class from NON KERNEL HOST=(192.0.2.9)",
                              "I RD: TOO MANY HOTs !!!", "I RD: FreeRDInfo...", "I RD: Entries =  0"}));

    for (const double time : {std::nan(""), std::numeric_limits<double>::infinity(), -1e300, 1e18}) {
        Info odd = says("k\xFF", RS_HS);
        odd.StateTime = time;
        EXPECT_TRUE(Receive_Info(odd));
        SetCSIfHot("K\xFF");
        EXPECT_EQ(Get_Hot_Name(), "k\xFF");
        SetCSIfHot("k\xFF");
        EXPECT_EQ(Get_Hot_Name(), "");
    }
    Receive_Info(says("A", mess32::TRDSTATE{200}));
    EXPECT_TRUE(std::regex_search(shown().back(), std::regex("; ?200; 0;FALSE;")));
}

TEST_F(KernelTable, TheListOfTheSettings) {
    using namespace rd::client;
    const auto entry = [](int number, const std::string& name, const std::string& address) {
        return "[HKEY_LOCAL_MACHINE\\Software\\Korvane\\NordaV70\\Redundancy\\PLANT\\Kernel_" + std::to_string(number) +
               "]\nName=\"" + name + "\"\nIPAddr1=\"" + address + "\"\nIPAddr2=\" second \"\n";
    };
    const auto index_of = [](const char* address) { return Find_Index_By_Address(commsocket::Resolve_Address(address)); };
    {
        std::string eleven = entry(1, "žltý", "  127.0.0.1 ") + entry(2, "none", "0.0.0.0");
        for (int number = 3; number <= 11; ++number) {
            eleven += entry(number, "k" + std::to_string(number), "127.0.0." + std::to_string(number));
        }
        const TestSettings settings(eleven);
        EXPECT_EQ(Get_Server(1).value().name, "žltý");
        EXPECT_EQ(Find_Server("ŽLTÝ"), (client::ServerAddresses{"127.0.0.1", "second"}));
        EXPECT_TRUE(Get_Server(10) && Find_Server("K10"));
        EXPECT_FALSE(Get_Server(0) || Get_Server(11) || Find_Server("K11") || Find_Server("k10"));
        EXPECT_EQ(Find_Name_By_Address(commsocket::Resolve_Address("127.0.0.10")), "K10");
        EXPECT_EQ((std::vector{index_of("127.0.0.3"), index_of("127.0.0.11"), index_of("0.0.0.0")}), (std::vector{3, 0, 0}));
        EXPECT_TRUE(Group_Key_Exists("PLANT") && !Group_Key_Exists("OTHER"));
    }
    const TestSettings settings(entry(1, "A", std::string(33, '1')) + entry(2, std::string(81, 'B'), "127.0.0.2") +
                                entry(3, "C", "127.0.0.3"));
    EXPECT_EQ(Get_Server(1).value().addresses, (client::ServerAddresses{"", "second"}));
    EXPECT_FALSE(Find_Server("C"));
    const std::string key = "E The setting HKEY_LOCAL_MACHINE\\Software\\Korvane\\NordaV70\\Redundancy\\PLANT\\Kernel_";
    EXPECT_EQ(lines.take(), (Texts{key + "1\\IPAddr1 is longer than 32 bytes and is ignored.",
                                   key + "2\\Name is longer than 80 bytes and is ignored."}));
    EXPECT_EQ(index_of("127.0.0.3"), 0);
}
