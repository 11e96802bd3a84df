// Stores a fingerprint of 16 bytes for each identifier. The table has no lock.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <map>
#include <vector>

namespace idfingerprint {

struct TFINGERPRINT {
    std::uint32_t key = 0;
    std::array<std::uint8_t, 16> fingerprint{};
    bool operator==(const TFINGERPRINT&) const = default;
};
using TFINGERPRINT_ARR = std::vector<TFINGERPRINT>;

class TFINGERPRINTTABLE {
public:
    // Replaces an existing fingerprint of the key.
    void Insert(const TFINGERPRINT& pair) { pairs_[pair.key] = pair; }
    void Remove(std::uint32_t key) { pairs_.erase(key); }
    void Clear() { pairs_.clear(); }

    bool Contains(std::uint32_t key) const { return pairs_.contains(key); }
    // Also returns False when the table does not contain the key.
    bool Matches(const TFINGERPRINT& pair) const {
        const auto found = pairs_.find(pair.key);
        return found != pairs_.end() && found->second == pair;
    }
    std::size_t Count() const { return pairs_.size(); }

    bool operator==(const TFINGERPRINTTABLE&) const = default;

private:
    std::map<std::uint32_t, TFINGERPRINT> pairs_;
};

} // namespace idfingerprint
