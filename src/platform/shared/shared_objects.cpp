#include "platform/shared/shared_objects.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <climits>
#include <utility>

#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/syscall.h>

#include "platform/deadline.h"
#include "platform/shared/security_attributes.h"
#include "platform/shared/shared_directory.h"

namespace platform {

namespace {

using File = SharedDirectory::File;

// Makes the caller a holder of the file and returns the object. The object must not be destroyed while the directory is locked,
// because its destructor locks the directory, too.
template <class Object>
Obtained<Object> hold(const SharedDirectory& directory, std::string name, File file, int code, auto... arguments) {
    if (!file.descriptor) return {nullptr, file.code};
    if (flock(file.descriptor.number(), LOCK_SH | LOCK_NB) != 0) return {nullptr, errno};
    return {std::make_unique<Object>(HeldFile(std::move(file.descriptor), directory.path(), std::move(name)), arguments...),
            code};
}

std::string_view suffix_of(EventReset reset) { return reset == EventReset::MANUAL ? manual_suffix : automatic_suffix; }

Obtained<SharedEvent> find_event(const SharedDirectory& directory, std::string_view name, int code) {
    for (const EventReset reset : {EventReset::MANUAL, EventReset::AUTOMATIC}) {
        const std::string file_name = object_file_name(name, suffix_of(reset));
        File file = directory.open(file_name, O_RDWR);
        if (file.code != missing_object) return hold<SharedEvent>(directory, file_name, std::move(file), code, reset);
    }
    return {nullptr, missing_object};
}

// Empties a FIFO in one step, so that only one of two threads finds bytes in it. Returns False when it was empty or when the
// call has failed.
bool drain(int fifo) {
    std::array<std::uint8_t, 65'536> bytes;
    ssize_t count = 0;
    while ((count = ::read(fifo, bytes.data(), bytes.size())) == std::ssize(bytes)) {
        pollfd more{fifo, POLLIN, 0};
        if (poll(&more, 1, 0) <= 0) break;
    }
    return count > 0;
}

Woken first_ready(std::span<pollfd> entries, const Deadline& deadline) {
    while (poll(entries.data(), entries.size(), milliseconds_until(deadline)) < 0) {
        if (errno != EINTR) return {Woken::By::FAILURE};
    }
    const auto first = std::ranges::find_if(entries, [](const pollfd& entry) { return entry.revents != 0; });
    if (first == entries.end()) return {Woken::By::TIME};
    if ((first->revents & POLLNVAL) != 0) return {Woken::By::FAILURE};

    // `poll` checks the entries one after another. An earlier entry may have been signalled just after its check, and still
    // before the entry that was found. Therefore, the earlier entries are checked again.
    const auto index = static_cast<std::size_t>(first - entries.begin());
    if (index == 0) return {Woken::By::ENTRY, 0};
    const Woken earlier = first_ready(entries.first(index), std::chrono::steady_clock::time_point{});
    return earlier.by == Woken::By::TIME ? Woken{Woken::By::ENTRY, index} : earlier;
}

} // namespace

HeldFile::HeldFile(Descriptor file, std::string directory, std::string name)
    : file_(std::move(file)), directory_(std::move(directory)), name_(std::move(name)) {}

HeldFile::~HeldFile() {
    if (file_) SharedDirectory(directory_).let_go(name_, file_);
}

// --- shared memory

View::~View() { munmap(bytes_.data(), bytes_.size()); }

Obtained<Mapping> Mapping::create(std::string_view name, std::size_t size) {
    const SharedDirectory directory;
    const std::string file_name = object_file_name(name, mapping_suffix);
    if (File file = directory.open(file_name, O_RDWR); file.code != missing_object) {
        return hold<Mapping>(directory, file_name, std::move(file), existing_object);
    }
    File file = directory.create(file_name, security_attributes::Shared_Attributes().mode);
    if (!file.descriptor) return {nullptr, file.code};
    // If the file system is full, this call reports it. Otherwise, the first access to a page would end the process with a
    // signal.
    if (const int error = posix_fallocate(file.descriptor.number(), 0, static_cast<off_t>(size))) {
        directory.let_go(file_name, file.descriptor);
        return {nullptr, error};
    }
    return hold<Mapping>(directory, file_name, std::move(file), 0);
}

Obtained<Mapping> Mapping::open(std::string_view name) {
    const SharedDirectory directory;
    const std::string file_name = object_file_name(name, mapping_suffix);
    return hold<Mapping>(directory, file_name, directory.open(file_name, O_RDWR), 0);
}

Obtained<View> Mapping::map(std::size_t size, std::int64_t offset) const {
    struct stat status {};
    if (fstat(file_.number(), &status) != 0) return {nullptr, errno};
    if (offset < 0 || offset > status.st_size || size > static_cast<std::size_t>(status.st_size - offset))
        return {nullptr, ENXIO};
    void* const address = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file_.number(), offset);
    if (address == MAP_FAILED) return {nullptr, errno};
    return {std::make_unique<View>(std::span(static_cast<std::uint8_t*>(address), size)), 0};
}

// --- waiting

Woken wait_for_first(std::initializer_list<const Waitable*> list, std::optional<std::chrono::milliseconds> timeout) {
    std::array<pollfd, 4> entries{};
    std::size_t count = 0;
    for (const Waitable* const entry : list) {
        if (!entry) return {Woken::By::FAILURE};
        entries.at(count++) = {entry->descriptor(), POLLIN, 0};
    }
    Deadline deadline;
    if (timeout) deadline = std::chrono::steady_clock::now() + *timeout;
    for (;;) {
        const Woken woken = first_ready(std::span(entries).first(count), deadline);
        if (woken.by != Woken::By::ENTRY || list.begin()[woken.index]->take()) return woken;
    }
}

// --- events

Obtained<SharedEvent> SharedEvent::create(std::string_view name, EventState initial, EventReset reset, EventAccess access) {
    const SharedDirectory directory;
    if (auto found = find_event(directory, name, existing_object); found.code != missing_object) return found;

    const std::string file_name = object_file_name(name, suffix_of(reset));
    const mode_t shared = security_attributes::Shared_Attributes().mode;
    File file = directory.create(file_name, access == EventAccess::SHARED_OBJECTS ? shared : shared & S_IRWXU);
    auto made = hold<SharedEvent>(directory, file_name, std::move(file), 0, reset);
    if (made.object && initial == EventState::SIGNALLED) made.object->set();
    return made;
}

Obtained<SharedEvent> SharedEvent::open(std::string_view name) { return find_event(SharedDirectory(), name, 0); }

int SharedEvent::set() const {
    constexpr std::uint8_t byte = 1;
    // EAGAIN means that the FIFO is full, so the event is already set.
    return ::write(file_.number(), &byte, 1) == 1 || errno == EAGAIN ? 0 : errno;
}

int SharedEvent::reset() const { return drain(file_.number()) || errno == EAGAIN ? 0 : errno; }

bool SharedEvent::take() const { return reset_ == EventReset::MANUAL || drain(file_.number()); }

// --- the life of processes

Obtained<AliveMutex> AliveMutex::create(std::string_view name) {
    const SharedDirectory directory;
    const std::string file_name = object_file_name(name, alive_suffix);
    if (const File file = directory.open(file_name, O_RDONLY); file.code != missing_object) {
        return {nullptr, file.descriptor ? existing_object : file.code};
    }
    return hold<AliveMutex>(directory, file_name, directory.create(file_name, security_attributes::Shared_Attributes().mode),
                            0);
}

// If a FIFO is opened after its writer has closed it, `poll` never reports the end of the writer. This cannot happen here: when
// a process ends, its lock is released before its FIFO is closed, and `SharedDirectory::open` checks the lock after it has
// opened the FIFO.
Obtained<Peer> Peer::of_alive_mutex(std::string_view name) {
    File file = SharedDirectory().open(object_file_name(name, alive_suffix), O_RDONLY);
    return {file.descriptor ? std::make_unique<Peer>(std::move(file.descriptor)) : nullptr, file.code};
}

Obtained<Peer> Peer::of_process(std::int32_t id) {
    Descriptor process(static_cast<int>(syscall(SYS_pidfd_open, id, 0)));
    if (!process) return {nullptr, errno == ESRCH ? missing_object : errno};
    return {std::make_unique<Peer>(std::move(process)), 0};
}

std::int32_t own_process_id() { return getpid(); }

} // namespace platform
