#include "values/global/events.h"

#include <gtest/gtest.h>

using namespace global;
using enum TEVENTKIND;

namespace {

constexpr std::uint16_t valid_bit = 1, process_alarm_bit = 2, weak_bit = 16, critical_bit = 512;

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
        {value(K::INT, weak_bit), TERR, true, false, valid_bit},
        {value(K::INT, 0), TCHANGE, true, false, valid_bit},
        {value(K::INT, 0), CHANGE, true, false, valid_bit},
        {value(K::INT, 0), SYSPRAL, false, true, valid_bit},
        {value(K::INT, 0), ERRWRITECMD, false, true, valid_bit},
        {value(K::AL, weak_bit, 1), TALARM, false, false, 0},
        {value(K::TXT, valid_bit | weak_bit), TWEAK, true, false, valid_bit},
        {value(K::TXT, valid_bit | process_alarm_bit), TPROCCRITALARM, false, true, valid_bit},
        {value(K::TXT, valid_bit | process_alarm_bit | critical_bit), TPROCCRITALARM, true, false, valid_bit},
        {value(K::INT, valid_bit | weak_bit), THILIM, true, false, valid_bit | weak_bit},
        {value(K::TMR, valid_bit), TVHILIM, false, true, valid_bit},
        {value(K::TMA, valid_bit | weak_bit), THILIM, false, true, weak_bit},
        {value(K::BO, valid_bit, 1), TRUN, true, false, valid_bit},
        {value(K::BO, valid_bit | weak_bit, 2), TVALUE, false, false, weak_bit},
        {value(K::ST, valid_bit, 5), TSTWAIT, true, false, valid_bit},
        {value(K::ST, valid_bit, 6), TRUN, false, true, 0},
        {value(K::AL, valid_bit, 5), TVALUE, true, false, valid_bit},
        {value(K::AL, valid_bit, 2), TKVIT, true, false, valid_bit},
        {value(K::PR, valid_bit, 3), TWDERR, true, false, valid_bit},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        const EventResult result = Event_Occurs(c.value, c.event, false, TVALUESTATUS(0xAFFF));
        EXPECT_EQ(result.occurred, c.occurs);
        EXPECT_EQ(result.status.word, 0xA800 | c.bits);
        EXPECT_EQ(Event_Occurs(c.value, c.event, true, {}).occurred, c.occurs_inverted);
    }
    EXPECT_THROW(Event_Occurs({}, TEVENTKIND{58}, false, {}), errors::RANGE_ERROR);
    EXPECT_THROW(Event_Occurs(value(K::BO, valid_bit, 3), TVALUE, false, {}), errors::RANGE_ERROR);
}
