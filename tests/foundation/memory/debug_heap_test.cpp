#include "foundation/memory/debug_heap.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstring>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "tests/support/temporary_directory.h"
#include "tests/support/trace_file.h"

using mirelox::Traceback;
using testing::internal::CaptureStderr;
using testing::internal::GetCapturedStderr;

namespace {

struct DebugHeap : testing::Test {
    static inline std::mutex lock;
    static inline std::vector<std::string> findings;

    std::string start(const mirelox::Settings& settings = {}) {
        findings.clear();
        CaptureStderr();
        heap.Initialize(settings, [](const char* report) {
            const std::scoped_lock guard(lock);
            findings.emplace_back(report);
        });
        return GetCapturedStderr();
    }
    std::uint8_t* released(std::size_t size) {
        void* const block = heap.Allocate(size, {2, {0xA1, 0xA2}});
        heap.Free(block, {1, {0xF1}});
        return static_cast<std::uint8_t*>(block);
    }
    std::string check(bool verbose) {
        CaptureStderr();
        heap.Check_Overwrite(verbose);
        return GetCapturedStderr();
    }

    mirelox::Heap heap;
};

std::string image(const void* address) {
    char text[20];
    std::snprintf(text, sizeof text, "0x%08zX", reinterpret_cast<std::size_t>(address));
    return text;
}

const std::string alarm_line(45, '!');

} // namespace

TEST_F(DebugHeap, TakesItsSettingsFromTheEnvironment) {
    EXPECT_EQ(start(mirelox::Settings::from_environment()),
              std::string(40, '#') + "\n##\n## KORVANE Mirelox is running.\n##\n##\n## settings:\n##\n" +
                  "##   KRNMX_WATCH      = 1\n##   KRNMX_NOFILL     = 0\n##   KRNMX_PRINT      = 0\n"
                  "##   KRNMX_MAXMEM     = 50 MB\n##   KRNMX_OVWCONST   = 193\n##   KRNMX_OVWDYNAMIC = 1\n##\n" +
                  std::string(40, '#') + "\n");

    const std::pair<const char*, const char*> variables[] = {
        {"KRNMX_PRINT", "1"}, {"KRNMX_MAXMEM", "1MB"}, {"KRNMX_OVWCONST", "263"}, {"KRNMX_OVWDYNAMIC", "2"}};
    for (const auto& [name, value] : variables) setenv(name, value, 1);
    start(mirelox::Settings::from_environment());
    for (const auto& [name, value] : variables) unsetenv(name);

    CaptureStderr();
    released(1 << 20);
    const std::uint8_t* const block = released(2);
    released(1); // the first block has to leave the quarantine
    EXPECT_EQ(GetCapturedStderr(), "<a_(1048576)_a><f_X_f><a_(2)_a><f_X_f><a_(1)o_a><f_X_f>");
    EXPECT_EQ(std::vector(block, block + 2), (std::vector<std::uint8_t>{7, 7}));
}

TEST_F(DebugHeap, FindsWritesAfterTheRelease) {
    start({.fill_constant = 253});
    const std::uint8_t* const first = released(4);
    std::uint8_t* const second = released(8);
    EXPECT_EQ(std::vector(first, first + 4), (std::vector<std::uint8_t>{253, 254, 255, 253}));
    EXPECT_EQ(check(false), "");
    const std::string summary = "\n\n-----------------------------\n-- Summary:\n";
    const std::string end = "--\n-----------------------------\nkrnmp_checkOverWrite end.\n";
    EXPECT_EQ(check(true), "\nkrnmp_checkOverWrite begin\n" + summary +
                               "  Ok: No memory overwritten after FREE.\n  Total freed memory checked = 12\n" + end);

    second[3] = 42;
    EXPECT_EQ(check(false), summary + "  Error: Memory overwritten after FREE in 1 memory blocks.\n" + end);
    EXPECT_EQ(findings, std::vector{"\n" + alarm_line + "\n!! Overwritten block\n  " + image(second) +
                                    " offset 3 overwritten value 42\n\n  Memory write after FREE at " + image(second) +
                                    ". Total 1 bytes overwritten.\n\n  Blocksize: 8\n\n  Traceback alloc:\n    0x000000A1\n"
                                    "    0x000000A2\n\n  Traceback free:\n    0x000000F1\n!!\n" +
                                    alarm_line + "\n"});

    std::memset(released(100'000), 0, 100'000);
    check(false);
    EXPECT_EQ(findings.back().size(), 199'999U);
}

TEST_F(DebugHeap, FindsASecondRelease) {
    start({.no_fill = true});
    std::uint8_t* const block = released(3);
    heap.Free(block, {1, {0xF2}});
    EXPECT_EQ(findings,
              std::vector{alarm_line + "!\nTrying to free already freed memory at " + image(&mirelox::Block::of(block)) +
                          " !!!\n\n\n  Traceback alloc:\n    0x000000A1\n    0x000000A2\n"
                          "\n  Traceback first free:\n    0x000000F1\n\n  Traceback second free:\n    0x000000F2\n"});
    EXPECT_EQ(check(true), "\nkrnmp_checkOverWrite no-op (KRNMX_NOFILL == 1)\n");

    std::vector<void*> blocks(1000);
    for (void*& taken : blocks) taken = heap.Allocate(8, {});
    const auto release_all = [&] {
        for (void* taken : blocks) heap.Free(taken, {});
    };
    std::jthread other(release_all);
    release_all();
    other.join();
    EXPECT_EQ(findings.size(), 1001U);
    EXPECT_EQ(heap.Bytes_In_Use(), 0U);
}

TEST_F(DebugHeap, DumpsTheLiveBlocksSinceTheMark) {
    start();
    heap.Allocate(1, {});
    heap.Mark();
    heap.Allocate(2, {2, {0xA1, 0xA2}});
    released(3);
    heap.Allocate(4, {});
    const TemporaryDirectory directory;
    ASSERT_EQ(heap.Dump((directory / "dump").c_str(), "head"), 0);
    const TraceFile dump(content_of(directory / "dump"));
    EXPECT_EQ(dump.header, "head");
    ASSERT_EQ(dump.records.size(), 2U);
    EXPECT_EQ(dump.records[0].frames, (std::vector<std::uint32_t>{0xA1, 0xA2}));
    EXPECT_EQ(dump.records[1].size, 4U);
}
