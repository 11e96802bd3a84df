// Enumerations that know the names of their values.
//
//     ENUMERATION(TKIND, std::uint8_t, NAN_, BO, ST, INT = 7, RE)
//
// declares `enum class TKIND : std::uint8_t` with these values. The value after a "=" must be a plain number, not an
// expression. The image of a value is its name as a text. If a name ends with an underscore, because it would otherwise clash
// with a macro or a keyword, the image does not contain the underscore.
//
// A variable may hold any number of its underlying type, because peers may send any number. Only asking for the image of a
// number that is not in the list is a range error.
#pragma once

#include <concepts>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#define ENUMERATION(Name, Underlying, ...)                                                                                     \
    enum class Name : Underlying { __VA_ARGS__ };                                                                              \
    [[maybe_unused]] inline const ::enumeration::Names& enumeration_names(Name) {                                              \
        static const auto& names = *new ::enumeration::Names(#Name, #__VA_ARGS__);                                             \
        return names;                                                                                                          \
    }

namespace enumeration {

// The names of one enumeration, in the order of its list.
class Names {
public:
    struct Entry {
        std::int64_t value;
        std::string_view image;
    };

    // `list` is the text of the declaration; it must live as long as the program.
    Names(std::string_view type, std::string_view list);

    std::span<const Entry> entries() const { return entries_; }
    const Entry* find(std::int64_t value) const;
    const Entry* find(std::string_view image) const;
    // Throws a range error with the type and the number when the list does not have the number.
    std::string_view image(std::int64_t value) const;

private:
    std::string_view type_;
    std::vector<Entry> entries_;
    bool dense_ = true; // the values are consecutive numbers, so the index of an entry follows from its value
};

template <class E>
concept Enumeration = std::is_enum_v<E> && requires(E value) {
    { enumeration_names(value) } -> std::same_as<const Names&>;
};

// The number of a value.
template <class E>
constexpr std::underlying_type_t<E> code(E value) {
    return static_cast<std::underlying_type_t<E>>(value);
}

template <Enumeration E>
bool is_listed(E value) {
    return enumeration_names(E{}).find(static_cast<std::int64_t>(code(value))) != nullptr;
}

// Returns the name of a value. Throws a range error when the list does not have the value.
template <Enumeration E>
std::string_view image(E value) {
    return enumeration_names(E{}).image(static_cast<std::int64_t>(code(value)));
}

// Returns the name of a value, or the number as a text when the list does not have it. Traces use this function, because they
// print what a peer has sent.
template <Enumeration E>
std::string image_or_number(E value) {
    const auto number = static_cast<std::int64_t>(code(value));
    const Names::Entry* entry = enumeration_names(E{}).find(number);
    return entry ? std::string(entry->image) : std::to_string(number);
}

// Returns the value with exactly this name (case-sensitive).
template <Enumeration E>
std::optional<E> value(std::string_view image) {
    const Names::Entry* entry = enumeration_names(E{}).find(image);
    if (!entry) return std::nullopt;
    return static_cast<E>(entry->value);
}

// All listed values in the order of the list.
template <Enumeration E>
std::vector<E> values() {
    std::vector<E> result;
    for (const Names::Entry& entry : enumeration_names(E{}).entries()) result.push_back(static_cast<E>(entry.value));
    return result;
}

} // namespace enumeration
