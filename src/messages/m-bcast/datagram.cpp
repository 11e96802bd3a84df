#include "messages/m-bcast/datagram.h"

#include <string>
#include <utility>

#include "foundation/streams/memory_streams.h"
#include "messages/core/class_registry.h"
#include "values/lines.h"

namespace msgmarshal {

using namespace m::bcast;
using root_stream::ROOT_STREAM;
using Message = std::unique_ptr<CBCMESSAGE>;

namespace {

// If the message is a `Class`, writes the marker and the fields that `Part` adds to its parent's.
template <class Class, class Part = Class>
bool write_if(const m::CMESSAGE& message, std::int32_t marker, ROOT_STREAM& stream) {
    const auto* const member = dynamic_cast<const Class*>(&message);
    if (!member) return false;
    put(stream, marker);
    // The field lists are used for reading and writing. Writing does not change the fields.
    if constexpr (!std::is_void_v<Part>) const_cast<Part&>(*member).part(root_stream::Writer{stream});
    return true;
}

bool write_information(const m::CMESSAGE& message, ROOT_STREAM& stream) {
    if (!write_if<CBCINFO>(message, 1, stream)) return false;
    // A message belongs to at most one class of each level, so the calls for the other classes write nothing.
    write_if<CBCINFO_1_KRNL>(message, 1, stream);
    write_if<CBCINFO_1_1_REDUNDKRNL>(message, 1, stream);
    write_if<CBCINFO_1_2_KRNL>(message, 2, stream);
    write_if<rd::CIGOTOHOT, void>(message, 1, stream);
    write_if<rd::CIAMHOT, void>(message, 2, stream);
    write_if<CBCINFO_1_1_1_REDUNDKRNL>(message, 3, stream);
    return true;
}

// Returns a message of the child's class that contains the fields that have been read so far.
template <class Child, class Parent>
std::unique_ptr<Child> child_of(const Parent& parent) {
    auto child = std::make_unique<Child>();
    static_cast<Parent&>(*child) = parent;
    return child;
}

template <class Child, class Parent>
std::unique_ptr<Child> read_part(const Parent& parent, ROOT_STREAM& stream) {
    auto child = child_of<Child>(parent);
    child->part(root_stream::Reader{stream});
    return child;
}

std::int32_t marker(ROOT_STREAM& stream) { return root_stream::get<std::int32_t>(stream); }

Message read_member(const CBCINFO_1_KRNL& kernel, ROOT_STREAM& stream) {
    auto member = read_part<CBCINFO_1_1_REDUNDKRNL>(kernel, stream);
    switch (marker(stream)) {
    case 1: return child_of<rd::CIGOTOHOT>(*member);
    case 2: return child_of<rd::CIAMHOT>(*member);
    case 3: return read_part<CBCINFO_1_1_1_REDUNDKRNL>(*member, stream);
    default: return member;
    }
}

Message read_kernel(const CBCINFO& information, ROOT_STREAM& stream) {
    auto kernel = read_part<CBCINFO_1_KRNL>(information, stream);
    switch (marker(stream)) {
    case 1: return read_member(*kernel, stream);
    case 2: return read_part<CBCINFO_1_2_KRNL>(*kernel, stream);
    default: return kernel;
    }
}

Message read_information(ROOT_STREAM& stream) {
    auto information = read_part<CBCINFO>(CBCMESSAGE{}, stream);
    if (marker(stream) == 1) return read_kernel(*information, stream);
    return information;
}

} // namespace

void MarshalMsg(const m::CMESSAGE& message, ROOT_STREAM& stream) {
    if (!write_information(message, stream) && !write_if<CBCREQINFO, void>(message, 2, stream) &&
        !write_if<CBCRDTABLE>(message, 3, stream)) {
        cono::Put_Line("MarshalMsg: Unknown class to marshall: " + std::string(messages::External_Name(message)),
                       cono::Line_Kind::W);
    }
    put(stream, std::int32_t{0});
}

Message UnmarshalMsg(std::span<const std::uint8_t> datagram) try {
    stream_buf::memory::CSTREAMBUFFERMEMORY stream(datagram);
    switch (marker(stream)) {
    case 1: return read_information(stream);
    case 2: return std::make_unique<CBCREQINFO>();
    case 3: return read_part<CBCRDTABLE>(CBCMESSAGE{}, stream);
    default: return nullptr;
    }
} catch (const errors::END_ERROR&) {
    return nullptr;
} catch (const errors::RANGE_ERROR&) {
    return nullptr;
}

} // namespace msgmarshal
