// The built program as a process of its own, with settings, logs and a directory that belong to one test. Its named objects
// are those of the test's `TestSettings`; without these it is alone.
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
    // By their paths in the process's directory, which is that of the installation, too; applications are in "appl".
    using Files = std::map<std::string, std::string>;

    // `settings` are further lines for the settings file. They stand below the key of the installation, and can go on with
    // other keys. The files are there before the process starts. With a descriptor for its `screen`, the standard output goes
    // there.
    explicit QuillonProcess(const std::string& arguments, std::string_view settings = {}, const Files& files = {},
                            int screen = -1);
    // Kills a process that still runs. The test fails when a sanitizer has reported something in it.
    ~QuillonProcess();
    QuillonProcess(const QuillonProcess&) = delete;
    QuillonProcess& operator=(const QuillonProcess&) = delete;

    std::int32_t id() const { return process_->id(); }
    const TemporaryDirectory& directory() const { return directory_; } // where it runs

    // On its console.
    void type(std::string_view text) const;
    // What it has written on both outputs, and into the log of this run.
    std::string output() const { return content_of(directory_ / "output"); }
    std::string log(const std::string& name = "QLN-SELF.log") const { return content_of(directory_ / "logs/" + name); }
    // Waits until the output has this text. A std::runtime_error when that takes too long or the process ends without it.
    void wait_for(std::string_view text);

    // Waits for the end. A std::runtime_error when that takes too long.
    std::int32_t exit_code();

private:
    TemporaryDirectory directory_;
    platform::Descriptor input_; // the end to write to
    std::unique_ptr<platform::ChildProcess> process_;
    std::optional<std::int32_t> exit_code_;
};
