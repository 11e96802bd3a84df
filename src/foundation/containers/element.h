// Elements: what the registries and lists of the system hold.
//
// An element is a plain value that names its key; every container of `table` finds and orders by it:
//
//     struct CLOGCONNECT {
//         std::int32_t connect_id = 0;
//         std::shared_ptr<TCONDETAIL> Det;
//         std::int32_t key() const { return connect_id; }
//     };
//
// The containers hand out copies, so what an element only points to is shared by all of them.
#pragma once

#include <concepts>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

namespace table {

template <class T>
using NamedKey = std::remove_cvref_t<decltype(std::declval<const T&>().key())>;

template <class T>
concept Keyed = std::totally_ordered<NamedKey<T>>;

// A key as a container keeps it: a view of a text would not survive its element.
template <Keyed T>
using Key = std::conditional_t<std::same_as<NamedKey<T>, std::string_view>, std::string, NamedKey<T>>;

// A key as a caller asks for it: a text key by any text.
template <Keyed T>
using KeyArgument = std::conditional_t<std::same_as<Key<T>, std::string>, std::string_view, const Key<T>&>;

} // namespace table
