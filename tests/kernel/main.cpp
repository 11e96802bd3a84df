// stand-in-kernel [COMMANDS [PORT]]
//
// The stand-in kernel as a program. It executes the commands (see words.h) of a file, or of its standard input without a file
// or with "-". Processes can connect over every transport, all on the given port or else on a free one. The program first
// writes a line with the port number. After the last command it runs until no process is connected.
#include <chrono>
#include <exception>
#include <fstream>
#include <iostream>
#include <string>

#include "foundation/text/numbers/integer_literal.h"
#include "messages/m-info/info.h"
#include "platform/terminal/terminal.h"
#include "streams/shmem/named_memory.h"
#include "tests/kernel/words/words.h"
#include "values/nrcalendar/calendar.h"

namespace {

// The answers to every process that connects.
stand_in::Answers answers() {
    stand_in::Answers answers;
    mess32::TCONNECTINFO& info = answers.connect->info;
    info.application_data = "<AppData><TimeZone useServerTimeZone=\"TRUE\" timeZoneOffset=\"3600\" "
                            "summerTimeOffset=\"3600\"/></AppData>";
    info.properties = "cmdlinearg.1=/EDBG.PERIODIC_ACTIONS.TRACE";
    return answers;
}

// The port that the second argument names. 0: a free one.
int port_of(const std::string& text) {
    const auto port = integer_literal::whole(text);
    if (!port || *port < 0 || *port > 65535) {
        throw std::runtime_error("the second argument is the number of a port, for example 3119, not \"" + text + "\"");
    }
    return *port;
}

void run(const std::string& commands, int port) {
    stand_in::Kernel kernel(answers(), "127.0.0.1", port, &stand_in::show_message);
    for (const stand_in::Way way : enumeration::values<stand_in::Way>()) kernel.open(way);
    std::cout << kernel.port() << std::endl;
    if (commands == "-") {
        run_commands(kernel, std::cin);
    } else {
        std::ifstream file(commands);
        if (!file) throw std::runtime_error("cannot read " + commands);
        run_commands(kernel, file);
    }
    while (!kernel.wait_for_end(std::chrono::hours(1))) {
    }
}

} // namespace

int main(int argument_count, char** arguments) try {
    platform::survive_lost_readers();
    shmem::utils::Unit_Start();
    nrcalendar::Set_Local_Offsets(3600, 3600); // the time zone that answers() sends to the processes
    m::info::Names_Only = false;
    m::info::Compact_Watchdogs = false;
    run(argument_count > 1 ? arguments[1] : "-", argument_count > 2 ? port_of(arguments[2]) : 0);
    return 0;
} catch (const std::exception& failure) {
    stand_in::show(std::string("! ") + failure.what());
    return 1;
}
