// Test fixture with the console hub as it is at the start of a process. Its files are in a directory of the test.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

#include "console/hub/hub.h"
#include "console/hub/line.h"
#include "console/hub/screen_device.h"
#include "process/diagnostics/debug_categories.h"
#include "process/identity/process_kind.h"
#include "tests/support/test_settings.h"

class HubRun : public testing::Test {
protected:
    HubRun()
        : settings_(std::string(TestSettings::installation) + "Log_Dir=\"" + logs() + "\"\nDebug_Dir=\"" + logs() +
                    "\"\nPerf_Dir=\"" + logs() + "\"\n") {
        prockind::Own_Kind = prockind::TPROCESSKIND::QUILLON;
        start();
    }
    ~HubRun() override {
        cono_platform::Restore_Output("test");
        for (const std::int32_t category : {cono::categories.file_log, cono::categories.file_debug, cono::categories.file_perf,
                                            cono::categories.file_debug_merge}) {
            switch_category(category, false);
        }
    }

    static void switch_category(std::int32_t category, bool on) { debuginfo::Set(category, on, true); }

    // Simulates a new start of the program, before its outputs are set up.
    static void start() {
        cono::Start_Up();
        switch_category(cono::categories.file_log, true);
    }
    static void put(std::string_view text, cono::Line_Kind kind = cono::Line_Kind::I) { cono::Put_Line(text, kind); }
    // Simulates a whole run of the program that writes one line.
    static void run(std::string_view text) {
        start();
        cono::EnableScreen(false);
        put(text);
    }

    std::string logs() const { return directory_ / "logs"; }
    std::string path(std::string_view name) const { return logs() + "/" + std::string(name); }
    std::string content(std::string_view name = "QLN-SELF.log") const { return content_of(path(name)); }

    // The lines of a file without the header blocks and without the times: "W text".
    std::vector<std::string> lines(std::string_view name = "QLN-SELF.log") const {
        std::vector<std::string> found;
        const std::string text = content(name);
        for (std::size_t at = 0, end = 0; (end = text.find("\r\n", at)) != std::string::npos; at = end + 2) {
            const std::string line = text.substr(at, end - at);
            if (!line.empty() && !line.starts_with("####"))
                found.push_back(line.substr(std::min<std::size_t>(25, line.size())));
        }
        return found;
    }
    std::size_t blocks(std::string_view name = "QLN-SELF.log") const {
        std::size_t count = 0;
        const std::string text = content(name);
        for (std::size_t at = 0; (at = text.find(" started ", at)) != std::string::npos; ++at) ++count;
        return count;
    }

    TemporaryDirectory directory_;
    TestSettings settings_;
};

using Lines = std::vector<std::string>;
