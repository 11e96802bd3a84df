#include "tests/odbc/data_sources.h"

#include <dlfcn.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <stdexcept>

// MariaDB's driver reads one byte too many after it has truncated a text. The address sanitizer calls this function for the
// errors that it must ignore.
extern "C" const char* __asan_default_suppressions();
extern "C" const char* __asan_default_suppressions() { return "interceptor_via_lib:libmaodbc\n"; }
// PostgreSQL's driver leaks a few bytes for each statement that the server refuses.
extern "C" const char* __lsan_default_suppressions();
extern "C" const char* __lsan_default_suppressions() { return "leak:psqlodbcw\n"; }

std::string sqlite_settings(const std::string& file) { return "JournalMode=WAL\nSyncPragma=OFF\nDatabase=" + file + "\n"; }

namespace {

struct DataSources {
    DataSources() {
        directory.file("odbcinst.ini", "[scripted]\nDriver=" SCRIPTED_DRIVER "\n\n[sqlite]\nDriver=" SQLITE_DRIVER "\n\n"
                                       "[postgresql]\nDriver=psqlodbcw.so\n\n[mariadb]\nDriver=libmaodbc.so\n");
        const std::string sources = directory.file("odbc.ini", "[scripted]\nDriver=scripted\n\n[sqlite]\nDriver=sqlite\n" +
                                                                   sqlite_settings(directory / "test.sqlite"));
        // SQLite's driver loads this library and unloads it again. The sanitizer would then report the library's memory as a
        // leak, so it stays loaded.
        dlopen("libodbcinst.so.2", RTLD_NOW | RTLD_NODELETE);
        setenv("ODBCSYSINI", directory.path().c_str(), 1);
        setenv("ODBCINI", sources.c_str(), 1);
    }
    TemporaryDirectory directory;
};

} // namespace

const TemporaryDirectory& data_sources() {
    static const DataSources made;
    return made.directory;
}

std::string add_data_source(std::string_view driver, const std::string& settings) {
    static std::atomic<int> count = 0;
    const std::string name = "test_" + std::to_string(++count);
    std::ofstream(data_sources() / "odbc.ini", std::ios::app) << "\n[" << name << "]\nDriver=" << driver << "\n" << settings;
    return name;
}

ScriptedDriver::ScriptedDriver(const std::string& script) {
    data_sources();
    // The driver manager loads the same library. It stays loaded here, so that it keeps its script while there is no
    // connection.
    void* const library = dlopen(SCRIPTED_DRIVER, RTLD_NOW | RTLD_NODELETE);
    exchange_ = reinterpret_cast<decltype(exchange_)>(library ? dlsym(library, "scripted_odbc") : nullptr);
    if (!exchange_) throw std::runtime_error(dlerror());
    exchange_(script.c_str());
}

void ScriptedDriver::add(const std::string& script) const { exchange_(("+" + script).c_str()); }

std::vector<std::string> ScriptedDriver::calls(std::initializer_list<std::string_view> beginnings) const {
    std::vector<std::string> result;
    std::istringstream lines(exchange_(nullptr));
    for (std::string line; std::getline(lines, line);) {
        const auto begins = [&](std::string_view beginning) { return line.starts_with(beginning); };
        if (beginnings.size() == 0 || std::ranges::any_of(beginnings, begins)) result.push_back(line);
    }
    return result;
}
