// The files of the console hub: the log (kinds I, W, E), the debug file (D) and the performance file (P). The lock of the hub
// protects them. A line looks like this:
//
//     [2026-12-15 10:20:30.125]W text
//
// For each line, the file is opened, the line is appended, and the file is closed. So the files are always complete, and other
// programs can copy or move them. A file begins with the header block. After a line has been written, but at most once in 30
// seconds, the size of the file is checked. If the file is too large, it becomes the overflow file (see `LogPaths`), and a new
// one begins.
//
// The functions do not throw. If a line cannot be written to a file, it is missing there, and the reason is reported by
// `Screen::warn`. The next line tries again.
#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "console/hub/previous_log.h"
#include "platform/files/byte_file.h"
#include "process/identity/process_kind.h"

namespace cono {

// Returns true for the kinds of processes that write to their files only when they know their name.
bool hold_their_lines(prockind::TPROCESSKIND kind);
inline std::atomic<bool> Host_Name_Part_Wanted = false; // they use the name of the computer as theirs

// The shortest time between two checks of the size of a file.
inline std::atomic<std::chrono::milliseconds> size_check_period{std::chrono::seconds(30)};

// The name of the files of a process without the extension: "QLN-SELF", "QLN-PLANT1-2".
std::string Process_File_Stem(prockind::TPROCESSKIND kind, prockind::TPROCESSROLE role, std::string_view name,
                              std::int32_t number);
std::string own_file_stem();

class Files {
public:
    Files(const Screen& screen, const Header& header) : screen_(screen), header_(header) {}

    // The directories or the names of the three files, in the order log, debug file, performance file. Directories end with a
    // separator.
    using Texts = std::array<std::string, 3>;

    // Returns the directories from the settings, or the directory of the program where there is no setting. `find_directories`
    // and `usual_names` can write lines, so they are called before the lock of the hub is taken.
    static Texts find_directories(bool create);
    static Texts usual_names();

    bool create_directories = true;

    void set_directories(const Texts& directories);
    void set_name(Line_Kind kind, std::string_view name);
    // Sets the names of all files that have no name yet.
    void add_names(const Texts& names);

    // The directory and the name of the file to which lines of this kind are written. Both are empty if the debug category of
    // the file is off, unless `regardless` is set.
    std::string directory_for(Line_Kind kind, bool regardless) const;
    std::string name_for(Line_Kind kind, bool regardless) const;

    void put(const Line& line);

    // After `hold`, lines are stored. `release` writes them.
    void hold() { holding_ = true; }
    bool holding() const { return holding_; }
    void release();

    // The end of the log of the previous run (see previous_log.h), with its bytes unchanged.
    std::string take_previous_log();

private:
    struct File {
        std::string directory;
        std::string name;
        bool begins = true; // the header block must be written first
        std::optional<std::chrono::steady_clock::time_point> last_size_check;
    };
    struct HeldLine {
        std::string text;
        Line line; // without its text
    };

    static bool is_on(Line_Kind kind);
    const File& file_of(Line_Kind kind) const;
    File& file_of(Line_Kind kind);

    std::string ended_lines(const Line& line);
    void write(File& file, std::string_view lines);
    platform::ByteFile open(File& file);
    platform::ByteFile create(File& file, const std::string& path);
    void check_size(File& file);

    const Screen& screen_;
    const Header& header_;
    std::array<File, 3> files_;
    std::array<std::string, 5> Pending_Text_; // for each kind: the text of a line that has not ended
    bool Log_Written_ = false;                // this run has written to its log
    bool holding_ = false;
    std::vector<HeldLine> Held_File_Lines_;
};

} // namespace cono
