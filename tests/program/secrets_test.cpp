// The program must never write or send passwords, whatever diagnostics are switched on.
#include <algorithm>
#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <thread>

#include "messages/core/class_registry.h"
#include "tests/program/database_run.h"
#include "tests/program/silent_server.h"

namespace {

constexpr std::string_view password = "Secret7";
constexpr std::string_view password_bytes = "53 65 63 72 65 74 37";

struct Secrets : DatabaseRun {
    // Switches on all debug categories except RTM.UTFEXCEPTIONS, with which an invalid text causes an exception and is not
    // written.
    Secrets() : DatabaseRun(Engine::postgresql, "/E* /E-RTM.UTFEXCEPTIONS /DPA", "Debug_Dir=\".\"\nPerf_Dir=\".\"\n") {}

    // Requests a connection for a script, and returns the number of the request.
    std::int32_t connect(const std::string& connect_string) {
        m::db::CSQL_CONNECTMSG request;
        request.TransactId = stand_in::next_request();
        request.connectString = krvu::sbutf8::BOUNDED_200(std::string_view(connect_string));
        request.bSendDebug = true;
        kernel.send(request);
        return request.TransactId;
    }
    std::string answer(std::int32_t number) { return stand_in::outcome_of(*wait_for_answer(kernel, number).message); }
    // Finds a file of the program that contains the text.
    std::optional<std::string> file_with(std::string_view text) {
        for (const auto& file : std::filesystem::recursive_directory_iterator(quillon.directory().path())) {
            if (file.is_regular_file() && content_of(file.path()).find(text) != std::string::npos) return file.path().string();
        }
        return std::nullopt;
    }
    // Whether the program has reported a long request. The report contains the request's class name and its duration in
    // seconds.
    bool has_long_request() {
        return std::ranges::any_of(std::string_view("123456789"), [&](char digit) {
            return file_with(std::string("M.DB.CSQL_CONNECTMSG - ") + digit).has_value();
        });
    }
    bool is_told(const m::CMESSAGE& message) const {
        stream_buf::dynamic::CSTREAMBUFFERDYNAMIC bytes;
        messages::write_with_class(bytes, message);
        const std::string_view text(reinterpret_cast<const char*>(bytes.Data().data()), bytes.Data().size());
        return text.find(password) != std::string_view::npos || text.find(password_bytes) != std::string_view::npos;
    }
};

} // namespace

TEST_F(Secrets, StandNowhere) {
    const std::string login = "dsn=" + database.data_source() + ";debug;lo=1;pwd=" + std::string(password);
    define(kernel, stand_in::Database{.id = 1'000'000,
                                      .name = "SECRET",
                                      .data_source = database.data_source(),
                                      .parameters = "DEBUG;PRE=1",
                                      .user = "user",
                                      .password = std::string(password)});
    // A request is reported as long when it takes at least one second. On a busy machine it may begin late, so each attempt
    // waits longer than the one before.
    for (int milliseconds = 1100; milliseconds < 20'000 && !has_long_request(); milliseconds *= 2) {
        auto silent = std::make_optional<SilentServer>();
        const std::int32_t slow = connect(login);
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
        silent.reset();
        EXPECT_EQ(answer(slow), "OK");
    }
    EXPECT_TRUE(has_long_request());
    EXPECT_NE(answer(connect(login + ";uid=nobody")), "OK");

    // A password with a byte that is not valid UTF-8. The report of invalid texts would show it byte by byte.
    const std::string no_text = "\xE9" + std::string(password);
    define(kernel, stand_in::Database{.id = 1'000'001,
                                      .name = "NOTEXT",
                                      .data_source = database.data_source(),
                                      .parameters = "DEBUG;PRE=1",
                                      .user = "user",
                                      .password = no_text});
    quillon.wait_for("The password is no valid text.");
    EXPECT_NE(answer(connect("dsn=" + database.data_source() + ";debug;pwd=" + no_text)), "OK");
    quillon.type("Q\n");
    EXPECT_EQ(quillon.exit_code(), 0);

    EXPECT_EQ(file_with(password), std::nullopt);
    EXPECT_EQ(file_with(password_bytes), std::nullopt);
    while (const auto message = kernel.next<m::CMESSAGE>()) EXPECT_FALSE(is_told(*message)) << message->Image();
}
