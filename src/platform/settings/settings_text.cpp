#include "platform/settings/settings_text.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <ranges>
#include <utility>

namespace platform {

namespace {

constexpr std::string_view bytes_mark = "hex:";
constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";

std::string_view trim(std::string_view text) {
    constexpr std::string_view blanks = " \t\r";
    const auto first = text.find_first_not_of(blanks);
    return first == std::string_view::npos ? std::string_view() : text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

std::string_view content_of(std::string_view line) {
    if (line.starts_with(byte_order_mark)) line.remove_prefix(byte_order_mark.size());
    return trim(line);
}

bool is_comment(std::string_view content) { return content.empty() || content[0] == '#' || content[0] == ';'; }

// Splits a path into the names of its keys. Repeated separators and a separator at the end are ignored.
std::vector<std::string> names_of(std::string_view path) {
    std::vector<std::string> names;
    for (const auto name : std::views::split(path, '\\')) {
        if (!name.empty()) names.emplace_back(name.begin(), name.end());
    }
    return names;
}

std::string clean_path(std::string_view path) {
    std::string result;
    for (const std::string& name : names_of(path)) result += (result.empty() ? "" : "\\") + name;
    return result;
}

bool is_below(std::string_view path, std::string_view upper) {
    return path.size() > upper.size() && path.starts_with(upper) && path[upper.size()] == '\\';
}

template <class Number>
bool read_number(std::string_view digits, int base, Number& number) {
    const char* const end = digits.data() + digits.size();
    const auto [stop, error] = std::from_chars(digits.data(), end, number, base);
    return error == std::errc() && stop == end;
}

SettingData read_bytes(std::string_view digits) {
    std::vector<std::uint8_t> bytes(digits.size() / 2);
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        if (!read_number(digits.substr(2 * i, 2), 16, bytes[i])) return {};
    }
    return digits.size() % 2 == 0 ? SettingData(std::move(bytes)) : SettingData();
}

SettingData read_data(std::string_view text) {
    if (text.starts_with('"')) {
        const auto last = text.rfind('"');
        return last == 0 ? SettingData() : std::string(text.substr(1, last - 1));
    }
    if (text.starts_with(bytes_mark)) return read_bytes(text.substr(bytes_mark.size()));
    std::uint32_t number = 0;
    return read_number(text, 10, number) ? SettingData(number) : SettingData();
}

struct DataWriter {
    std::string operator()(std::monostate) const { return {}; }
    std::string operator()(const std::string& text) const { return '"' + text + '"'; }
    std::string operator()(std::uint32_t number) const { return std::to_string(number); }
    std::string operator()(const std::vector<std::uint8_t>& bytes) const {
        constexpr std::string_view digits = "0123456789ABCDEF";
        std::string text(bytes_mark);
        for (const std::uint8_t byte : bytes) text += {digits[byte >> 4], digits[byte & 15]};
        return text;
    }
};

bool breaks_line(std::string_view text) { return text.find_first_of(std::string_view("\n\r\0", 3)) != std::string_view::npos; }

} // namespace

std::string fold_case(std::string_view name) {
    std::string folded(name);
    for (char& c : folded) {
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
    }
    return folded;
}

const SettingsKey* SettingsKey::find(std::string_view path) const {
    const SettingsKey* key = this;
    for (const std::string& part : names_of(path)) {
        const auto place = key->keys.find(fold_case(part));
        if (place == key->keys.end()) return nullptr;
        key = &place->second;
    }
    return key;
}

const Setting* SettingsKey::find_value(std::string_view value_name) const {
    const std::string folded = fold_case(value_name);
    const auto place = std::ranges::find(values, folded, [](const Setting& value) { return fold_case(value.name); });
    return place == values.end() ? nullptr : &*place;
}

SettingsText::Line SettingsText::read_line(std::string_view text) {
    Line line{std::string(text)};
    text = content_of(text);
    if (is_comment(text)) return line;
    if (text[0] == '[') {
        // A line without the closing bracket is a key with an empty path. Thus, the values below it do not go to the previous
        // key by mistake.
        const auto end = text.rfind(']');
        line.kind = Line::Kind::KEY;
        if (end != std::string_view::npos) line.path = clean_path(text.substr(1, end - 1));
        line.folded_key = fold_case(line.path);
    } else if (const auto sign = text.find('='); sign != std::string_view::npos) {
        line.kind = Line::Kind::VALUE;
        line.value = {std::string(trim(text.substr(0, sign))), read_data(trim(text.substr(sign + 1)))};
    }
    return line;
}

SettingsText::SettingsText(std::string_view text) {
    std::string key;
    while (!text.empty()) {
        const auto end = std::min(text.find('\n'), text.size());
        Line line = read_line(text.substr(0, end));
        if (line.kind == Line::Kind::KEY) {
            key = line.folded_key;
        } else {
            line.folded_key = key;
        }
        lines_.push_back(std::move(line));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}

std::string SettingsText::text() const {
    std::string text;
    for (const Line& line : lines_) text.append(line.text) += '\n';
    return text;
}

SettingsKey SettingsText::tree() const {
    SettingsKey root;
    SettingsKey* key = &root;
    for (const Line& line : lines_) {
        if (line.kind == Line::Kind::KEY) {
            key = &root;
            for (std::string& name : names_of(line.path)) {
                key = &key->keys[fold_case(name)];
                if (key->name.empty()) key->name = std::move(name);
            }
        } else if (line.kind == Line::Kind::VALUE && !key->find_value(line.value.name)) {
            key->values.push_back(line.value);
        }
    }
    return root;
}

std::vector<SettingsText::Mistake> SettingsText::mistakes() const {
    std::vector<Mistake> found;
    std::map<std::pair<std::string, std::string>, std::size_t> first_lines; // by key and name
    for (std::size_t number = 1; const Line& line : lines_) {
        const auto note = [&](std::string text) { found.push_back({number, std::move(text)}); };
        if (line.kind == Line::Kind::VALUE) {
            const std::string& name = line.value.name;
            const auto [first, is_first] = first_lines.try_emplace({line.folded_key, fold_case(name)}, number);
            if (!is_first) {
                note(name + " is repeated; line " + std::to_string(first->second) + " counts");
            } else if (line.value.data.index() == 0) {
                note("the value of " + name + " cannot be read; it is no text in quotes, number or bytes");
            } else if (line.folded_key.empty()) {
                note(name + " stands below no key");
            }
        } else if (line.kind == Line::Kind::KEY ? line.path.empty() : !is_comment(content_of(line.text))) {
            note("the line cannot be read");
        }
        ++number;
    }
    return found;
}

bool SettingsText::has_key(const std::string& folded) const {
    return std::ranges::any_of(lines_, [&](const Line& line) {
        return line.kind == Line::Kind::KEY && (line.folded_key == folded || is_below(line.folded_key, folded));
    });
}

void SettingsText::add_section(const std::string& path) {
    if (!lines_.empty() && !trim(lines_.back().text).empty()) lines_.emplace_back();
    lines_.push_back(read_line("[" + path + "]"));
}

int SettingsText::write(std::string_view key, const Setting& value) {
    const std::string path = clean_path(key);
    Line line = read_line(value.name + "=" + std::visit(DataWriter(), value.data));
    const bool reads_back = line.kind == Line::Kind::VALUE && line.value.name == value.name && line.value.data == value.data;
    if (!reads_back || value.data.index() == 0 || breaks_line(line.text) || path.empty() || breaks_line(path)) return EINVAL;

    line.folded_key = fold_case(path);
    std::size_t place = 0; // the line after the last line of the key
    for (std::size_t i = 0; i < lines_.size(); ++i) {
        Line& old = lines_[i];
        if (old.kind == Line::Kind::OTHER || old.folded_key != line.folded_key) continue;
        if (old.kind == Line::Kind::VALUE && fold_case(old.value.name) == fold_case(value.name)) {
            old = std::move(line);
            return 0;
        }
        place = i + 1;
    }
    if (place == 0) {
        add_section(path);
        place = lines_.size();
    }
    lines_.insert(lines_.begin() + static_cast<std::ptrdiff_t>(place), std::move(line));
    return 0;
}

int SettingsText::create_key(std::string_view key) {
    const std::string path = clean_path(key);
    if (path.empty() || breaks_line(path)) return EINVAL;
    if (!has_key(fold_case(path))) add_section(path);
    return 0;
}

int SettingsText::copy_key(std::string_view source, std::string_view target) {
    const SettingsKey root = tree();
    const SettingsKey* key = root.find(source);
    if (!key) return ENOENT;
    const int error = create_key(target);
    if (error == 0) copy(*key, clean_path(target));
    return error;
}

void SettingsText::copy(const SettingsKey& source, const std::string& target) {
    create_key(target);
    for (const Setting& value : source.values) write(target, value);
    for (const auto& [folded, key] : source.keys) copy(key, target + '\\' + key.name);
}

int SettingsText::delete_value(std::string_view key, std::string_view name) {
    const std::string folded_key = fold_case(clean_path(key));
    const std::string folded_name = fold_case(name);
    const std::size_t erased = std::erase_if(lines_, [&](const Line& line) {
        return line.kind == Line::Kind::VALUE && line.folded_key == folded_key && fold_case(line.value.name) == folded_name;
    });
    return erased > 0 ? 0 : ENOENT;
}

int SettingsText::delete_key(std::string_view key, bool with_sub_keys) {
    const std::string path = clean_path(key);
    const std::string folded = fold_case(path);
    const auto is_sub_key = [&](const Line& line) { return line.kind == Line::Kind::KEY && is_below(line.folded_key, folded); };
    if (!has_key(folded)) return ENOENT;
    if (!with_sub_keys && std::ranges::any_of(lines_, is_sub_key)) return ENOTEMPTY;

    std::erase_if(lines_, [&](const Line& line) {
        return line.kind != Line::Kind::OTHER && (line.folded_key == folded || is_below(line.folded_key, folded));
    });
    // If no other line names the key above, it would disappear, too. So it gets a line of its own.
    if (const auto end = path.rfind('\\'); end != std::string::npos) create_key(path.substr(0, end));
    return 0;
}

} // namespace platform
