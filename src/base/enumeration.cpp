#include "base/enumeration.h"

#include <algorithm>
#include <charconv>
#include <string>

#include "base/errors.h"

namespace enumeration {

namespace {

std::string_view trimmed(std::string_view text) {
    const auto first = text.find_first_not_of(" \t\n");
    if (first == std::string_view::npos) return {};
    return text.substr(first, text.find_last_not_of(" \t\n") - first + 1);
}

std::int64_t number(std::string_view type, std::string_view text) {
    const bool hexadecimal = text.starts_with("0x") || text.starts_with("0X");
    if (hexadecimal) text.remove_prefix(2);
    std::int64_t value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, hexadecimal ? 16 : 10);
    if (error != std::errc{} || end != text.data() + text.size()) {
        throw errors::PROGRAM_ERROR(std::string(type) + ": a value of the list is not a plain number");
    }
    return value;
}

} // namespace

Names::Names(std::string_view type, std::string_view list) : type_(type) {
    std::int64_t next = 0;
    while (!list.empty()) {
        const auto comma = std::min(list.find(','), list.size());
        const std::string_view item = trimmed(list.substr(0, comma));
        list.remove_prefix(std::min(comma + 1, list.size()));
        if (item.empty()) continue;
        const auto equals = item.find('=');
        std::string_view name = trimmed(item.substr(0, equals));
        if (equals != std::string_view::npos) next = number(type, trimmed(item.substr(equals + 1)));
        if (name.ends_with('_')) name.remove_suffix(1);
        dense_ = dense_ && (entries_.empty() || next == entries_.back().value + 1);
        entries_.push_back({next++, name});
    }
}

const Names::Entry* Names::find(std::int64_t value) const {
    if (entries_.empty()) return nullptr;
    if (dense_) {
        const std::int64_t first = entries_.front().value;
        const bool inside = value >= first && value <= entries_.back().value;
        return inside ? &entries_[static_cast<std::size_t>(value - first)] : nullptr;
    }
    const auto found = std::ranges::find(entries_, value, &Entry::value);
    return found == entries_.end() ? nullptr : &*found;
}

const Names::Entry* Names::find(std::string_view image) const {
    const auto found = std::ranges::find(entries_, image, &Entry::image);
    return found == entries_.end() ? nullptr : &*found;
}

std::string_view Names::image(std::int64_t value) const {
    if (const Entry* entry = find(value)) return entry->image;
    throw errors::RANGE_ERROR(std::string(type_) + " has no value " + std::to_string(value));
}

} // namespace enumeration
