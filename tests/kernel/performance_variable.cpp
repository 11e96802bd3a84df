#include "tests/kernel/performance_variable.h"

#include <string_view>
#include <utility>

#include "messages/m-o/notices.h"
#include "messages/m-o/values.h"
#include "tests/kernel/rows_text.h"
#include "values/global/record.h"

namespace stand_in {

using global::TUNIVALKIND;

void PerformanceVariable::define(const std::vector<std::string>& row_names) {
    std::string text;
    for (const std::string& name : row_names) text += (text.empty() ? "('" : ", ('") + name + "', 0, 0, 0, 0, 0, 0, 0, 0, 0)";
    define(next_rows(text));
}

void PerformanceVariable::define(global::TUNIVAL value) {
    const std::scoped_lock guard(lock_);
    value_ = std::move(value);
}

std::vector<std::string> PerformanceVariable::rows() const {
    const std::scoped_lock guard(lock_);
    std::vector<std::string> result;
    for (const auto& cells : cells_of(value_)) {
        std::string& row = result.emplace_back(cells.front());
        for (std::size_t column = 1; column < cells.size(); ++column) row += "|" + cells[column];
    }
    return result;
}

std::unique_ptr<m::CMESSAGE> PerformanceVariable::answer(const m::CMESSAGE& message) {
    if (const auto* const cell = dynamic_cast<const m::o::RISNV*>(&message); cell && cell->id == id) {
        const std::scoped_lock guard(lock_);
        global::Rec_Set_Element(value_, cell->value, cell->Row, cell->Col);
        auto changed = std::make_unique<m::o::RINV>();
        changed->id = id;
        changed->value = cell->value;
        changed->first_index = cell->Row;
        changed->second_index = cell->Col;
        return changed;
    }
    const auto* const opening = dynamic_cast<const m::o::COBJOPENSTD*>(&message);
    if (!opening || std::string_view(opening->object_name) != "SV._System_QLNDbPerf") return nullptr;
    const std::scoped_lock guard(lock_);
    if (value_.kind() == TUNIVALKIND::NAN_) {
        auto refusal = std::make_unique<m::o::CERRCODERESP>();
        refusal->header = message.header;
        refusal->Error = mess32::TRESULTCODE::OBJECT_NOT_FOUND;
        return refusal;
    }
    auto opened = std::make_unique<m::o::COBJOPENRESP>();
    opened->header = message.header;
    opened->object.object_id = id;
    opened->object.value = value_;
    return opened;
}

} // namespace stand_in
