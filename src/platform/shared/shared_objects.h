// Objects that the processes of one computer meet by their names: shared memory, events, and the sign that a process lives.
//
// They are files in one directory, so that any program can take part: the one that QUILLON_SHARED_DIR names, else
// /dev/shm/norda. docs/architecture.md has the rules that every such program must keep.
//
//     file := name suffix     "%", "/", "\" and bytes below 0x20 of the name as "%" and two upper-case hexadecimal digits
//     .map                    a file of the mapping's size
//     .auto, .manual          a FIFO; the event is set while it holds bytes
//     .alive                  a FIFO that its process alone has open for writing
//
// An object exists while somebody holds it, however its holders end. Failures are numbers: the two below, else the system's.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/descriptor.h"
#include "platform/event.h"
#include "platform/shared/named_objects.h"

namespace platform {

inline constexpr int missing_object = 2;
inline constexpr int existing_object = 183;

// Is told, once, that the directory cannot be made or is open to strangers. Every use of an object fails then.
using DirectoryReporter = void (*)(std::string_view directory, std::string_view reason);
void set_directory_reporter(DirectoryReporter reporter);

// What creating or opening has come to. Creating gives the object that has the name already, and `existing_object` with it.
template <class Object>
struct Obtained {
    std::unique_ptr<Object> object;
    int code = 0;
};

// A share in the life of a file: the last one removes it.
class HeldFile {
public:
    HeldFile() = default; // none
    HeldFile(Descriptor file, std::string directory, std::string name);
    HeldFile(HeldFile&&) noexcept = default;
    ~HeldFile();

    explicit operator bool() const { return static_cast<bool>(file_); }
    int number() const { return file_.number(); }

private:
    Descriptor file_;
    std::string directory_;
    std::string name_;
};

// --- shared memory

// Stays valid after its mapping is closed.
class View {
public:
    explicit View(std::span<std::uint8_t> bytes) : bytes_(bytes) {}
    ~View();
    View(const View&) = delete;
    View& operator=(const View&) = delete;

    std::span<std::uint8_t> bytes() const { return bytes_; }

private:
    const std::span<std::uint8_t> bytes_;
};

class Mapping {
public:
    // New memory is all zeros, and has been allocated: using it cannot fail.
    static Obtained<Mapping> create(std::string_view name, std::size_t size);
    static Obtained<Mapping> open(std::string_view name);
    explicit Mapping(HeldFile file) : file_(std::move(file)) {}

    // Fails for bytes beyond the end. The offset is a multiple of the size of a page.
    Obtained<View> map(std::size_t size, std::int64_t offset) const;

private:
    HeldFile file_;
};

// --- what can be waited for

class Waitable {
public:
    virtual ~Waitable() = default;
    virtual int descriptor() const = 0;
    // Takes the signal that a wait has seen. False when another waiter was quicker.
    virtual bool take() const { return true; }
};

struct Woken {
    enum class By : std::uint8_t { ENTRY, TIME, FAILURE } by;
    std::size_t index = 0; // of the entry
};
// Waits until an entry of a short list is signalled. One that was signalled before a later one always wins. A null entry is a
// failure. Without a time-out: for ever.
Woken wait_for_first(std::initializer_list<const Waitable*> list, std::optional<std::chrono::milliseconds> timeout = {});

class SharedEvent final : public Waitable {
public:
    // An event that has the name already keeps its state and its reset kind.
    static Obtained<SharedEvent> create(std::string_view name, EventState initial, EventReset reset,
                                        EventAccess access = EventAccess::SHARED_OBJECTS);
    static Obtained<SharedEvent> open(std::string_view name);
    SharedEvent(HeldFile file, EventReset reset) : file_(std::move(file)), reset_(reset) {}

    // From any thread; 0 or the system's code.
    int set() const;
    int reset() const;

    int descriptor() const override { return file_.number(); }
    bool take() const override;

private:
    HeldFile file_;
    const EventReset reset_;
};

// Tells others that this process lives, for as long as it is kept, whichever thread has made it.
class AliveMutex {
public:
    // A name that another process has is a failure.
    static Obtained<AliveMutex> create(std::string_view name);
    explicit AliveMutex(HeldFile file) : file_(std::move(file)) {}

private:
    HeldFile file_;
};

// Signalled, for good, once another process has ended. One that has ended before is missing.
class Peer final : public Waitable {
public:
    static Obtained<Peer> of_alive_mutex(std::string_view name);
    static Obtained<Peer> of_process(std::int32_t id);
    explicit Peer(Descriptor sign) : sign_(std::move(sign)) {}

    int descriptor() const override { return sign_.number(); }

private:
    Descriptor sign_;
};

// What `Peer::of_process` takes from this process.
std::int32_t own_process_id();

} // namespace platform
