// The data of the text container, for the units that load, save and cache its texts.
#pragma once

#include <string>
#include <string_view>

#include "console/texts/text_container.h"
#include "foundation/containers/list_table.h"
#include "foundation/containers/ordered_table.h"
#include "process/locks/locks.h"

namespace textcontainer {

struct CTEXT {
    std::string Key;         // lower case
    std::string Error_Index; // in its text form; empty when the text has none
    std::string Text;
    std::string_view key() const { return Key; }
};

// The texts of one language, in the order in which they were added.
struct CLANGUAGE {
    LANGUAGE Language{};
    table::linlist::TLINTABLE<CTEXT> Texts;
    LANGUAGE key() const { return Language; }
};

struct CSECTION {
    std::string Name; // lower case
    table::tree::TTREE<CLANGUAGE> Languages;
    std::string_view key() const { return Name; }
};

// The section and the key of the text that has an error index.
struct CERRIDX {
    std::string Index;
    std::string Section;
    std::string Key;
    std::string_view key() const { return Index; }
};

struct Contents {
    // Protects all members, and the tables that are filled from them (text_table.h). The thread that holds it can write lines
    // (warnings).
    synchro::TCRITICALSECTION lock{platform::LockPlace::none};

    table::tree::TTREE<CSECTION> sections;
    table::tree::TTREE<CERRIDX> error_indexes;
    std::string current_section;
    LANGUAGE current_language = LANGUAGE::SLOVAK;
    LANGUAGE file_language = LANGUAGE::SLOVAK;
    bool loaded = false; // a language file has been read completely

    // The data of `Next_Text`. If `armed` is set, the next call copies the texts of the section to `walked` and starts with the
    // first one.
    bool armed = true;
    table::linlist::TLINTABLE<CTEXT> walked;
};
Contents& contents();

// Returns the language, or the one that replaces it if this process may not use it.
LANGUAGE spoken(LANGUAGE language);

} // namespace textcontainer
