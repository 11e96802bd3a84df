#include "messages/m-x/debug.h"

#include <bitset>
#include <string_view>

#include "process/diagnostics/debug_categories.h"

namespace m::x::debug {

namespace {

using Groups = std::bitset<65>;

struct Range {
    std::size_t first, last;
};
Groups groups(std::initializer_list<Range> ranges) {
    Groups set;
    for (const Range& range : ranges)
        for (std::size_t group = range.first; group <= range.last; ++group) set.set(group);
    return set;
}

struct Category {
    std::string_view name;
    Groups groups;
};
const std::array<Category, 14>& categories() {
    static const std::array<Category, 14> all{{
        {"xxxx", {}},
        {"DBGI.PictScript.GO_Pos", groups({{2, 2}})},
        {"DBGI.PictScript.GO_Clasic", groups({{1, 1}, {3, 22}})},
        {"DBGI.PictScript.GO_WinCtrl", groups({{1, 1}, {23, 32}})},
        {"DBGI.PictScript.GO_Report", groups({{44, 44}})},
        {"DBGI.PictScript.GO_Browser", groups({{43, 43}})},
        {"DBGI.PictScript.GO_Graph", groups({{45, 45}, {47, 47}})},
        {"DBGI.PictScript.GO_Picture", groups({{46, 46}})},
        {"DBGI.PictScript.Pict_Window", groups({{61, 61}})},
        {"DBGI.PictScript.Pict_Menu", groups({{62, 62}})},
        {"DBGI.PictScript.Pict_Others", groups({{63, 63}})},
        {"DBGI.PictScript.ScriptControls", groups({{59, 59}})},
        {"DBGI.PictScript.EntryInfo", groups({{60, 60}})},
        {"DBGI.Debugger.TARVO", groups({{58, 58}})},
    }};
    return all;
}

// Returns the groups of an action. An action that is not listed here belongs to no group.
Groups action_groups(TACTIONCODE action) {
    using enum TACTIONCODE;
    switch (action) {
    case A_ONINIT: return groups({{59, 59}});
    case A_ONCLOSE: return groups({{60, 60}, {63, 63}});
    case A_ONTIMER: return groups({{2, 2}, {60, 60}});
    case A_ONCLICK: return groups({{3, 58}, {60, 60}});
    case A_ONUSERINPUT: return groups({{1, 2}});
    case A_CLOSEPICTURE: return groups({{61, 61}});
    case A_POSX:
    case A_POSY:
    case A_SIZEX:
    case A_SIZEY: return groups({{2, 2}});
    case A_REPORTPRINT: return groups({{44, 44}});
    case A_SETDIATRENDINFO: return groups({{45, 45}, {47, 47}});
    case A_ONGOTFOCUS: return groups({{23, 32}, {43, 43}, {60, 60}});
    case A_LINEWIDTH: return groups({{3, 21}});
    case A_ONDYNAMGRAPH: return groups({{0, 0}, {60, 60}});
    case A_PAINTEFFECTS: return groups({{0, 0}});
    case A_URL: return groups({{57, 57}});
    default: return {};
    }
}

constinit std::array<std::atomic<bool>, std::tuple_size_v<ActionMask>> traced{};

std::array<std::int32_t, 14> register_categories() {
    std::array<std::int32_t, 14> indexes{};
    for (std::size_t i = 0; i < indexes.size(); ++i) indexes[i] = debuginfo::Register(categories()[i].name);
    return indexes;
}

} // namespace

bool Action_Traced(TACTIONCODE action) {
    const std::size_t code = enumeration::code(action);
    return code < traced.size() && traced[code];
}

void Update_Action_Tracing() {
    static const std::array<std::int32_t, 14> indexes = register_categories();
    Groups covered;
    for (std::size_t i = 0; i < indexes.size(); ++i)
        if (debuginfo::Is_On(indexes[i])) covered |= categories()[i].groups;
    for (std::size_t code = 0; code < traced.size(); ++code)
        traced[code] = (action_groups(static_cast<TACTIONCODE>(code)) & covered).any();
}

} // namespace m::x::debug
