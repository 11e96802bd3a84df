// The classes of all messages by their external names, which are the only identity that a class has on the wire.
//
//     message with its class = name:text leading fields header fields
//
// Each package has one table of its classes, and messages/packages.h calls all tables when the program starts. After that the
// registry is only read, by any thread. A message has neither length nor end mark: after a failure the stream is of no more
// use.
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

// A name that is not registered for readers, or that names a class outside the expected family. The message is the name.
using UNKNOWN_CLASS = errors::Named<"M.UNKNOWN_CLASS">;

// What is known of one class. The functions take messages of exactly this class.
struct ClassEntry {
    std::string_view name; // a literal
    const std::type_info* type;
    std::unique_ptr<m::CMESSAGE> (*create)(); // null: the class never travels
    std::unique_ptr<m::CMESSAGE> (*copy)(const m::CMESSAGE&) = nullptr;
    bool (*equal)(const m::CMESSAGE&, const m::CMESSAGE&) = nullptr;
    void (*write)(root_stream::ROOT_STREAM&, const m::CMESSAGE&) = nullptr; // leading fields, then all others
    void (*read)(root_stream::ROOT_STREAM&, m::CMESSAGE&) = nullptr;
};

template <class T>
concept HasLeading = requires(T& message, root_stream::Writer& writer) {
    message.leading(writer);
};

// The leading fields and the fields of a message of a known class, without its name.
template <std::derived_from<m::CMESSAGE> T>
void output(root_stream::ROOT_STREAM& stream, const T& message) {
    // The field lists serve both directions; while writing they change nothing.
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

// An inherited comparison does not count: it would pass over the class's own fields.
template <class T>
concept HasOwnEquality = std::convertible_to<decltype(&T::operator==), bool (T::*)(const T&) const>;

// The row of a class; `name` is a literal.
template <std::derived_from<m::CMESSAGE> T>
ClassEntry entry(std::string_view name) {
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

// A class that no reader may create: traces print its name and it can be copied, on the stream it is unknown.
template <std::derived_from<m::CMESSAGE> T>
ClassEntry entry_for_name_only(std::string_view name) {
    ClassEntry row{name, &typeid(T), nullptr, copy_of<T>};
    if constexpr (HasOwnEquality<T>) row.equal = equal_as<T>;
    return row;
}

// Adds a class at start. A name or class that is registered already is a PROGRAM_ERROR.
void register_class(const ClassEntry& entry);

// Null when there is none.
const ClassEntry* find_class(std::string_view name);
// All classes in the order of their names.
std::vector<const ClassEntry*> all_classes();

// Of the message's exact class; a PROGRAM_ERROR when it was never registered.
const ClassEntry& class_of(const m::CMESSAGE& message);
inline std::string_view External_Name(const m::CMESSAGE& message) { return class_of(message).name; }

std::unique_ptr<m::CMESSAGE> copy(const m::CMESSAGE& message);
// Messages of different classes are never equal. A PROGRAM_ERROR for a class that has no comparison of its own.
bool equal(const m::CMESSAGE& left, const m::CMESSAGE& right);

// The class's name, then the message.
void write_with_class(root_stream::ROOT_STREAM& stream, const m::CMESSAGE& message);

// Reads a name and a default message of that class, which is not filled yet: a caller checks its family first.
std::unique_ptr<m::CMESSAGE> read_class(root_stream::ROOT_STREAM& stream);

// Reads a message with its class, which must be `Root` or descend from it. UNKNOWN_CLASS before anything but the name is read;
// a name of more than 256 bytes is not even read.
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
