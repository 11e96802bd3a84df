// A settings file of the test's own, which the whole process uses from then on; and a directory of named objects, which the
// processes that the test starts share with it.
#pragma once

#include <cstdlib>
#include <string>
#include <string_view>

#include "platform/settings/settings_store.h"
#include "process/settings/settings.h"
#include "tests/support/temporary_directory.h"

class TestSettings {
public:
    // What `registrykey::Base_Key` answers while the settings name no installation, as the head of its lines.
    static constexpr std::string_view installation = "[HKEY_LOCAL_MACHINE\\Software\\Korvane\\NordaV70]\n";

    explicit TestSettings(std::string_view text = {}) : file_(directory_.file("test.settings", text)) {
        platform::settings().use_file(file_);
        registrykey::Reset_Base_Key();
        setenv("QUILLON_SHARED_DIR", shared_objects().c_str(), 1);
    }
    ~TestSettings() { unsetenv("QUILLON_SHARED_DIR"); }

    const TemporaryDirectory& directory() const { return directory_; }
    std::string shared_objects() const { return directory_ / "objects"; } // made at its first use
    std::string text() const { return content_of(file_); }

private:
    TemporaryDirectory directory_;
    std::string file_;
};
