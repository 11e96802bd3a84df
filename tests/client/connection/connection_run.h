// Test fixture in which the test's own process is a client of the stand-in kernel.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "client/connection/connect.h"
#include "client/connection/connection_slot.h"
#include "client/connection/disconnect.h"
#include "client/connection/send.h"
#include "client/dispatch/hooks.h"
#include "client/start.h"
#include "console/hub/hub.h"
#include "tests/client/dispatch/processing_run.h"
#include "tests/kernel/console.h"
#include "tests/kernel/kernel.h"
#include "tests/support/test_settings.h"

class ConnectionRun : public ProcessingRun {
protected:
    ConnectionRun() {
        static const bool hub_started = (cono::Start_Up(), true);
        static_cast<void>(hub_started);
        const WrittenLines back_to_the_test;
        client::Exit_Callback = [](std::int32_t code) { exit_code = code; };
    }
    ~ConnectionRun() override {
        client::Disconnect(0, client::Farewell::send);
        client::Stop_Tasks();
        slot.ClientId = 0;
        arguments::Offline_Allowed = false;
        arguments::Redundancy_Group = "";
        arguments::Watchdog_Period = 60;
    }

    static ipc::TCONNECTRESULT connect(const stand_in::Kernel& kernel) {
        arguments::Server_Name = "127.0.0.1";
        arguments::Server_Port = kernel.port();
        return client::Connect("QLN", false, true);
    }
    // Waits until the process has received everything that the kernel has sent so far, and has handled all messages in its
    // queue. Call it only after the kernel has received the connect request.
    static void settle(stand_in::Kernel& kernel) { stand_in::list_objects(kernel); }

    bool wrote(std::string_view part) {
        const auto now = lines.take();
        seen_.insert(seen_.end(), now.begin(), now.end());
        return std::ranges::any_of(seen_, [&](const std::string& line) { return line.find(part) != std::string::npos; });
    }

    // The exit code with which the client would have ended the process.
    inline static std::atomic<std::int32_t> exit_code = 0;

    const TestSettings settings;
    client::TCONNECTIONSLOT& slot = client::Connection_Slot(0);

private:
    std::vector<std::string> seen_;
};
