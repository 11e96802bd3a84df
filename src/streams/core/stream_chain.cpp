#include "streams/core/stream_chain.h"

#include <utility>

#include "base/checked.h"

namespace t3streamchain {

namespace {

template <class Stream>
Stream& top(const std::vector<std::unique_ptr<Stream>>& streams) {
    if (streams.empty()) checked::fail("the stream chain is closed");
    return *streams.back();
}

// Destroys the top filter first, because each filter uses the stream below it.
template <class Stream>
void destroy(std::vector<std::unique_ptr<Stream>>& streams) {
    while (!streams.empty()) streams.pop_back();
}

} // namespace

Stream_Chain::Stream_Chain(std::unique_ptr<t3inputstream::CT3INPUTSTREAM> input,
                           std::unique_ptr<t3outputstream::CT3OUTPUTSTREAM> output, std::string description)
    : transport_(input.get()), description_(std::move(description)) {
    Push(std::move(input), std::move(output));
}

void Stream_Chain::Push(std::unique_ptr<t3inputstream::CT3INPUTSTREAM> input,
                        std::unique_ptr<t3outputstream::CT3OUTPUTSTREAM> output) {
    Push_Input(std::move(input));
    Push_Output(std::move(output));
}

void Stream_Chain::Push_Input(std::unique_ptr<t3inputstream::CT3INPUTSTREAM> input) { inputs_.push_back(std::move(input)); }

void Stream_Chain::Push_Output(std::unique_ptr<t3outputstream::CT3OUTPUTSTREAM> output) {
    outputs_.push_back(std::move(output));
}

Stream_Chain::Pair Stream_Chain::Top() const { return {top(inputs_), top(outputs_)}; }

t3inputstream::CT3INPUTSTREAM& Stream_Chain::Transport_Input() const {
    if (!transport_) checked::fail("the stream chain is closed");
    return *transport_;
}

void Stream_Chain::Abort() const {
    auto* const transport = dynamic_cast<t3inputstream::CT3ABORTABLEINPUTSTREAM*>(&Transport_Input());
    if (transport) transport->Abort();
}

void Stream_Chain::Close() {
    transport_ = nullptr;
    for (const auto& input : inputs_) input->Close();
    destroy(inputs_);
    for (const auto& output : outputs_) output->Release();
    destroy(outputs_);
}

} // namespace t3streamchain
