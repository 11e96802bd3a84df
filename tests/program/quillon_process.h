// Runs the built program as a separate process, with its own settings, logs and directory. It shares its named objects with the
// test if the test has a `TestSettings`.
//
//     QuillonProcess quillon("/S127.0.0.1 /P:40123");
//     quillon.wait_for("Successfully Connected");
//     quillon.type("Q\n");
//     EXPECT_EQ(quillon.exit_code(), 0);
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/child_process.h"
#include "platform/descriptor.h"
#include "tests/support/temporary_directory.h"

class QuillonProcess {
public:
    // The content of files by their paths in the process's directory. That directory is also the installation directory, so the
    // files of applications are in "appl".
    using Files = std::map<std::string, std::string>;

    // `settings` are more lines for the settings file. They belong to the key of the installation until a line begins another
    // key. The files are created before the process starts. `screen` is a descriptor for the standard output of the process;
    // without it, `output` collects that output.
    explicit QuillonProcess(const std::string& arguments, std::string_view settings = {}, const Files& files = {},
                            int screen = -1);
    // Kills the process if it still runs. Makes the test fail if a sanitizer has reported an error in the process.
    ~QuillonProcess();
    QuillonProcess(const QuillonProcess&) = delete;
    QuillonProcess& operator=(const QuillonProcess&) = delete;

    std::int32_t id() const { return process_->id(); }
    const TemporaryDirectory& directory() const { return directory_; } // the process's current directory

    // Types text on the console of the process.
    void type(std::string_view text) const;
    // `output` is what the process has written to standard output and standard error; `log` is what it has written to its log
    // file.
    std::string output() const { return content_of(directory_ / "output"); }
    std::string log(const std::string& name = "QLN-SELF.log") const { return content_of(directory_ / "logs/" + name); }
    // Waits until the output contains this text. Throws std::runtime_error when that takes too long or the process ends before.
    void wait_for(std::string_view text);

    // Waits until the process ends, and returns its exit code. Throws std::runtime_error when that takes too long.
    std::int32_t exit_code();

private:
    TemporaryDirectory directory_;
    platform::Descriptor input_; // the writing end of the process's standard input
    std::unique_ptr<platform::ChildProcess> process_;
    std::optional<std::int32_t> exit_code_;
};
