// Reads the text logs of the process and its databases, which are in a directory of the test.
#pragma once

#include <string>
#include <vector>

#include "console/monitors/text_log.h"
#include "tests/support/test_settings.h"

class ProcessLog {
public:
    ProcessLog() { textlog::Open(textlog::Default_Log(), 1, "app", "process"); }
    ~ProcessLog() { textlog::Close(textlog::Default_Log()); }
    ProcessLog(const ProcessLog&) = delete;
    ProcessLog& operator=(const ProcessLog&) = delete;

    std::string path(const std::string& log) const { return directory_ / ("app/trace/" + log + ".log"); }

    // The lines since the last call, without their times.
    std::vector<std::string> lines(const std::string& log = "process") {
        constexpr std::size_t time = std::string_view("08:15:00.123 26.12 ").size();
        std::vector<std::string> result;
        std::string text = content_of(path(log));
        std::ofstream(path(log), std::ios::trunc).flush();
        for (std::size_t end; (end = text.find("\r\n")) != text.npos; text.erase(0, end + 2)) {
            result.push_back(text.substr(time, end - time));
        }
        return result;
    }

private:
    const TemporaryDirectory directory_;
    const TestSettings settings_{std::string(TestSettings::installation) + "ApplDir=\"" + directory_.path() + "\"\n"};
};
