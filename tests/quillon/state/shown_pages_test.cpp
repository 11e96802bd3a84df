// Which row an edit means, by the time at which it has arrived.
#include <gtest/gtest.h>

#include "quillon/state/browser_state.h"

using Place = std::optional<std::int32_t>;

TEST(ShownPages, FindTheRowOfTheReplacedPage) {
    utility::ShownPages pages; // of three rows
    EXPECT_EQ(pages.present_place(3, 1), Place(3));
    pages.replace({{2, 3, 0}});
    EXPECT_EQ(pages.present_place(2, 5), Place(3)) << "the new page was not sent yet";
    pages.note_sent(10, 12);
    pages.replace({{3, 0, 1}});
    pages.note_sent(20, 22);
    struct Case {
        std::int32_t row;
        std::int64_t arrival;
        std::int32_t place;
    };
    // The rows of the first page are now at 0, 1 and 0, those of the second one at 3, 0 and 1.
    for (const auto& [row, arrival, place] : {Case{1, 9, 0},
                                              {2, 9, 1},
                                              {3, 9, 0},
                                              {4, 9, 0},
                                              {0, 9, 0},
                                              {1, 12, 3},
                                              {2, 19, 0},
                                              {3, 19, 1},
                                              {1, 22, 1},
                                              {4, 22, 4}}) {
        EXPECT_EQ(pages.present_place(row, arrival), Place(place)) << row << " at " << arrival;
    }
    // While a page is sent, nobody knows whether its client already sees it.
    EXPECT_EQ(pages.present_place(1, 11), Place(0));
    EXPECT_EQ(pages.present_place(3, 21), Place(0));
    for (int refresh = 0; refresh < 10; ++refresh) pages.replace({{1, 2, 3}});
    EXPECT_EQ(pages.present_place(2, 9), Place()) << "the number of pages is limited";

    pages.replace(std::nullopt);
    pages.note_sent(40, 42);
    EXPECT_EQ(pages.present_place(1, 39), Place());
    EXPECT_EQ(pages.present_place(1, 41), Place());
    EXPECT_EQ(pages.present_place(1, 42), Place(1));

    pages = utility::ShownPages(50);
    EXPECT_EQ(pages.present_place(1, 49), Place()) << "sent before the command, which has overtaken it";
    EXPECT_EQ(pages.present_place(1, 50), Place(1));
}
