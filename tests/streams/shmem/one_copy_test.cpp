#include <gtest/gtest.h>

#include "process/arguments/arguments.h"
#include "process/identity/process_kind.h"
#include "streams/shmem/single_copy.h"
#include "tests/streams/shmem/peer.h"

namespace {

using Names = std::set<std::string>;

std::string text_field(std::int32_t maximum, std::string text) {
    const std::int32_t head[] = {maximum, static_cast<std::int32_t>(text.size())};
    text.resize(static_cast<std::size_t>(maximum));
    return std::string(reinterpret_cast<const char*>(head), sizeof head) + text;
}

std::string refusal_of(const std::string& command) {
    PeerProcess second(command);
    EXPECT_EQ(second.exit_code(), 8);
    return second.output();
}

} // namespace

TEST(OneCopy, TheSecondIsRefused) {
    const std::string client = "Process QUILLON with name SELF connected to .3119 Norda Server is already ";
    const std::pair<std::string, std::string> cases[] = {
        {"client 0", client + "running."},
        {"client 1", client + "runnig as non-interactive service."},
        {"kernel 0", "Found another kernel already running on this computer as interactive service. Application name = Mühle"},
        {"kernel 2",
         "Start kernel error: Kernel is already running on this computer as non interactive service. Application name = Mühle"},
    };
    for (const auto& [command, line] : cases) {
        const TestSettings settings;
        PeerProcess first(command);
        first.wait_until_ready();
        const bool kernel = command.starts_with("kernel");
        const std::string file = kernel ? "Global%5CNorda_Kernel_3119_.map" : "Global%5CQUILLON.3119_3119__0.map";
        EXPECT_EQ(content_of(settings.shared_objects() + "/" + file),
                  std::string(8, '\0') + (command.ends_with('0') ? '\1' : '\0') + std::string(3, '\0') +
                      (kernel ? text_field(32, "Mühle") : std::string(40, '\0')) + text_field(80, "Default") +
                      std::string(4, '\0'));
        EXPECT_EQ(applsynchro::Kernel_Running_Application(), kernel ? "Mühle" : "");

        const std::string refusal = refusal_of(command.substr(0, 7) + "0");
        EXPECT_NE(refusal.find(line + "\n"), std::string::npos) << refusal;
        first.kill();
        EXPECT_EQ(applsynchro::Kernel_Running_Application(), "");
        PeerProcess(command).wait_until_ready();
    }
}

TEST(OneCopy, WithoutADirectoryOnlyAKernelEnds) {
    const TestSettings settings;
    settings.directory().file("objects", "");
    PeerProcess first("client 0"), second("client 0");
    first.wait_until_ready();
    second.wait_until_ready();
    EXPECT_NE(refusal_of("kernel 0")
                  .find("Start kernel error. Cannot create SHM 'Global\\Norda_Kernel_3119_'. ErrorMessage : Not a directory"),
              std::string::npos);
}

TEST(OneCopy, AnEntryIsNamedChangedAndGivenUp) {
    const TestSettings settings;
    prockind::Own_Kind = prockind::TPROCESSKIND::QUILLON;
    prockind::Own_Role = prockind::TPROCESSROLE::PROCESSERVER;
    arguments::Kernel_Instance_Names[0] = "two";
    arguments::Workstation_Name = "süd";
    arguments::Workstation_Number = 7;
    applsynchro::Attach_Process("host.1");
    const std::string file = "Global%5CtwoQUILLONHOST.1_3119_SÜD_S__7.map";
    EXPECT_EQ(object_files(settings), Names{file});
    applsynchro::Set_Window_Handle(0x04030201);
    EXPECT_EQ(content_of(settings.shared_objects() + "/" + file).substr(0, 9), std::string("\1\2\3\4\0\0\0\0\1", 9));
    applsynchro::Detach_Process();

    prockind::Own_Kind = prockind::TPROCESSKIND::KERNEL;
    applsynchro::Start_Kernel();
    EXPECT_EQ(object_files(settings), Names{"Global%5CNorda_Kernel_3119_two.map"});
    applsynchro::Detach_Process();
    EXPECT_EQ(object_files(settings), Names{});
    arguments::Kernel_Instance_Names[0] = "";
}
