#include "values/global/events.h"

#include <optional>

#include "base/errors.h"

namespace global {

using enumeration::code;
using enum TEVENTKIND;

namespace {

// Each of the `test_` functions returns nothing if it does not handle the event.

// These events can also occur for invalid values.
std::optional<bool> test_any_value(const TUNIVAL& value, TEVENTKIND event) {
    if (event == TERR) return !value.status.has(TSTATUSBIT::VALID);
    if (event == TCHANGE) return true;
    if (event == SYSPRAL) return value.proc_alarm_type == TPROCALARMTYPE::SYSPRAL;
    if (event == CHANGE) return value.proc_alarm_type == TPROCALARMTYPE::CHANGE;
    if (event >= NOALARM) return code(value.proc_alarm_type) == code(event) - code(NOALARM);
    return std::nullopt;
}

std::optional<bool> test_status(TVALUESTATUS status, TEVENTKIND event) {
    switch (event) {
    case TWEAK: return status.has(TSTATUSBIT::WEAK);
    case TPROCALARM: return status.has(TSTATUSBIT::PROCALARM);
    case TPROCCRITALARM: return status.has(TSTATUSBIT::PROCALARM) && status.has(TSTATUSBIT::ALCRIT);
    case TNOACKPROCALARM: return status.has(TSTATUSBIT::NOACKPALARM);
    case TNOACKCRITPROCALARM: return status.has(TSTATUSBIT::NOACKPALARM) && status.has(TSTATUSBIT::ALCRIT);
    default: return std::nullopt;
    }
}

std::optional<bool> test_limit(TLIMITSTATE limit, TEVENTKIND event) {
    switch (event) {
    case TINLIM: return limit == TLIMITSTATE::INLIMIT;
    case THILIM: return limit == TLIMITSTATE::H_LIMIT;
    case TLOWLIM: return limit == TLIMITSTATE::L_LIMIT;
    case TVHILIM: return limit == TLIMITSTATE::VH_LIMIT;
    case TVLOWLIM: return limit == TLIMITSTATE::VL_LIMIT;
    default: return std::nullopt;
    }
}

// The events from `first` to `last` have the same order as the states.
std::optional<bool> test_state(std::uint8_t state, TEVENTKIND event, TEVENTKIND first, TEVENTKIND last) {
    if (event < first || event > last) return std::nullopt;
    return state == code(event) - code(first);
}

std::optional<bool> test_by_kind(const TUNIVAL& value, TEVENTKIND event) {
    switch (value.kind()) {
    case TUNIVALKIND::BO:
        if (value.code() > code(TBOOLVAL::BOSC)) throw errors::RANGE_ERROR("a Boolean value outside its list");
        if (value.code() == code(TBOOLVAL::BOSC)) return std::nullopt;
        return value.code() == code(TBOOLVAL::BTRUE);
    case TUNIVALKIND::INT:
    case TUNIVALKIND::RE:
    case TUNIVALKIND::TMR: return test_limit(value.limit, event);
    case TUNIVALKIND::ST: return test_state(value.code(), event, TSTON, TSTWAIT);
    case TUNIVALKIND::AL:
        if (event == TVALUE) return value.code() == code(TALARMSTATE::ALARM) || value.code() == code(TALARMSTATE::NOKVIT);
        return test_state(value.code(), event, TNORM, TNOKVIT);
    case TUNIVALKIND::PR: return test_state(value.code(), event, TRUN, TWDERR);
    default: return std::nullopt;
    }
}

} // namespace

EventResult Event_Occurs(const TUNIVAL& value, TEVENTKIND event, bool invert, TVALUESTATUS status) {
    if (!enumeration::is_listed(event)) throw errors::RANGE_ERROR("an event outside its list");
    status.word &= static_cast<std::uint16_t>(~TVALUESTATUS::flags_mask);

    std::optional<bool> occurred = test_any_value(value, event);
    if (!occurred && !value.status.has(TSTATUSBIT::VALID)) return {false, status};
    if (!occurred) occurred = test_status(value.status, event);
    if (!occurred) {
        status.set(TSTATUSBIT::WEAK, value.status.has(TSTATUSBIT::WEAK));
        occurred = test_by_kind(value, event);
    }
    if (!occurred) return {invert && value.kind() != TUNIVALKIND::BO, status};
    status.set(TSTATUSBIT::VALID);
    return {*occurred != invert, status};
}

} // namespace global
