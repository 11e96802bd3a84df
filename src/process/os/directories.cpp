// The functions of `os_services` for directories and for the texts of paths (files_and_process.h).
#include <filesystem>
#include <system_error>

#include "foundation/text/patterns.h"
#include "platform/files/path.h"
#include "process/os/environment.h"
#include "process/os/files_and_process.h"
#include "process/os/paths.h"

namespace os_services {

namespace {

namespace fs = std::filesystem;

// Returns the path without a separator at its end. With a separator, the operating system would follow a symbolic link instead
// of deleting it.
fs::path directory_path(std::string_view name) {
    const fs::path path = platform::native_path(name);
    return path.has_filename() ? path : path.parent_path();
}

[[noreturn]] void fail(const char* what, std::string_view name, const std::error_code& error) {
    throw DIRECTORY_ERROR(std::string(what) + " " + std::string(name) + (error ? ": " + error.message() : ""));
}

class Search {
public:
    Search(std::string_view expression, const FileAction& action) : action_(action) {
        std::string whole(expression);
        if (whole.empty()) whole = "*";
        if (std::string_view("?*+|").find(whole.front()) != std::string_view::npos) whole.insert(0, "[ -z]");
        expression_ = fnmatch::Compile_Regexp("!(*UTF)\\A(?:" + whole + ")\\z", true);
        if (!fnmatch::Is_Valid(expression_)) throw errors::PATTERN_ERROR("no regular expression: " + whole);
    }

    // `path` is the path for the operating system, `name` the one for the caller. Both are necessary, because the name of a
    // file can contain a "\", which is not a separator in `path`.
    void directory(const fs::path& path, const std::string& name, fs::directory_options options = {}) {
        const std::string prefix = filenameutils::With_Trailing_Backslash(name);
        fs::directory_iterator entry(path, options);
        visit(prefix, ".");
        visit(prefix, "..");
        for (; !stop_ && entry != fs::directory_iterator(); ++entry) {
            const std::string simple = entry->path().filename().string();
            visit(prefix, simple);
            if (!stop_ && entry->symlink_status().type() == fs::file_type::directory) {
                directory(entry->path(), prefix + simple, fs::directory_options::skip_permission_denied);
            }
        }
    }

private:
    void visit(const std::string& prefix, const std::string& simple) {
        if (stop_ || !fnmatch::Match_Pattern(simple, {}, expression_)) return;
        ++count_;
        if (action_) action_(prefix + simple, count_, stop_);
    }

    const FileAction& action_;
    fnmatch::RegexpHandle expression_;
    std::int32_t count_ = 0;
    bool stop_ = false;
};

} // namespace

bool Directory_Exists(std::string_view name) {
    std::error_code error;
    const fs::directory_iterator entries(platform::native_path(name), error);
    return !error;
}

void Make_Directory(std::string_view name) {
    std::error_code error;
    if (!fs::create_directory(directory_path(name), error)) fail("cannot create", name, error);
}

bool Try_Make_Directory(std::string_view name) {
    std::error_code error;
    return fs::create_directory(directory_path(name), error);
}

bool Is_Directory_Empty(std::string_view name) {
    std::error_code error;
    const fs::directory_iterator entries(platform::native_path(name), error);
    return !error && entries == fs::directory_iterator();
}

void Remove_Directory_Tree(std::string_view name, bool recursive) {
    const fs::path path = directory_path(name);
    std::error_code error;
    if (!fs::is_directory(path, error)) fail("no directory", name, error);
    if (recursive) {
        fs::remove_all(path, error);
    } else {
        fs::remove(path, error);
    }
    if (error) fail("cannot remove", name, error);
}

bool Delete_Directory_Contents(std::string_view name) {
    std::error_code error;
    for (fs::directory_iterator entry(platform::native_path(name), error), end; !error && entry != end;) {
        fs::remove_all(entry->path(), error);
        if (!error) entry.increment(error);
    }
    return !error;
}

bool Delete_Path(std::string_view name, bool is_directory) {
    return is_directory ? Remove_Directory(name, RemovalMode::RD_CONTENTS_AND_DIRECTORY) : Delete_File(name);
}

bool Remove_Directory(std::string_view name, RemovalMode mode) {
    if (mode > RemovalMode::RD_CONTENTS_AND_DIRECTORY) throw errors::RANGE_ERROR("unknown removal mode");
    const bool contents = mode != RemovalMode::RD_DIRECTORY_ONLY;
    const bool directory = mode != RemovalMode::RD_CONTENTS_ONLY;
    std::error_code error;
    const bool only_link = directory && fs::is_symlink(directory_path(name), error);
    if (contents && !only_link && !Delete_Directory_Contents(name)) return false;
    if (directory) Remove_Directory_Tree(name, false);
    return true;
}

bool Find_Files(std::string_view root, std::string_view regular_expression, const FileAction& action) {
    try {
        Search(regular_expression, action).directory(platform::native_path(root), std::string(root));
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

double Get_Disk_Free_Space(std::string_view directory) {
    std::error_code error;
    const fs::space_info space = fs::space(platform::native_path(directory), error);
    return error ? -1.0 : static_cast<double>(space.available) / 1024;
}

std::string expand_references(std::string_view text, const std::function<std::string(const std::string& name)>& value_of) {
    std::string result;
    while (true) {
        const auto first = text.find('%');
        result += text.substr(0, first);
        if (first == std::string_view::npos) return result;
        const auto second = text.find('%', first + 1);
        if (second == std::string_view::npos) return result;
        result += value_of(std::string(text.substr(first + 1, second - first - 1)));
        text.remove_prefix(second + 1);
    }
}

std::string Expand_Path(std::string_view path) { return expand_references(path, os_services_env::Get); }

std::string Dir_Name(std::string_view path) {
    const auto separator = path.find_last_of("\\/");
    return separator == std::string_view::npos ? ".\\" : std::string(path.substr(0, separator + 1));
}

} // namespace os_services
