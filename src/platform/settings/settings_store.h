// The settings of the installation, kept in one text file (see `settings_text.h`).
//
// Any number of threads and processes may use the file at once. Changes wait for each other, and each replaces the file as a
// whole: readers, and whoever comes after a fault, always find a complete one.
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
    explicit SettingsStore(std::string file) : file_(std::move(file)) {}

    // The tree as it is now: empty when there is no file, null when there is one that cannot be read. A file that has been read
    // before and is lost, because it has gone or nobody may read it any more, or because this process has no descriptor left,
    // takes nothing away: the last tree stays. The file is read again only after a change.
    std::shared_ptr<const SettingsKey> read();
    // Gets a sentence each time the file is lost. To be set before there is a second thread. It may read settings.
    void on_loss(std::function<void(const std::string&)> warn) { warn_of_loss_ = std::move(warn); }

    // Changes the text of the file; nothing is written when `edit` does not give 0. The result is that of `edit`, or the
    // system's error code when the file has stayed as it was, as one does that this process may not read and write. The first
    // change makes the file, but a lost one is not made anew: nearly all settings would be missing in it.
    int change(const std::function<int(SettingsText&)>& edit);

    // For the operator: a sentence on a file that cannot be read, or one for each of its mistakes, with the file's name.
    std::vector<std::string> warnings();

    std::string file();
    // Another file from now on.
    void use_file(std::string file);

private:
    // Tells one state of a file from another.
    using Stamp = std::array<std::int64_t, 8>;
    static Stamp stamp_of(const std::string& file);

    std::mutex lock_; // of what follows
    std::string file_;
    std::shared_ptr<const SettingsKey> tree_;
    bool has_file_ = false; // `tree_` is what a file said
    bool is_lost_ = false;
    Stamp stamp_{};        // of the file when `tree_` was read
    bool settled_ = false; // whatever changes the file now gives it another stamp

    std::function<void(const std::string&)> warn_of_loss_ = [](const std::string&) {};
};

// The store of this process. Its file is the one that the environment variable QUILLON_SETTINGS names at the first use, else
// "quillon.settings" in the directory of the executable.
SettingsStore& settings();

} // namespace platform
