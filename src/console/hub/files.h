// The hub's files: the log (kinds I, W, E), the debug file (D) and the performance file (P). Guarded by the hub's lock.
//
//     [2026-12-15 10:20:30.125]W text
//
// Each line opens its file, appends to it and closes it: the files are complete at any time, and other programs may copy or
// move them. A file begins with the header block. Each file is looked at after a line, once in 30 seconds: when it has grown
// too large, it becomes the overflow file (see `LogPaths`), and a new one begins.
//
// Nothing here fails: a line that cannot be written is lost for its file, with a warning on the screen, and the next one tries
// again.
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

// Kinds of processes that write no file before they know their name.
bool hold_their_lines(prockind::TPROCESSKIND kind);
inline std::atomic<bool> Host_Name_Part_Wanted = false; // that of the computer serves them then

// How long a file may grow before its size is looked at again.
inline std::atomic<std::chrono::milliseconds> size_check_period{std::chrono::seconds(30)};

// The name of a process's files without extension: "QLN-SELF", "QLN-PLANT1-2".
std::string Process_File_Stem(prockind::TPROCESSKIND kind, prockind::TPROCESSROLE role, std::string_view name,
                              std::int32_t number);
std::string own_file_stem();

class Files {
public:
    Files(const Screen& screen, const Header& header) : screen_(screen), header_(header) {}

    // Directories end with a separator. They and the names are in the order log, debug, performance.
    using Texts = std::array<std::string, 3>;

    // The directories that the settings name, else that of the program. May write lines, so it is called before the hub's lock
    // is taken; so is `usual_names`.
    static Texts find_directories(bool create);
    static Texts usual_names();

    bool create_directories = true;

    void set_directories(const Texts& directories);
    void set_name(Line_Kind kind, std::string_view name);
    // The same for all files that have none.
    void add_names(const Texts& names);

    // Of the file that this kind goes to; empty while its category is off, unless `regardless`.
    std::string directory_for(Line_Kind kind, bool regardless) const;
    std::string name_for(Line_Kind kind, bool regardless) const;

    void put(const Line& line);

    // From now on lines wait, and at the end are written.
    void hold() { holding_ = true; }
    bool holding() const { return holding_; }
    void release();

    // As it stands in the last run's log.
    std::string take_previous_log();

private:
    struct File {
        std::string directory;
        std::string name;
        bool begins = true; // the header block is due
        std::optional<std::chrono::steady_clock::time_point> last_size_check;
    };
    struct HeldLine {
        std::string text;
        Line line; // but for its text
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
    std::array<std::string, 5> Pending_Text_; // by kind: the pieces of a line that has not ended
    bool Log_Written_ = false;                // this run's log has begun
    bool holding_ = false;
    std::vector<HeldLine> Held_File_Lines_;
};

} // namespace cono
