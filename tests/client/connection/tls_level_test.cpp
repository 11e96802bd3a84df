#include <filesystem>
#include <fstream>

#include "client/connection/reconnect.h"
#include "client/redundancy/redundancy.h"
#include "tests/client/connection/connection_run.h"
#include "tests/support/credentials.h"

namespace {

using stand_in::Kernel;

struct TwoKernels final : client::Redundancy {
    std::optional<Member> Get_Server(std::int32_t number) const override {
        if (number < 1 || number > 2) return std::nullopt;
        return Member{"K" + std::to_string(number), {"127.0.0." + std::to_string(number), ""}};
    }
};

class TlsLevel : public ConnectionRun {
protected:
    TlsLevel() { platform::settings().use_file(file); }

    static void set_kernels_key(const std::string& key_file) {
        registrykey::Write_String(registrykey::Base_Key() + "cfg_\\TLS_Server\\TLS_KeyFile", key_file);
    }

    const std::string file =
        settings.directory().file("tls.settings", credentials::server_settings() + credentials::client_settings());
};

} // namespace

// The first kernel names an application that has no TLS settings, and sends the process to another kernel, which has no TLS.
TEST_F(TlsLevel, IsKeptInARedirect) {
    m::CANSCONNECT standby = stand_in::accepting();
    standby.info.redundancy_state = mess32::TRDSTATE::RS_SBS;
    m::CANSCONNECT hot = stand_in::accepting();
    hot.info.redundancy_state = mess32::TRDSTATE::RS_HS;
    // The first kernel takes only one connection. Otherwise, the process could come back to it before the test goes on.
    Kernel first({.connect = standby}, "127.0.0.1", 0, [&](const m::CMESSAGE& message) {
        if (!dynamic_cast<const m::CCONNECTMESS*>(&message)) return;
        set_kernels_key("");
        first.set_answers({.takes_connections = false, .connect = standby});
    });
    Kernel second({.connect = hot}, "127.0.0.2", first.port());

    static TwoKernels group;
    client::set_redundancy(group);
    arguments::Redundancy_Group = "G";
    arguments::Group_Multicast = false;
    arguments::Server_Port = first.port();
    ASSERT_EQ(client::Connect("QLN", false, true), ipc::TCONNECTRESULT::CROK);
    while (!wrote("Reconnect Error.")) {
        ASSERT_FALSE(second.next<m::CCONNECTMESS>(std::chrono::milliseconds(5))) << "it has come without TLS";
    }
    EXPECT_TRUE(wrote("TLS is not enabled on the server."));
    EXPECT_EQ(arguments::Application_Name.get(), "Sample");

    set_kernels_key(credentials::path("own/server_key.pem"));
    client::RestoreConnect(0, 0);
    second.wait_for<m::CCONNECTMESS>();
    settle(second);
    const synchro::Guard guard(slot.Lock);
    EXPECT_EQ(slot.Stream->chain().TLS_Level(), tls_params::TTLSLEVEL::TLSL_TLSPEERAUTH);
}

TEST_F(TlsLevel, IsKeptWhenTheSettingsAreLost) {
    Kernel kernel;
    ASSERT_EQ(connect(kernel), ipc::TCONNECTRESULT::CROK);
    kernel.wait_for<m::CCONNECTMESS>();
    settle(kernel);
    const auto connects_again = [&] {
        client::FreeConnect(0, 0, true);
        client::RestoreConnect(0, 0);
        return kernel.next<m::CCONNECTMESS>(std::chrono::seconds(slot.State == client::TCONNECTIONSTATE::CONNECTED ? 60 : 0)) !=
               nullptr;
    };
    EXPECT_TRUE(connects_again());

    set_kernels_key("");
    EXPECT_FALSE(connects_again()) << "the kernel has no TLS any more";
    const std::string away = file + ".away";
    std::filesystem::rename(file, away);
    EXPECT_FALSE(connects_again()) << "the file has gone";
    std::ofstream(file).flush();
    EXPECT_FALSE(connects_again()) << "there is an empty one";
    std::filesystem::rename(away, file);
    set_kernels_key(credentials::path("own/server_key.pem"));
    EXPECT_TRUE(connects_again());
}
