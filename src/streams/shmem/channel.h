// A channel carries the bytes of one direction between two processes of one computer. Its objects, for the name N:
//
//     Global\N     the mapping: the names of the writer's and of the reader's alive mutex, 40 characters each; the ring (see
//                  ring_buffer.h); 592 bytes that are not used
//     N_ED         "data available"      manual reset; the writer creates it
//     N_EE         "disconnected"        the same, and it is never reset
//     N_ES         "space available"     manual reset; the reader creates it
//
// No lock is shared. A side sets its event after it has moved its counter; the other one resets it when it wakes up, and then
// looks at the ring again, so no wake-up is lost. Each side learns of the other's death through its alive mutex.
//
// Each side maps the channel, creates its own objects, and opens those of the other side once that has made them. False is a
// failure that has been reported as an assertion. A channel is closed with its record, however far it has come.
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
    std::unique_ptr<platform::Peer> MutexDataAlive;  // the writer's, at the reader
    std::unique_ptr<platform::Peer> MutexSpaceAlive; // the reader's, at the writer

    // A range error before it is mapped.
    ring_buffer::Ring& Ring() const;
};

// "KRVPROCM" and 32 hexadecimal digits. The mutex is made with the first channel and kept until the process ends.
std::string Own_Alive_Name();

bool Create_Channel(TSM2S& channel, const std::string& name); // fails when it exists
bool Open_Channel(TSM2S& channel, const std::string& name);
void Close_Channel(TSM2S& channel);

// --- the writer

bool Create_Data_Events(TSM2S& channel, const std::string& name);
bool Open_Space_Objects(TSM2S& channel, const std::string& name);

bool Signal_Data_Available(const TSM2S& channel);
// The reader may do so, too, to give the channel up.
bool Signal_Disconnect(const TSM2S& channel);
// After finding the ring full. False when the channel has been given up, the reader's process has ended, or the wait has
// failed.
bool WaitForSpaceAvailable(const TSM2S& channel);

// --- the reader

bool Create_Space_Event(TSM2S& channel, const std::string& name);
bool Open_Data_Objects(TSM2S& channel, const std::string& name);

bool Signal_Space_Available(const TSM2S& channel);

// In the order in which they count. A wait that fails is taken as the end of the writer's process.
enum class DataWait : std::uint8_t { data, disconnected, terminated };
// After finding the ring empty.
DataWait WaitForDataAvailable(const TSM2S& channel);

} // namespace shmem2_native
