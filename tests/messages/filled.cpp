#include "tests/messages/filled.h"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <numeric>
#include <ostream>
#include <sstream>

namespace messages_test {

namespace {

using Form = std::vector<std::uint8_t>;

// Sets the bytes that an item of the table describes: "419*64=30" or "22=0a".
void set_bytes(Form& form, const std::string& item) {
    std::size_t offset = 0, count = 1;
    unsigned value = 0;
    if (std::sscanf(item.c_str(), "%zu*%zu=%x", &offset, &count, &value) != 3) {
        count = 1;
        ASSERT_EQ(std::sscanf(item.c_str(), "%zu=%x", &offset, &value), 2) << item;
    }
    ASSERT_LE(offset + count, form.size()) << item;
    std::fill_n(form.begin() + static_cast<std::ptrdiff_t>(offset), count, static_cast<std::uint8_t>(value));
}

std::map<std::string, Form> read_table(const std::string& path) {
    std::map<std::string, Form> forms;
    std::ifstream file(path);
    EXPECT_TRUE(file) << path;
    for (std::string line; std::getline(file, line);) {
        std::istringstream words(line);
        std::string name, item;
        std::size_t size = 0;
        if (!(words >> name >> size) || name.starts_with('#')) continue;
        Form& form = forms[name];
        form.resize(size);
        SCOPED_TRACE(name);
        while (words >> item) set_bytes(form, item);
    }
    return forms;
}

// A short description of the difference between two forms.
std::string difference(const Form& expected, const Form& actual) {
    std::ostringstream text;
    if (expected.size() != actual.size()) text << expected.size() << " bytes expected, " << actual.size() << " written; ";
    const auto length = static_cast<std::ptrdiff_t>(std::min(expected.size(), actual.size()));
    const auto [left, right] = std::mismatch(expected.begin(), expected.begin() + length, actual.begin());
    if (left != expected.begin() + length) text << "first difference at " << left - expected.begin();
    return text.str();
}

} // namespace

void expect_default_forms(const std::string& prefix, Totals totals, std::source_location test) {
    // With some settings of ccache, the name of a source file is relative to the build directory.
    const std::filesystem::path source = std::filesystem::path(BUILD_DIRECTORY) / test.file_name();
    std::map<std::string, Form> expected = read_table(source.parent_path() / "default_forms.txt");
    Totals found{};
    for (const messages::ClassEntry* entry : messages::all_classes()) {
        const std::string name(entry->name);
        if (!entry->create || name.substr(0, name.rfind('.')) != prefix) continue;
        ByteStream stream;
        entry->write(stream, *entry->create());
        if (const auto line = expected.extract(name))
            EXPECT_EQ(difference(line.mapped(), stream.bytes), "") << name;
        else
            ADD_FAILURE() << name << " has no line in default_forms.txt";
        EXPECT_TRUE(travelling_classes().contains(*entry->type)) << name << " is not passed to expect_travels";
        ++found.classes;
        found.bytes += stream.bytes.size();
        found.sum = std::accumulate(stream.bytes.begin(), stream.bytes.end(), found.sum);
    }
    for (const auto& [name, form] : expected) ADD_FAILURE() << name << " is not registered";
    EXPECT_EQ(found.classes, totals.classes);
    EXPECT_EQ(found.bytes, totals.bytes);
    EXPECT_EQ(found.sum, totals.sum);
}

} // namespace messages_test
