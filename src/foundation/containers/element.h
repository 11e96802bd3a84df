// The requirements for elements of the containers in the namespace `table`.
//
// An element is a value type with the function `key()`. The containers sort and find elements by this key:
//
//     struct CLOGCONNECT {
//         std::int32_t connect_id = 0;
//         std::shared_ptr<TCONDETAIL> Det;
//         std::int32_t key() const { return connect_id; }
//     };
//
// The containers return copies of their elements. An object to which an element only points is shared by all copies.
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

// The type in which a container stores a key. A `std::string_view` is stored as a `std::string`, because the element that owns
// the text may be destroyed earlier.
template <Keyed T>
using Key = std::conditional_t<std::same_as<NamedKey<T>, std::string_view>, std::string, NamedKey<T>>;

// The type of a key in the parameters of the containers. A `std::string` key can be given as any text.
template <Keyed T>
using KeyArgument = std::conditional_t<std::same_as<Key<T>, std::string>, std::string_view, const Key<T>&>;

} // namespace table
