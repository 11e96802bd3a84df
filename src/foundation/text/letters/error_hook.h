// Calls the hook for invalid text. The call is skipped if the same thread is already inside a hook, because a hook may itself
// read the invalid text again.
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
