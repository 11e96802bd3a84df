// The registry of all message classes by their external names. In the stream, only this name identifies a class.
//
//     message with its class = name:text leading fields header fields
//
// Each package has one table of its classes, and messages/packages.h registers all tables when the program starts. After that,
// the registry does not change, and any thread may read it. A message has neither a length nor an end mark, so the stream
// cannot be used any more after a failure.
#pragma once

#include <concepts>
#include <memory>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "base/errors.h"
#include "base/root_stream.h"
#include "messages/core/message.h"

namespace messages {

// Thrown for a name that is not registered for reading, or for a class outside the expected family. The error message is the
// name.
using UNKNOWN_CLASS = errors::Named<"M.UNKNOWN_CLASS">;

// The registry's data on one class. The functions accept only messages of exactly this class.
struct ClassEntry {
    std::string_view name; // a literal
    const std::type_info* type;
    std::unique_ptr<m::CMESSAGE> (*create)(); // null: messages of this class are never read from a stream
    std::unique_ptr<m::CMESSAGE> (*copy)(const m::CMESSAGE&) = nullptr;
    bool (*equal)(const m::CMESSAGE&, const m::CMESSAGE&) = nullptr;
    void (*write)(root_stream::ROOT_STREAM&, const m::CMESSAGE&) = nullptr; // leading fields, then all others
    void (*read)(root_stream::ROOT_STREAM&, m::CMESSAGE&) = nullptr;
};

template <class T>
concept HasLeading = requires(T& message, root_stream::Writer& writer) {
    message.leading(writer);
};

// Both functions transfer the leading fields and the fields of a message whose class is known, without the name of the class.
template <std::derived_from<m::CMESSAGE> T>
void output(root_stream::ROOT_STREAM& stream, const T& message) {
    // The field lists are used for reading and writing. Writing does not change the fields.
    T& fields = const_cast<T&>(message);
    root_stream::Writer writer{stream};
    if constexpr (HasLeading<T>) fields.leading(writer);
    fields.fields(writer);
}
template <std::derived_from<m::CMESSAGE> T>
void input(root_stream::ROOT_STREAM& stream, T& message) {
    root_stream::Reader reader{stream};
    if constexpr (HasLeading<T>) message.leading(reader);
    message.fields(reader);
}

template <std::derived_from<m::CMESSAGE> T>
std::unique_ptr<m::CMESSAGE> copy_of(const m::CMESSAGE& message) {
    return std::make_unique<T>(static_cast<const T&>(message));
}

template <std::derived_from<m::CMESSAGE> T>
bool equal_as(const m::CMESSAGE& left, const m::CMESSAGE& right) {
    return static_cast<const T&>(left) == static_cast<const T&>(right);
}

// An inherited comparison is not enough, because it would ignore the class's own fields.
template <class T>
concept HasOwnEquality = std::convertible_to<decltype(&T::operator==), bool (T::*)(const T&) const>;

// Returns the entry of a class. `name` must be a literal.
template <std::derived_from<m::CMESSAGE> T>
ClassEntry entry(std::string_view name) {
    static_assert(HasOwnEquality<T>, "a message class needs an operator== of its own");
    return {
        name,
        &typeid(T),
        [] { return std::unique_ptr<m::CMESSAGE>(std::make_unique<T>()); },
        copy_of<T>,
        equal_as<T>,
        [](root_stream::ROOT_STREAM& stream, const m::CMESSAGE& message) { output(stream, static_cast<const T&>(message)); },
        [](root_stream::ROOT_STREAM& stream, m::CMESSAGE& message) { input(stream, static_cast<T&>(message)); },
    };
}

// Returns the entry of a class that no reader may create. Traces print its name, and its messages can be copied, but a reader
// treats the name as unknown.
template <std::derived_from<m::CMESSAGE> T>
ClassEntry entry_for_name_only(std::string_view name) {
    ClassEntry row{name, &typeid(T), nullptr, copy_of<T>};
    if constexpr (HasOwnEquality<T>) row.equal = equal_as<T>;
    return row;
}

// Adds a class at start. Throws PROGRAM_ERROR when the name or the class is already registered.
void register_class(const ClassEntry& entry);

// Returns null when there is no such class.
const ClassEntry* find_class(std::string_view name);
// Returns all classes in the order of their names.
std::vector<const ClassEntry*> all_classes();

// Returns the entry of the message's exact class. Throws PROGRAM_ERROR when the class was never registered.
const ClassEntry& class_of(const m::CMESSAGE& message);
inline std::string_view External_Name(const m::CMESSAGE& message) { return class_of(message).name; }

std::unique_ptr<m::CMESSAGE> copy(const m::CMESSAGE& message);
// Messages of different classes are never equal. Throws PROGRAM_ERROR for a class that has no comparison of its own.
bool equal(const m::CMESSAGE& left, const m::CMESSAGE& right);

// Writes the class's name, then the message.
void write_with_class(root_stream::ROOT_STREAM& stream, const m::CMESSAGE& message);

// Reads the name of a class and returns a default message of this class. The caller checks the class before it reads the
// fields.
std::unique_ptr<m::CMESSAGE> read_class(root_stream::ROOT_STREAM& stream);

// Reads a message with its class, which must be `Root` or derived from it. Otherwise, throws UNKNOWN_CLASS, and has read only
// the name. If the name has more than 256 bytes, not even the name is read.
template <std::derived_from<m::CMESSAGE> Root>
std::unique_ptr<Root> read_with_class(root_stream::ROOT_STREAM& stream) {
    std::unique_ptr<m::CMESSAGE> message = read_class(stream);
    Root* const member = dynamic_cast<Root*>(message.get());
    if (!member) throw UNKNOWN_CLASS(std::string(External_Name(*message)));
    class_of(*message).read(stream, *message);
    static_cast<void>(message.release());
    return std::unique_ptr<Root>(member);
}

} // namespace messages
