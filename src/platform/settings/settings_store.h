// The settings of the installation. They are in one text file, whose format is described in `settings_text.h`.
//
// Any number of threads and processes may use the file at the same time. Only one of them changes it at a time, and each change
// replaces the whole file. Therefore, a reader always finds a complete file, even after a crash.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "platform/settings/settings_text.h"

namespace platform {

class SettingsStore {
public:
    // With `must_exist`, a missing file is a mistake of the operator, who has named it. `warnings` reports it.
    explicit SettingsStore(std::string file, bool must_exist = false) : must_exist_(must_exist), file_(std::move(file)) {}

    // Returns the current settings. They are empty when there is no file, and null when there is a file that cannot be read. If
    // the file was read before but can no longer be read (because it was deleted, its access rights have changed, or this
    // process has no free descriptors), the last settings remain valid. The file is read again only after it has changed.
    std::shared_ptr<const SettingsKey> read();
    // Sets a function that gets a warning text each time the file can no longer be read. Must be called before a second thread
    // exists. The function may read settings.
    void on_loss(std::function<void(const std::string&)> warn) { warn_of_loss_ = std::move(warn); }

    // Changes the text of the file with `edit`. If `edit` does not return 0, nothing is written. Returns the result of `edit`,
    // or the system's error code if the file could not be changed. This process must be able to read and write the file. The
    // first change creates the file. But if the file must exist, or was read before and has disappeared, it is not created,
    // because nearly all settings would be missing in it.
    int change(const std::function<int(SettingsText&)>& edit);

    // Returns warnings for the operator: one if the file cannot be read, otherwise one for each mistake in it. Each has the
    // name of the file.
    std::vector<std::string> warnings();

    std::string file();
    // Uses another file from now on.
    void use_file(std::string file);

private:
    // Identifies a state of the file: its size, times, owner and so on.
    using Stamp = std::array<std::int64_t, 8>;
    static Stamp stamp_of(const std::string& file);

    const bool must_exist_;
    std::mutex lock_; // guards the members below
    std::string file_;
    std::shared_ptr<const SettingsKey> tree_;
    bool has_file_ = false; // `tree_` was read from an existing file
    bool is_lost_ = false;
    Stamp stamp_{};        // of the file when `tree_` was read
    bool settled_ = false; // any later change of the file is certain to give it a different stamp

    std::function<void(const std::string&)> warn_of_loss_ = [](const std::string&) {};
};

// The settings of this process. The environment variable QUILLON_SETTINGS can name the file; it is read at the first use.
// Without the variable, the file is "quillon.settings" in the directory of the executable.
SettingsStore& settings();

} // namespace platform
