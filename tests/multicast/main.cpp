// Starts itself again with tests/own_network. When the system does not allow that, each test is skipped.
#include <gtest/gtest.h>

#include <cstdlib>
#include <string>
#include <vector>

#include <unistd.h>

#include "tests/kernel/announcer.h"

int main(int count, char** arguments) {
    if (!stand_in::has_own_network() && std::system("'" OWN_NETWORK "' true") == 0) {
        std::string script = OWN_NETWORK;
        std::vector<char*> words{script.data()};
        words.insert(words.end(), arguments, arguments + count + 1);
        ::execv(words[0], words.data());
    }
    testing::InitGoogleTest(&count, arguments);
    return RUN_ALL_TESTS();
}
