// stand-in-kernel [COMMANDS [PORT]]
//
// Takes the connection of a process and executes the commands (see words.h) of a file or of its standard input. It serves every
// way under a free port, unless one is given, and first writes a line with its number. After the last command it goes on until
// the process has gone.
#include <chrono>
#include <exception>
#include <fstream>
#include <iostream>
#include <string>

#include "messages/m-info/info.h"
#include "platform/terminal/terminal.h"
#include "streams/shmem/named_memory.h"
#include "tests/kernel/words/words.h"
#include "values/nrcalendar/calendar.h"

namespace {

// What every process of this kernel gets when it connects.
stand_in::Answers answers() {
    stand_in::Answers answers;
    mess32::TCONNECTINFO& info = answers.connect->info;
    info.application_data = "<AppData><TimeZone useServerTimeZone=\"TRUE\" timeZoneOffset=\"3600\" "
                            "summerTimeOffset=\"3600\"/></AppData>";
    info.properties = "cmdlinearg.1=/EDBG.PERIODIC_ACTIONS.TRACE";
    return answers;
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
    nrcalendar::Set_Local_Offsets(3600, 3600); // what answers() tells the processes
    m::info::Names_Only = false;
    m::info::Compact_Watchdogs = false;
    run(argument_count > 1 ? arguments[1] : "-", argument_count > 2 ? std::stoi(arguments[2]) : 0);
    return 0;
} catch (const std::exception& failure) {
    stand_in::show(std::string("! ") + failure.what());
    return 1;
}
