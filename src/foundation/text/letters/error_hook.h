// Calls a reporter of invalid text, but never from within itself on the same thread: a reporter may read the bad text again.
#pragma once

namespace krvu {

template <class Hook, class Text, class Position>
void report_once(Hook hook, const Text& text, Position position) {
    thread_local bool inside = false;
    if (!hook || inside) return;
    struct Inside {
        Inside() { inside = true; }
        ~Inside() { inside = false; }
    } guard;
    hook(text, position);
}

} // namespace krvu
