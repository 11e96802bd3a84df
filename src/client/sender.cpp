#include "client/sender.h"

#include <atomic>

#include "foundation/errors.h"

namespace client {

namespace {

std::atomic<Sender*> place = nullptr;

} // namespace

void set_sender(Sender& sender) { place = &sender; }

Sender& sender() {
    Sender* const present = place;
    if (!present) throw errors::PROGRAM_ERROR("nothing sends to the kernel yet");
    return *present;
}

} // namespace client
