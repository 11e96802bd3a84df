// What developers do with a report: ask `addr2line` for the source line of an address.
#pragma once

#include <cstdio>
#include <memory>
#include <string>
#include <string_view>

#include <unistd.h>

// "/work/a_test.cpp:12" for the first of the addresses that begin with " 0x" in a text of this program.
inline std::string source_line(std::string_view report) {
    const std::size_t start = report.find(" 0x");
    if (start == std::string_view::npos) return "no address";
    const std::string address(report.substr(start, report.find_first_of(" \n", start + 1) - start));
    const std::string command = "addr2line -e /proc/" + std::to_string(getpid()) + "/exe" + address;
    const std::unique_ptr<FILE, int (*)(FILE*)> output(popen(command.c_str(), "r"), &pclose);
    char line[1000] = {};
    return output && fgets(line, sizeof line, output.get()) ? line : "no answer";
}
