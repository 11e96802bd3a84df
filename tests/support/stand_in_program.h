// Replaces a program of the system by a script with the same name. While the object exists, PATH contains only the script's
// directory, so the real program is never run.
#pragma once

#include <filesystem>
#include <string>
#include <thread>

#include "tests/support/environment_variable.h"
#include "tests/support/temporary_directory.h"

class StandInProgram {
public:
    // The script can use only commands that are built into the shell. It may keep files in the directory "$own".
    explicit StandInProgram(const std::string& name, const std::string& script = "") {
        const std::string own = "own='" + directory_.path() + "'\n";
        const std::string path =
            directory_.file(name, "#!/bin/sh\n" + own + "{ printf '<%s>' \"$@\"; echo; } >>\"$own/calls\"\n" + script);
        std::filesystem::permissions(path, std::filesystem::perms::owner_all);
    }

    // The arguments of each call of the program since the last `calls()`, with one line for each call. Waits until there is at
    // least one.
    std::string calls() const {
        std::string text;
        while (!text.ends_with('\n')) {
            std::this_thread::yield();
            text = content_of(directory_ / "calls");
        }
        std::filesystem::remove(directory_ / "calls");
        return text;
    }
    bool was_called() const { return std::filesystem::exists(directory_ / "calls"); }

private:
    const TemporaryDirectory directory_;
    const EnvironmentVariable path_{"PATH", directory_.path().c_str()};
};
