#include "tests/program/quillon_process.h"

#include <array>
#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <stdexcept>
#include <system_error>

#include <fcntl.h>

#include "platform/terminal/terminal.h"

using namespace std::chrono_literals;
using platform::Descriptor;

namespace {

constexpr auto patience = 60s; // enough even with a sanitizer on a busy computer

int checked(int result) {
    if (result < 0) throw std::system_error(errno, std::generic_category(), "QuillonProcess");
    return result;
}

std::string settings_text(const TemporaryDirectory& directory, std::string_view more) {
    std::string text = "[HKEY_LOCAL_MACHINE\\Software\\Korvane\\NordaV70]\n";
    text += "InstallDir=\"" + directory.path() + "\"\n";
    text += "ApplDir=\"" + directory / "appl" + "\"\n";
    text += "Log_Dir=\"" + directory / "logs" + "\"\n";
    return text.append(more);
}

} // namespace

QuillonProcess::QuillonProcess(const std::string& arguments, std::string_view settings, const Files& files, int screen) {
    for (const auto& [path, content] : files) {
        std::filesystem::create_directories(std::filesystem::path(directory_ / path).parent_path());
        directory_.file(path, content);
    }
    platform::survive_lost_readers(); // when a test types to a process that has ended
    const std::string settings_file = directory_.file("quillon.settings", settings_text(directory_, settings));
    std::array<int, 2> input{};
    checked(pipe2(input.data(), O_CLOEXEC));
    const Descriptor read_end(input[0]);
    input_ = Descriptor(input[1]);
    // The output goes to a file and not to a pipe, so that the process never waits for the test to read it.
    const Descriptor output(checked(::open((directory_ / "output").c_str(), O_CREAT | O_WRONLY | O_CLOEXEC, 0600)));

    platform::ProgramStart start;
    start.words = platform::split_command_line("env \"QUILLON_SETTINGS=" + settings_file + "\" \"" PROGRAM "\" " + arguments);
    if (!std::getenv("QUILLON_SHARED_DIR")) {
        start.words.insert(start.words.begin() + 1, "QUILLON_SHARED_DIR=" + directory_ / "objects");
    }
    start.directory = directory_.path();
    start.streams = {read_end.number(), screen < 0 ? output.number() : screen, output.number()};
    process_ = std::make_unique<platform::ChildProcess>(std::move(start));
    if (process_->error() != 0) throw std::system_error(process_->error(), std::generic_category(), PROGRAM);
}

QuillonProcess::~QuillonProcess() {
    if (!exit_code_) {
        process_->kill();
        process_->wait(patience);
    }
    if (output().find("Sanitizer") != std::string::npos) {
        ADD_FAILURE() << output();
    } else if (testing::Test::HasFailure()) {
        std::cout << "The program has written:\n" << output() << std::endl;
    }
}

void QuillonProcess::type(std::string_view text) const {
    if (::write(input_.number(), text.data(), text.size()) != static_cast<ssize_t>(text.size())) {
        throw std::system_error(errno, std::generic_category(), "console input");
    }
}

void QuillonProcess::wait_for(std::string_view text) {
    const auto deadline = std::chrono::steady_clock::now() + patience;
    while (output().find(text) == std::string::npos) {
        if (exit_code_ || std::chrono::steady_clock::now() > deadline) {
            throw std::runtime_error("\"" + std::string(text) + "\" is missing in:\n" + output());
        }
        exit_code_ = process_->wait(5ms);
    }
}

std::int32_t QuillonProcess::exit_code() {
    if (!exit_code_) exit_code_ = process_->wait(patience);
    if (!exit_code_) throw std::runtime_error("the process does not end:\n" + output());
    return *exit_code_;
}
