// The program's entry.
#include <cstdio>

int main() {
    std::puts("Quillon V12.00.060");
    return 0;
}
