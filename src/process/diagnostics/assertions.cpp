#include "process/diagnostics/assertions.h"

#include <cstdint>

#include "foundation/text/letters/code_pages.h"
#include "foundation/text/letters/utf8.h"
#include "platform/faults/code_places.h"
#include "platform/faults/raise_hook.h"
#include "process/diagnostics/debug_categories.h"
#include "values/lines.h"

namespace assertutils {

namespace {

std::int32_t show = 0;
std::int32_t show_symbolic = 0;

// The texts of all calls in the chain. The chain contains return addresses, which come after the call instruction. So the
// address minus one is inside the call.
std::string image(const errors::CallChain& chain, auto&& image_of_call) {
    std::string text;
    for (const void* address : chain.addresses()) {
        text += std::string_view(image_of_call(reinterpret_cast<std::uintptr_t>(address) - 1));
    }
    return text;
}

std::string chain_image(const errors::CallChain& chain) {
    return debuginfo::Is_On(show_symbolic) ? symbolic_image(chain) : addresses_image(chain);
}

} // namespace

void Initialize() {
    show = debuginfo::Register("DBG.SHOW.ASSERTIONS");
    show_symbolic = debuginfo::Register("DBG.SHOW.ASSERTIONS.SYMBOLIC");
    debuginfo::Set(show, false, true);
}

[[gnu::noinline]] void Report(std::string_view text, bool force) {
    if (!force && !debuginfo::Is_On(show)) return;
    // The call chain starts with the caller of `Report`.
    const std::string calls = chain_image(errors::CallChain::here());
    cono::Put_Line("ASSERTION FAILED: \"" + std::string(text) + "\" " + calls, cono::Line_Kind::W);
}

void Report_Wide(std::u32string_view text, bool force) {
    if (force || debuginfo::Is_On(show)) Report(krvu::sfutf8::From_UTF32(text), force);
}

[[gnu::noinline]] std::string Traceback_Image(std::size_t skip) { return chain_image(errors::CallChain::here(skip)); }

Occurrence occurrence(const std::exception_ptr& exception) {
    if (!exception) return {};
    const auto described = [](const std::exception* raised) {
        errors::Description description = errors::describe_current();
        return Occurrence{std::move(description.name), krvu::sfutf8::From_UTF8_Or_Default(description.message),
                          platform::raise_chain(raised)};
    };
    try {
        std::rethrow_exception(exception);
    } catch (const std::exception& raised) {
        return described(&raised);
    } catch (...) {
        return described(nullptr);
    }
}

std::string addresses_image(const errors::CallChain& chain) {
    return image(chain, [](std::uintptr_t address) { return platform::AddressImage(platform::link_address(address)); });
}

std::string symbolic_image(const errors::CallChain& chain) { return image(chain, &platform::code_place); }

std::string information(const Occurrence& occurrence) {
    return "Exception name: " + occurrence.name + "\nMessage: " + occurrence.message +
           "\nCall stack traceback locations:" + addresses_image(occurrence.chain) + "\n";
}

std::string Exception_Report(const std::exception_ptr& exception, std::string_view custom_message) {
    const Occurrence raised = occurrence(exception);
    return "Exception: " + raised.name + "\nMessage: " + raised.message + "\nCustom message: " + std::string(custom_message) +
           "\nTraceback:" + addresses_image(raised.chain);
}

} // namespace assertutils
