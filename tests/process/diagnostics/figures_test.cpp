#include "process/diagnostics/figures.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <future>

#include <fcntl.h>

#include "platform/descriptor.h"
#include "platform/process_figures.h"
#include "process/os/system_forms.h"

using namespace processsysinfo;

TEST(ProcessSysInfo, CountsThreadsAndHandles) {
    std::promise<void> end;
    const auto wait = [until = end.get_future().share()] { until.wait(); };
    const auto first = std::async(std::launch::async, wait); // the thread sanitizer starts a thread of its own here
    const std::uint32_t threads = Own_Thread_Count();
    const std::uint32_t handles = Own_Handle_Count();
    const platform::Descriptor file(::open("/dev/null", O_RDONLY));
    const auto second = std::async(std::launch::async, wait);
    EXPECT_EQ(Own_Thread_Count(), threads + 1);
    EXPECT_EQ(Own_Handle_Count(), handles + 1);
    end.set_value();
    EXPECT_EQ(Thread_Count(0x7FFFFFFF), 0u);
}

TEST(ProcessSysInfo, MeasuresMemory) {
    const std::uint64_t before = Own_Private_Usage();
    const std::vector<char> block(16 << 20, 'x');
    EXPECT_GE(Own_Private_Usage(), before + block.size() * 9 / 10);
    EXPECT_GT(Available_Virtual_Memory(), 0.0);
    EXPECT_TRUE(os_services_windows::Get_Available_Page_File().Available);
    EXPECT_GT(os_services_windows::Get_Available_Physical_Memory().KiB, 0);
}

TEST(ProcessSysInfo, ReportHas24Lines) {
    const std::string text = Info_Text();
    EXPECT_TRUE(text.starts_with("Windows version: OS_UNKNOWN\nGDI objects: 0\nUSER objects: 0\nHandleCount: ")) << text;
    EXPECT_TRUE(text.ends_with("\nullAvailExtendedVirtual: 0\n")) << text;
    EXPECT_EQ(std::ranges::count(text, '\n'), 24);

    EXPECT_EQ(Extra_Info_Text(), "");
    Extra_Info_Provider = [] { return std::string("more"); };
    EXPECT_EQ(Extra_Info_Text(), "more\n");
    Extra_Info_Provider = nullptr;
}
