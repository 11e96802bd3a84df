// The second process in the tests of shared memory. The commands that "stay" write "ready" and then wait until the test kills
// the process.
//
//     echo PORT              connects, writes its process id, and sends back everything that it receives
//     rounds PORT COUNT      connects COUNT times; each time writes the number of the round, flushes and closes
//     deaf PORT              connects, writes "last" without a flush, and stays
//     older NAME             opens the older connection, and stays
//     client|kernel MODE     registers with this service mode, and stays
#include <cstdio>
#include <string>
#include <vector>

#include <unistd.h>

#include "process/arguments/arguments.h"
#include "process/identity/process_kind.h"
#include "streams/core/data_streams.h"
#include "streams/shmem/older_connection.h"
#include "streams/shmem/rendezvous.h"
#include "streams/shmem/single_copy.h"

namespace {

using t3dataoutputstream_le::Write_I32;

[[noreturn]] void stay() {
    std::puts("ready");
    std::fflush(stdout);
    sleep(300); // ends the process in the end, even if the test is gone
    _exit(1);
}

std::unique_ptr<t3streamchain::Stream_Chain> connect(const std::string& port) {
    auto chain = shmem_rendezvous::connect(std::stoi(port));
    if (!chain) _exit(3);
    return chain;
}

} // namespace

int main(int count, char** texts) {
    const std::vector<std::string> words(texts + 1, texts + count);
    const std::string& command = words.at(0);
    if (command == "echo") {
        const auto chain = connect(words.at(1));
        const auto [input, output] = chain->Top();
        Write_I32(output, getpid());
        output.Flush();
        for (auto block = input.Read(); !block.Error; block = input.Read()) {
            output.Write(block.Data);
            output.Flush();
        }
    } else if (command == "rounds") {
        for (int round = 0; round < std::stoi(words.at(2)); ++round) {
            const auto chain = connect(words.at(1));
            chain->Top().input.Read(); // by now, the kernel has opened all objects that it needs
            Write_I32(chain->Top().output, round);
            chain->Top().output.Flush();
            chain->Top().output.Close();
        }
    } else if (command == "deaf") {
        const auto chain = connect(words.at(1));
        const std::uint8_t last[] = {'l', 'a', 's', 't'};
        chain->Top().output.Write(last);
        stay();
    } else if (command == "older") {
        ipc::sharedmemory::TCONNECTION connection;
        if (const auto code = Open(words.at(1), connection)) return code;
        stay();
    } else {
        const bool kernel = command == "kernel";
        prockind::Own_Kind = kernel ? prockind::TPROCESSKIND::KERNEL : prockind::TPROCESSKIND::QUILLON;
        arguments::Service_Mode = std::stoi(words.at(1));
        arguments::Application_Name_At_Start = "Mühle";
        kernel ? applsynchro::Start_Kernel() : applsynchro::Attach_Process(".3119");
        stay();
    }
}
