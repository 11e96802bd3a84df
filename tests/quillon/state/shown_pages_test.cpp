// Which row an edit means, by the time at which it has arrived.
#include <gtest/gtest.h>

#include <atomic>
#include <memory>

#include "quillon/state/browser_state.h"

namespace {

using Place = std::optional<std::int32_t>;
using Time = std::shared_ptr<std::atomic<std::int64_t>>;

Time at(std::int64_t milliseconds) { return std::make_shared<std::atomic<std::int64_t>>(milliseconds * 1'000'000); }

struct PagesOfABrowser : testing::Test {
    utility::ShownPages pages; // the first one has three rows

    Place place(std::int32_t row, std::int64_t milliseconds) const {
        return pages.present_place(row, milliseconds * 1'000'000);
    }
};

} // namespace

TEST_F(PagesOfABrowser, FindTheRowOfTheReplacedPage) {
    EXPECT_EQ(place(3, 1), Place(3));
    pages.replace({{2, 3, 0}});
    EXPECT_EQ(place(2, 500), Place(3)) << "the new page was not sent yet";
    pages.note_sent(at(1000), at(1020));
    pages.replace({{3, 0, 1}});
    pages.note_sent(at(2000), at(2020));
    struct Case {
        std::int32_t row;
        std::int64_t arrival;
        std::int32_t place;
    };
    // The rows of the first page are now at 0, 1 and 0, those of the second one at 3, 0 and 1.
    for (const auto& [row, arrival, expected] : {Case{1, 999, 0},
                                                 {2, 999, 1},
                                                 {3, 999, 0},
                                                 {4, 999, 0},
                                                 {0, 999, 0},
                                                 {1, 1170, 3},
                                                 {2, 1999, 0},
                                                 {3, 1999, 1},
                                                 {1, 2170, 1},
                                                 {4, 2170, 4}}) {
        EXPECT_EQ(place(row, arrival), Place(expected)) << row << " at " << arrival;
    }
    // While a page is on its way, nobody knows whether its client already sees it.
    for (const std::int64_t arrival : {1000, 1169}) EXPECT_EQ(place(1, arrival), Place(0));
    for (const std::int64_t arrival : {2000, 2169}) EXPECT_EQ(place(3, arrival), Place(0));

    pages.replace(std::nullopt);
    pages.note_sent(at(4000), at(4020));
    EXPECT_EQ(place(1, 3999), Place());
    EXPECT_EQ(place(1, 4169), Place());
    EXPECT_EQ(place(1, 4170), Place(1));

    pages = utility::ShownPages(5'000'000'000);
    EXPECT_EQ(place(1, 4999), Place()) << "sent before the command, which has overtaken it";
    EXPECT_EQ(place(1, 5000), Place(1));
}

TEST_F(PagesOfABrowser, CanWaitForTheNetwork) {
    const Time first = at(0), second = at(0);
    *first = *second = client::not_yet;
    pages.replace({{2, 3, 4}});
    pages.note_sent(first, first);
    pages.replace({{2, 3, 4, 5}});
    pages.note_sent(second, second);
    EXPECT_EQ(place(1, 9000), Place(3));
    *first = 1'000'000'000;
    EXPECT_EQ(place(1, 999), Place(3));
    EXPECT_EQ(place(1, 9000), Place(2));
    *second = 2'000'000'000;
    EXPECT_EQ(place(1, 9000), Place(1));
}

TEST_F(PagesOfABrowser, AreOnlyDistinguishedIfTheirRowsHaveOtherPlaces) {
    for (int refresh = 0; refresh < 1000; ++refresh) {
        pages.replace({{1, 2, 3}});
        pages.note_sent(at(1000 + refresh), at(1000 + refresh));
    }
    for (const std::int64_t arrival : {1, 1000, 2000}) EXPECT_EQ(place(2, arrival), Place(2));
    pages.replace({{2, 1, 3}});
    pages.note_sent(at(3000), at(3000));
    EXPECT_EQ(place(2, 1), Place(1));
    EXPECT_EQ(place(3, 3100), Place(3));
    pages.replace(std::vector<std::int32_t>()); // the rows of this page cannot be found any more
    EXPECT_EQ(place(3, 3500), Place(0));
    for (int refresh = 0; refresh < 1000; ++refresh) pages.replace({{3, 2, 1}});
    EXPECT_EQ(place(2, 2999), Place()) << "the number of pages is limited";
}
