// Objects that the processes of one computer share by name: shared memory, events, and a sign that a process is alive.
//
// The objects are files in one directory, so that any program can use them. The environment variable QUILLON_SHARED_DIR names
// the directory; the default is /dev/shm/norda. docs/architecture.md has the rules that every such program must follow.
//
//     file := name suffix     "%", "/", "\" and bytes below 0x20 of the name as "%" and two upper-case hexadecimal digits
//     .map                    shared memory: a file of this size
//     .auto, .manual          an event: a FIFO; the event is set while the FIFO holds bytes
//     .alive                  a sign of life: a FIFO that only its process has open for writing
//
// An object exists as long as a process holds it, even if processes crash. Error codes are the two numbers below and the
// system's error codes.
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

// Sets a function that is called once if the directory cannot be created or is not safe. In this case, all operations on shared
// objects fail.
using DirectoryReporter = void (*)(std::string_view directory, std::string_view reason);
void set_directory_reporter(DirectoryReporter reporter);

// The result of creating or opening an object. If an object with the name already exists, creating returns that object and the
// code `existing_object`.
template <class Object>
struct Obtained {
    std::unique_ptr<Object> object;
    int code = 0;
};

// Holds a file of the directory. The file is deleted when its last holder in any process releases it.
class HeldFile {
public:
    HeldFile() = default; // holds no file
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

// A part of a shared memory, mapped into this process. It stays valid after the `Mapping` is destroyed.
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
    // Creates shared memory that is filled with zeros. The memory is allocated at once, so using it cannot fail later.
    static Obtained<Mapping> create(std::string_view name, std::size_t size);
    static Obtained<Mapping> open(std::string_view name);
    explicit Mapping(HeldFile file) : file_(std::move(file)) {}

    // Fails if the part goes beyond the end of the memory. The offset must be a multiple of the page size.
    Obtained<View> map(std::size_t size, std::int64_t offset) const;

private:
    HeldFile file_;
};

// --- waiting for events and for the end of processes

class Waitable {
public:
    virtual ~Waitable() = default;
    virtual int descriptor() const = 0;
    // Takes the signal after a wait has seen it. Returns False when another waiting thread has taken it first.
    virtual bool take() const { return true; }
};

struct Woken {
    enum class By : std::uint8_t { ENTRY, TIME, FAILURE } by;
    std::size_t index = 0; // the index of the signalled entry
};
// Waits until one entry of a short list is signalled. If several are signalled, the first one in the list wins, provided that
// it was signalled before the others. A null entry is an error. Without a timeout, the call waits for ever.
Woken wait_for_first(std::initializer_list<const Waitable*> list, std::optional<std::chrono::milliseconds> timeout = {});

class SharedEvent final : public Waitable {
public:
    // If an event with this name already exists, its state and its kind of reset do not change.
    static Obtained<SharedEvent> create(std::string_view name, EventState initial, EventReset reset,
                                        EventAccess access = EventAccess::SHARED_OBJECTS);
    static Obtained<SharedEvent> open(std::string_view name);
    SharedEvent(HeldFile file, EventReset reset) : file_(std::move(file)), reset_(reset) {}

    // Any thread may call `set` and `reset`. They return 0 or the system's error code.
    int set() const;
    int reset() const;

    int descriptor() const override { return file_.number(); }
    bool take() const override;

private:
    HeldFile file_;
    const EventReset reset_;
};

// Shows to other processes that this process is alive, as long as this object exists. It does not depend on the thread that
// created it.
class AliveMutex {
public:
    // Fails when another process uses this name.
    static Obtained<AliveMutex> create(std::string_view name);
    explicit AliveMutex(HeldFile file) : file_(std::move(file)) {}

private:
    HeldFile file_;
};

// Another process. It becomes signalled when that process ends, and stays signalled. If the process has already ended, creating
// a `Peer` returns `missing_object`.
class Peer final : public Waitable {
public:
    static Obtained<Peer> of_alive_mutex(std::string_view name);
    static Obtained<Peer> of_process(std::int32_t id);
    explicit Peer(Descriptor sign) : sign_(std::move(sign)) {}

    int descriptor() const override { return sign_.number(); }

private:
    Descriptor sign_;
};

// The id by which other processes find this process with `Peer::of_process`.
std::int32_t own_process_id();

} // namespace platform
