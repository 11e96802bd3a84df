// A stream for use below a filter. It records everything that is written to it.
#pragma once

#include <cstdint>
#include <vector>

#include "foundation/streams/output_stream.h"

struct Recorder : t3outputstream::CT3OUTPUTSTREAM {
    std::vector<std::uint8_t> bytes;
    int flushes = 0;
    int closes = 0;

    void Write(std::span<const std::uint8_t> data) override { bytes.insert(bytes.end(), data.begin(), data.end()); }
    void Flush() override { ++flushes; }
    void Close() override { ++closes; }
};
