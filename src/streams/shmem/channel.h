// A channel transfers the bytes of one direction between two processes of one computer. Its objects, for the name N:
//
//     Global\N     the mapping: the names of the writer's and of the reader's alive mutex, 40 characters each; the ring (see
//                  ring_buffer.h); 592 bytes that are not used
//     N_ED         "data available"      manual reset; the writer creates it
//     N_EE         "disconnected"        manual reset, but it is never reset; the writer creates it
//     N_ES         "space available"     manual reset; the reader creates it
//
// The two sides share no lock. A side sets its event after it has moved its counter. The other side resets the event when it
// wakes up, and then checks the ring again, so no wake-up is lost. Each side watches the other's alive mutex, which shows
// whether that process still runs.
//
// Each side maps the channel, creates its own objects, and opens the other side's objects after that side has created them. A
// function that returns false has failed, and has reported the reason as an assertion. The destructor of the record closes the
// channel, even if it is only partly open.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

#include "foundation/streams/ring_buffer.h"
#include "platform/shared/shared_objects.h"

namespace shmem2_native {

inline constexpr std::size_t mapping_size = 263'224;

// A channel as one process sees it.
struct TSM2S {
    std::unique_ptr<platform::Mapping> Mapping;
    std::unique_ptr<platform::View> View;
    std::unique_ptr<platform::SharedEvent> EventDataAvailable;
    std::unique_ptr<platform::SharedEvent> EventDataDisconnect;
    std::unique_ptr<platform::SharedEvent> EventSpaceAvailable;
    std::unique_ptr<platform::Peer> MutexDataAlive;  // the reader watches the writer's process
    std::unique_ptr<platform::Peer> MutexSpaceAlive; // the writer watches the reader's process

    // Throws a range error when the channel is not mapped.
    ring_buffer::Ring& Ring() const;
};

// Returns the name of this process's alive mutex: "KRVPROCM" and 32 hexadecimal digits. The mutex is created with the first
// channel and exists until the process ends.
std::string Own_Alive_Name();

bool Create_Channel(TSM2S& channel, const std::string& name); // fails when it exists
bool Open_Channel(TSM2S& channel, const std::string& name);
void Close_Channel(TSM2S& channel);

// --- the writer

bool Create_Data_Events(TSM2S& channel, const std::string& name);
bool Open_Space_Objects(TSM2S& channel, const std::string& name);

bool Signal_Data_Available(const TSM2S& channel);
// The reader may call it, too, to give the channel up.
bool Signal_Disconnect(const TSM2S& channel);
// Call it when the ring is full. Returns false when the channel has been given up, the reader's process has ended, or the wait
// has failed.
bool WaitForSpaceAvailable(const TSM2S& channel);

// --- the reader

bool Create_Space_Event(TSM2S& channel, const std::string& name);
bool Open_Data_Objects(TSM2S& channel, const std::string& name);

bool Signal_Space_Available(const TSM2S& channel);

// If several of these are true, the first one is returned. A failed wait counts as the end of the writer's process.
enum class DataWait : std::uint8_t { data, disconnected, terminated };
// Call it when the ring is empty.
DataWait WaitForDataAvailable(const TSM2S& channel);

} // namespace shmem2_native
