// The text of a settings file: a tree of keys with named values, which people can edit.
//
//     # a comment
//     [HKEY_LOCAL_MACHINE\Software\Example]    the full path of a key; it also creates the keys above
//     Log_Dir="C:\data\"                       a text, up to the last quote of the line; no escapes
//     Max_Log_Size=10                          a number, 0 to 4294967295
//     Stamp=hex:00FF2A                         bytes
//
// Names are case-insensitive for ASCII letters. If a key has two values with the same name, the first one is used.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace platform {

// A text, a number or bytes. `monostate` means that the value in the file cannot be read.
using SettingData = std::variant<std::monostate, std::string, std::uint32_t, std::vector<std::uint8_t>>;

struct Setting {
    std::string name;
    SettingData data;
};

struct SettingsKey {
    std::string name;
    std::map<std::string, SettingsKey> keys; // the keys of the map are the names in lower case
    std::vector<Setting> values;

    // `find` returns the key at a path below this one. `find_value` returns a value of this key. Both return null when there is
    // none.
    const SettingsKey* find(std::string_view path) const;
    const Setting* find_value(std::string_view value_name) const;
};

// Converts a name to lower case, for comparisons.
std::string fold_case(std::string_view name);

// A settings file that can be changed. A change affects only the lines of the keys and values concerned. All other lines stay
// as they are, also lines that cannot be read.
//
// The operations that change the text return 0 or the system's error code. After an error, nothing has changed. EINVAL means
// that the format cannot store the text, for example because it has a line break. ENOENT means that the key or value to be
// copied or deleted does not exist.
class SettingsText {
public:
    explicit SettingsText(std::string_view text);

    std::string text() const;
    SettingsKey tree() const;

    // A line that does not have the effect that its writer probably wanted. The text never shows a value, because it may be a
    // secret.
    struct Mistake {
        std::size_t line; // from 1
        std::string text; // for example: Log_Dir is repeated; line 2 counts
    };
    std::vector<Mistake> mistakes() const;

    // `write` and `create_key` also create the missing keys above.
    int write(std::string_view key, const Setting& value);
    int create_key(std::string_view key);
    // Copies a key with all keys below it. Values that cannot be read are not copied. A value of the target stays as it is if
    // the source has no value with its name.
    int copy_key(std::string_view source, std::string_view target);

    int delete_value(std::string_view key, std::string_view name);
    // Returns ENOTEMPTY when there are keys below this one and `with_sub_keys` is False.
    int delete_key(std::string_view key, bool with_sub_keys);

private:
    struct Line {
        enum class Kind : std::uint8_t { OTHER, KEY, VALUE };

        std::string text;
        Kind kind = Kind::OTHER;
        Setting value{};          // only for a VALUE
        std::string path{};       // only for a KEY
        std::string folded_key{}; // the key that the line belongs to
    };
    static Line read_line(std::string_view text);
    bool has_key(const std::string& folded) const;
    void add_section(const std::string& path);
    void copy(const SettingsKey& source, const std::string& target);

    std::vector<Line> lines_;
};

} // namespace platform
