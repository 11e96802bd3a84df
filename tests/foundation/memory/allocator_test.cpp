#include "foundation/memory/allocator.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <cstring>

#include "tests/support/temporary_directory.h"
#include "tests/support/trace_file.h"

using namespace std::string_literals;

namespace {

// The allocator chooses its heap only once in each process, so each case runs in a process of its own.
#define EXPECT_IN_NEW_PROCESS(statement)                                                                                       \
    GTEST_FLAG_SET(death_test_style, "threadsafe");                                                                            \
    EXPECT_EXIT(((statement), _exit(testing::Test::HasFailure())), testing::ExitedWithCode(0), "")

void use_heap(const char* name, allocator::THEAPMODE mode, bool uses_pool) {
    setenv("KRV_ALLOCTYPE", name, 1);
    allocator::Initialize_Pool(optimal_heap::no_thread);
    const TemporaryDirectory directory;
    ASSERT_EQ(allocator::Start_Trace((directory / "trace").c_str(), "head"), 0);

    auto* block = static_cast<char*>(allocator::Realloc(nullptr, 10));
    EXPECT_EQ(allocator::Heap_Mode(), mode);
    EXPECT_EQ(allocator::Small_Block_Pool().Statistics().In_Use, uses_pool);
    std::memcpy(block, "0123456789", 10);
    block = static_cast<char*>(allocator::Realloc(block, 100));
    EXPECT_EQ(std::string(block, 10), "0123456789");
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block) % 16, 0U);
    if (mode == allocator::THEAPMODE::Mirelox) {
        EXPECT_EQ(allocator::Bytes_In_Use(), 100U);
    }
    block = static_cast<char*>(allocator::Realloc(block, 4));
    EXPECT_EQ(std::string(block, 4), "0123");
    allocator::Free(block);
    allocator::Free(nullptr);
    allocator::Free(allocator::Alloc(0));
    allocator::Stop_Trace();
    allocator::Free(allocator::Alloc(1));

    const TraceFile trace(content_of(directory / "trace"));
    std::string tags;
    for (const auto& record : trace.records) tags += record.tag;
    ASSERT_EQ(tags, "mmfmffmf");
    for (const auto& [taken, released] : {std::pair(0U, 2U), {1U, 4U}, {3U, 5U}, {6U, 7U}}) {
        EXPECT_EQ(trace.records[taken].address, trace.records[released].address);
        EXPECT_EQ(trace.records[taken].size, trace.records[released].size);
        EXPECT_GE(trace.records[taken].size, 1U);
    }
}

} // namespace

TEST(Allocator, ServesAndTracesFromTheHeapThatIsAskedFor) {
    using enum allocator::THEAPMODE;
    EXPECT_IN_NEW_PROCESS(use_heap("sYSTEM", System, false));
    EXPECT_IN_NEW_PROCESS(use_heap("another", OptimalHeap, true));
    EXPECT_IN_NEW_PROCESS(use_heap("MIRELOX", Mirelox, false));
}

TEST(Allocator, SaysWhatItCannotGive) {
    try {
        allocator::Free(allocator::Alloc(std::size_t{PTRDIFF_MAX} + 1));
        ADD_FAILURE();
    } catch (const std::bad_alloc& failure) {
        EXPECT_STREQ(failure.what(), "object too large");
    }
    EXPECT_STREQ(allocator::HeapExhausted(100'000).what(), "Heap exhausted. Failed to allocate 100000 bytes.");
}

TEST(AllocationTrace, HasTheseBytes) {
    const TemporaryDirectory directory;
    const std::string path = directory / "trace";
    platform::PlainFile file;
    ASSERT_EQ(nralloctrace::begin_file(file, path.c_str(), "h\r\n\0"s), 0);
    const std::uintptr_t frames[] = {0x7'11223344, 0x55};
    nralloctrace::put_allocation(file, reinterpret_cast<void*>(0x9'00005000), 24, frames);
    file.close();
    EXPECT_EQ(content_of(path), "h\r\n\0\4\0\0\0m\0\x50\0\0\x18\0\0\0\2\0\0\0\x44\x33\x22\x11\x55\0\0\0"s);

    nralloctrace::Trace trace;
    EXPECT_EQ(trace.Open(directory.path().c_str(), "no"), EISDIR);
    EXPECT_FALSE(trace.Is_Open());
    ASSERT_EQ(trace.Open(path.c_str(), "new"), 0);
    ASSERT_EQ(trace.Open(path.c_str(), "again"), 0);
    trace.Trace_Free(reinterpret_cast<void*>(0x5000), std::size_t{1} << 32);
    trace.Close();
    trace.Trace_Free(&trace, 1);
    EXPECT_EQ(content_of(path), "new\0\4\0\0\0f\0\x50\0\0\xFF\xFF\xFF\xFF"s);
}

TEST(Allocator, EndsAProgramThatDamagesItsHeapAndNamesThePlaces) {
    for (const std::string fault : {"twice", "late"}) {
        const TemporaryDirectory directory;
        const std::string command = "cd " + directory.path() + "; KRV_ALLOCTYPE=Mirelox '" FAULTY_PROGRAM "' " + fault +
                                    " 2>report; echo $? >code; grep '^    0x' report | addr2line -fe '" FAULTY_PROGRAM
                                    "' >places";
        ASSERT_EQ(std::system(command.c_str()), 0);
        EXPECT_EQ(content_of(directory / "code"), "2\n") << content_of(directory / "report");
        const std::string places = content_of(directory / "places");
        EXPECT_NE(places.find("takes_the_block"), std::string::npos) << places;
        EXPECT_NE(places.find("releases_the_block"), std::string::npos) << places;
    }
}
