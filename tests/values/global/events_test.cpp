#include "values/global/events.h"

#include <gtest/gtest.h>

using namespace global;
using enum TEVENTKIND;

namespace {

constexpr std::uint16_t valid = 1, process_alarm = 2, weak = 16, critical = 512;

TUNIVAL value(TUNIVALKIND kind, std::uint16_t status, std::uint8_t code = 0) {
    TUNIVAL made(kind);
    made.status = TVALUESTATUS(status);
    made.limit = TLIMITSTATE::H_LIMIT;
    made.proc_alarm_type = TPROCALARMTYPE::CHANGE;
    if (std::holds_alternative<std::uint8_t>(made.payload())) made.code() = code;
    return made;
}

} // namespace

TEST(Events, OccurByStatusLimitAndPayload) {
    using K = TUNIVALKIND;
    const struct {
        TUNIVAL value;
        TEVENTKIND event;
        bool occurs, occurs_inverted;
        std::uint16_t bits;
    } cases[] = {
        {value(K::INT, weak), TERR, true, false, valid},
        {value(K::INT, 0), TCHANGE, true, false, valid},
        {value(K::INT, 0), CHANGE, true, false, valid},
        {value(K::INT, 0), SYSPRAL, false, true, valid},
        {value(K::INT, 0), ERRWRITECMD, false, true, valid},
        {value(K::AL, weak, 1), TALARM, false, false, 0},
        {value(K::TXT, valid | weak), TWEAK, true, false, valid},
        {value(K::TXT, valid | process_alarm), TPROCCRITALARM, false, true, valid},
        {value(K::TXT, valid | process_alarm | critical), TPROCCRITALARM, true, false, valid},
        {value(K::INT, valid | weak), THILIM, true, false, valid | weak},
        {value(K::TMR, valid), TVHILIM, false, true, valid},
        {value(K::TMA, valid | weak), THILIM, false, true, weak},
        {value(K::BO, valid, 1), TRUN, true, false, valid},
        {value(K::BO, valid | weak, 2), TVALUE, false, false, weak},
        {value(K::ST, valid, 5), TSTWAIT, true, false, valid},
        {value(K::ST, valid, 6), TRUN, false, true, 0},
        {value(K::AL, valid, 5), TVALUE, true, false, valid},
        {value(K::AL, valid, 2), TKVIT, true, false, valid},
        {value(K::PR, valid, 3), TWDERR, true, false, valid},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        const EventResult result = Event_Occurs(c.value, c.event, false, TVALUESTATUS(0xAFFF));
        EXPECT_EQ(result.occurred, c.occurs);
        EXPECT_EQ(result.status.word, 0xA800 | c.bits);
        EXPECT_EQ(Event_Occurs(c.value, c.event, true, {}).occurred, c.occurs_inverted);
    }
    EXPECT_THROW(Event_Occurs({}, TEVENTKIND{58}, false, {}), errors::RANGE_ERROR);
    EXPECT_THROW(Event_Occurs(value(K::BO, valid, 3), TVALUE, false, {}), errors::RANGE_ERROR);
}
