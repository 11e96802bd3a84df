// Reads a file of the memory-allocation trace, as an external tool would.
#pragma once

#include <cstdint>
#include <cstring>
#include <stdexcept>
#include <string>
#include <vector>

struct TraceFile {
    struct Record {
        char tag;
        std::uint32_t address;
        std::uint32_t size;
        std::vector<std::uint32_t> frames{};
    };
    std::string header;
    std::vector<Record> records;

    // Throws std::runtime_error when the bytes are not a complete and valid trace.
    explicit TraceFile(const std::string& bytes) : header(bytes.c_str()) {
        std::size_t at = header.size() + 1;
        const auto number = [&] {
            std::uint32_t value = 0;
            if (at + 4 > bytes.size()) throw std::runtime_error("the trace ends inside a record");
            std::memcpy(&value, bytes.data() + at, 4);
            at += 4;
            return value;
        };
        if (number() != 4) throw std::runtime_error("another width");
        while (at < bytes.size()) {
            Record& record = records.emplace_back(Record{bytes[at++], number(), number()});
            if (record.tag != 'm' && record.tag != 'f') throw std::runtime_error("an unknown record");
            for (std::uint32_t left = record.tag == 'm' ? number() : 0; left > 0; --left) record.frames.push_back(number());
        }
    }
};
