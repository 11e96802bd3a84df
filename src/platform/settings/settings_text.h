// The text of a settings file: a tree of keys with named values, which people edit.
//
//     # a comment
//     [HKEY_LOCAL_MACHINE\Software\Example]    the full path of a key; the keys above it exist with it
//     Log_Dir="C:\data\"                       a text, up to the last quote of the line; no escapes
//     Max_Log_Size=10                          a number, 0 to 4294967295
//     Stamp=hex:00FF2A                         bytes
//
// The case of ASCII letters does not matter in names. Of two values with one name the first counts.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace platform {

// A text, a number or bytes; none of them when the line says something else.
using SettingData = std::variant<std::monostate, std::string, std::uint32_t, std::vector<std::uint8_t>>;

struct Setting {
    std::string name;
    SettingData data;
};

struct SettingsKey {
    std::string name;
    std::map<std::string, SettingsKey> keys; // by folded name
    std::vector<Setting> values;

    // The key at a path below this one, and a value of this key; null when there is none.
    const SettingsKey* find(std::string_view path) const;
    const Setting* find_value(std::string_view value_name) const;
};

// Names are equal when their folded forms are.
std::string fold_case(std::string_view name);

// A change replaces, adds or removes the lines that it is about and leaves all others as they are, those included that cannot
// be read. It gives 0, or the system's error code when it has changed nothing: EINVAL for what the form cannot hold, such as a
// text with a line break, ENOENT for something to copy or delete that is not there.
class SettingsText {
public:
    explicit SettingsText(std::string_view text);

    std::string text() const;
    SettingsKey tree() const;

    // A line that does not give the tree what its writer meant. It never tells a value, which may be a secret.
    struct Mistake {
        std::size_t line; // from 1
        std::string text; // `Log_Dir is repeated; line 2 counts`
    };
    std::vector<Mistake> mistakes() const;

    // Missing keys are added.
    int write(std::string_view key, const Setting& value);
    int create_key(std::string_view key);
    // Values that cannot be read are not copied; those of the target stay where the source has none.
    int copy_key(std::string_view source, std::string_view target);

    int delete_value(std::string_view key, std::string_view name);
    // ENOTEMPTY for a key with keys below it, unless they are to go, too.
    int delete_key(std::string_view key, bool with_sub_keys);

private:
    struct Line {
        enum class Kind : std::uint8_t { OTHER, KEY, VALUE };

        std::string text;
        Kind kind = Kind::OTHER;
        Setting value{};          // of a VALUE
        std::string path{};       // of a KEY
        std::string folded_key{}; // the key that the line belongs to
    };
    static Line read_line(std::string_view text);
    bool has_key(const std::string& folded) const;
    void add_section(const std::string& path);
    void copy(const SettingsKey& source, const std::string& target);

    std::vector<Line> lines_;
};

} // namespace platform
