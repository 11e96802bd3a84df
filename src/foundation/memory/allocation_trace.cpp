#include "foundation/memory/allocation_trace.h"

#include <algorithm>
#include <limits>

#include "base/errors.h"
#include "platform/faults/code_places.h"

namespace nralloctrace {

namespace {

// Collects the bytes of a record, so that the record is written to the file in one piece.
class Record {
public:
    explicit Record(char tag) { bytes_[0] = tag; }
    Record(char tag, const void* address, std::size_t size) : Record(tag) {
        add(reinterpret_cast<std::uintptr_t>(address));
        add(std::min<std::size_t>(size, std::numeric_limits<std::uint32_t>::max()));
    }

    void add(std::uint64_t number) {
        for (int shift = 0; shift < 32; shift += 8) bytes_[length_++] = static_cast<char>(number >> shift);
    }
    std::string_view bytes() const { return {bytes_.data(), length_}; }

private:
    std::array<char, 1 + 4 * (3 + Traceback{}.addresses.size())> bytes_;
    std::size_t length_ = 1;
};

} // namespace

[[gnu::noinline]] Traceback Traceback::here() noexcept {
    Traceback traceback;
    const auto chain = errors::CallChain::here();
    for (const void* const address : chain.addresses()) {
        if (traceback.count == traceback.addresses.size()) break;
        traceback.addresses[traceback.count++] = platform::link_address(reinterpret_cast<std::uintptr_t>(address));
    }
    return traceback;
}

int begin_file(platform::PlainFile& file, const char* path, std::string_view header) noexcept {
    if (const int error = file.create(path)) return error;
    file.write(header.substr(0, header.find('\0')));
    Record width('\0');
    width.add(4);
    file.write(width.bytes());
    return 0;
}

void put_allocation(platform::PlainFile& file, const void* address, std::size_t size,
                    std::span<const std::uintptr_t> frames) noexcept {
    Record record('m', address, size);
    record.add(frames.size());
    for (const std::uintptr_t frame : frames) record.add(frame);
    file.write(record.bytes());
}

int Trace::Open(const char* path, std::string_view header) noexcept {
    const std::scoped_lock guard(lock_);
    if (open_) return 0;
    const int error = begin_file(file_, path, header);
    open_ = error == 0;
    return error;
}

void Trace::Close() noexcept {
    const std::scoped_lock guard(lock_);
    open_ = false;
    file_.close();
}

void Trace::Trace_Alloc(const void* address, std::size_t size) noexcept {
    if (!Is_Open()) return;
    const Traceback traceback = Traceback::here();
    const std::scoped_lock guard(lock_);
    put_allocation(file_, address, size, traceback.frames().first(std::min<std::size_t>(traceback.count, most_frames)));
}

void Trace::Trace_Free(const void* address, std::size_t size) noexcept {
    if (!Is_Open()) return;
    const std::scoped_lock guard(lock_);
    file_.write(Record('f', address, size).bytes());
}

} // namespace nralloctrace
