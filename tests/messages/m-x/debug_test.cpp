#include "messages/m-x/debug.h"

#include <gtest/gtest.h>

#include <vector>

#include "process/diagnostics/debug_categories.h"

using m::x::TACTIONCODE;
using namespace m::x::debug;
using enum TACTIONCODE;

namespace {

void switch_category(std::string_view name, bool on) {
    debuginfo::Set_By_Pattern(name, on, true);
    Update_Action_Tracing();
}

} // namespace

TEST(MXDebug, ActionsAreTracedByTheCategoriesThatAreOn) {
    struct {
        std::string_view category;
        std::vector<TACTIONCODE> traced, untraced;
    } const cases[]{
        {"xxxx", {}, {A_ONINIT, A_ONCLICK, A_POSX}},
        {"DBGI.PictScript.GO_Pos", {A_POSX, A_SIZEY, A_ONTIMER, A_ONUSERINPUT}, {A_CLOSEPICTURE, A_ONCLICK}},
        {"DBGI.PictScript.GO_WinCtrl", {A_ONCLICK, A_ONGOTFOCUS, A_ONUSERINPUT}, {A_LINEWIDTH, A_POSX}},
        {"*", {A_ONINIT, A_CLOSEPICTURE, A_REPORTPRINT}, {A_URL, A_PAINTEFFECTS, A_CLOSEROW, static_cast<TACTIONCODE>(9999)}},
    };
    EXPECT_TRUE(Trace_All_Actions);
    Update_Action_Tracing();
    EXPECT_FALSE(Action_Traced(A_ONCLICK));
    for (const auto& [category, traced, untraced] : cases) {
        SCOPED_TRACE(category);
        switch_category(category, true);
        for (const TACTIONCODE action : traced) EXPECT_TRUE(Action_Traced(action)) << enumeration::image(action);
        for (const TACTIONCODE action : untraced) EXPECT_FALSE(Action_Traced(action)) << enumeration::code(action);
        switch_category(category, false);
        EXPECT_FALSE(Action_Traced(A_ONCLICK));
    }
}

TEST(MXDebug, Masks) {
    using namespace m::x;
    struct {
        TACTIONCODE action;
        bool event, kind;
    } const cases[]{{A_ONINIT, false, false},      {A_ONTIMER, true, true},        {A_ONDROP, true, false},
                    {A_CLOSEPICTURE, false, true}, {A_ONMENU_RESULT, false, true}, {A_SETBMPTHEME, false, true}};
    for (const auto& [action, event, kind] : cases) {
        EXPECT_EQ(EVENT_MASK[enumeration::code(action)], event) << enumeration::image(action);
        EXPECT_EQ(KIND_MASK[enumeration::code(action)], kind) << enumeration::image(action);
    }
}
