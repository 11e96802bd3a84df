// Creates a settings file for the test, which the whole process uses from then on. Also sets a directory for named shared
// objects, which the test shares with the processes that it starts.
#pragma once

#include <cstdlib>
#include <string>
#include <string_view>

#include "platform/settings/settings_store.h"
#include "process/settings/settings.h"
#include "tests/support/temporary_directory.h"

class TestSettings {
public:
    // The heading, in a settings file, of the key that `registrykey::Base_Key` returns when the settings name no installation.
    static constexpr std::string_view installation = "[HKEY_LOCAL_MACHINE\\Software\\Korvane\\NordaV70]\n";

    explicit TestSettings(std::string_view text = {}) : file_(directory_.file("test.settings", text)) {
        platform::settings().use_file(file_);
        registrykey::Reset_Base_Key();
        setenv("QUILLON_SHARED_DIR", shared_objects().c_str(), 1);
    }
    ~TestSettings() { unsetenv("QUILLON_SHARED_DIR"); }

    const TemporaryDirectory& directory() const { return directory_; }
    std::string shared_objects() const { return directory_ / "objects"; } // created when first used
    std::string text() const { return content_of(file_); }

private:
    TemporaryDirectory directory_;
    std::string file_;
};
