// What developers do with a report: ask `addr2line` for the source lines of its addresses.
#pragma once

#include <cstdio>
#include <memory>
#include <string>
#include <string_view>

#include <unistd.h>

// "tests/a_test.cpp:12", at least a line for each of the addresses " 0x..." that stand first in a text of this program, up to
// its next line end.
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
