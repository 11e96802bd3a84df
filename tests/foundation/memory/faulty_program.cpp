// A program that uses the allocator (allocator.h) and makes a memory error: "twice" releases a block twice, "late" writes into
// a block that was released.
#include <string_view>

#include "foundation/memory/debug_heap_slots.h"

char* volatile block;

extern "C" [[gnu::noinline]] void takes_the_block() { block = new char[8]; }
extern "C" [[gnu::noinline]] void releases_the_block() {
    delete[] block;
    block = block; // prevents a tail call
}

int main(int, char** arguments) {
    takes_the_block();
    releases_the_block();
    if (std::string_view(arguments[1]) == "twice") releases_the_block();
    block[3] = 0;
    krnmp_checkOverWrite(false);
}
