#include "messages/core/class_registry.h"

#include <map>
#include <typeindex>
#include <unordered_map>

#include "foundation/text/numbers/image.h"
#include "foundation/text/unbounded_text.h"

namespace messages {

namespace {

// Long enough for the name of any class that a peer may have, so that the error message can contain the name.
constexpr std::int64_t longest_name_read = 256;

struct Registry {
    std::map<std::string_view, ClassEntry> by_name;
    std::unordered_map<std::type_index, const ClassEntry*> by_type;
};

// Filled at start and never destroyed: threads may still read messages while the process ends.
Registry& registry() {
    static Registry& instance = *new Registry;
    return instance;
}

} // namespace

void register_class(const ClassEntry& entry) {
    Registry& classes = registry();
    const auto [place, added] = classes.by_name.emplace(entry.name, entry);
    if (!added || !classes.by_type.emplace(*entry.type, &place->second).second) {
        throw errors::PROGRAM_ERROR(std::string(entry.name) + " is registered twice");
    }
}

const ClassEntry* find_class(std::string_view name) {
    const Registry& classes = registry();
    const auto found = classes.by_name.find(name);
    return found == classes.by_name.end() ? nullptr : &found->second;
}

std::vector<const ClassEntry*> all_classes() {
    std::vector<const ClassEntry*> result;
    for (const auto& [name, entry] : registry().by_name) result.push_back(&entry);
    return result;
}

const ClassEntry& class_of(const m::CMESSAGE& message) {
    const Registry& classes = registry();
    const auto found = classes.by_type.find(typeid(message));
    if (found == classes.by_type.end()) {
        throw errors::PROGRAM_ERROR(std::string("no message class is registered for ") + typeid(message).name());
    }
    return *found->second;
}

std::unique_ptr<m::CMESSAGE> copy(const m::CMESSAGE& message) { return class_of(message).copy(message); }

bool equal(const m::CMESSAGE& left, const m::CMESSAGE& right) {
    if (typeid(left) != typeid(right)) return false;
    const ClassEntry& entry = class_of(left);
    if (!entry.equal) throw errors::PROGRAM_ERROR(std::string(entry.name) + " cannot be compared");
    return entry.equal(left, right);
}

void write_with_class(root_stream::ROOT_STREAM& stream, const m::CMESSAGE& message) {
    const ClassEntry& entry = class_of(message);
    if (!entry.write) throw errors::PROGRAM_ERROR(std::string(entry.name) + " never leaves the process");
    put(stream, std::string(entry.name));
    entry.write(stream, message);
}

std::unique_ptr<m::CMESSAGE> read_class(root_stream::ROOT_STREAM& stream) {
    // Reads a text like the texts of all messages, but checks its length before it reads the bytes.
    const auto first = root_stream::get<std::int32_t>(stream);
    const auto last = root_stream::get<std::int32_t>(stream);
    const std::int64_t length = std::int64_t{last} - first + 1;
    if (length < 1 || length > longest_name_read) {
        throw UNKNOWN_CLASS("a class name of " + number::decimal(length) + " bytes");
    }
    const auto name = root_stream::read_buffer<std::string>(stream, static_cast<std::size_t>(length));
    const ClassEntry* entry = find_class(name);
    if (!entry || !entry->create) throw UNKNOWN_CLASS(name);
    return entry->create();
}

} // namespace messages
