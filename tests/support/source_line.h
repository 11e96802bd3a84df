// Finds the source lines for the addresses in a fault report with `addr2line`, as a developer does.
#pragma once

#include <cstdio>
#include <memory>
#include <string>
#include <string_view>

#include <unistd.h>

// `report` is a text that this program has written. Takes the addresses on the first line that contains " 0x...", and returns
// at least one line such as "tests/a_test.cpp:12" for each of them.
inline std::string source_lines(std::string_view report) {
    const std::size_t start = report.find(" 0x");
    if (start == std::string_view::npos) return "no address";
    const std::string addresses(report.substr(start, report.find('\n', start) - start));
    const std::string command = "addr2line -i -e /proc/" + std::to_string(getpid()) + "/exe" + addresses;
    const std::unique_ptr<FILE, int (*)(FILE*)> output(popen(command.c_str(), "r"), &pclose);
    std::string lines;
    char part[1000];
    while (output && fgets(part, sizeof part, output.get())) lines += part;
    return lines;
}
