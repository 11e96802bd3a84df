// The program's entry.
#include <cstdio>

#include "foundation/text/nrcommand_line.h"

int main(int count, char** arguments) {
    nrcommand_line::Initialize(count, arguments);
    std::puts("Quillon V12.00.060");
    return 0;
}
