#include "tests/odbc/script.h"

#include <cstdio>

using global::TUNIVAL;

TUNIVAL value(global::TUNIVALKIND kind, double payload) {
    TUNIVAL result(kind);
    if (kind == global::TUNIVALKIND::BO) {
        result.code() = static_cast<std::uint8_t>(payload);
    } else if (kind == global::TUNIVALKIND::INT) {
        result.integer() = static_cast<std::int32_t>(payload);
    } else {
        result.real() = payload;
    }
    result.status = global::TSTATUSBIT::VALID;
    return result;
}

TUNIVAL record_of(const Table& rows) {
    TUNIVAL record(global::TUNIVALKIND::REC);
    if (rows.empty()) return record;
    Rec_Set_Size(record, static_cast<std::int32_t>(rows.size()), static_cast<std::int32_t>(rows.front().size()));
    std::int32_t row = 0;
    for (const Row& values : rows) {
        ++row;
        std::int32_t column = 0;
        for (const TUNIVAL& value : values) Rec_Set_Element(record, value, row, ++column);
    }
    return record;
}

namespace {

std::string shown_value(const TUNIVAL& value) {
    const std::string kind(enumeration::image(value.kind()));
    if (!value.status.has(global::TSTATUSBIT::VALID)) return kind + " null";
    switch (value.kind()) {
    case global::TUNIVALKIND::BO: return kind + " " + std::to_string(value.code());
    case global::TUNIVALKIND::INT: return kind + " " + std::to_string(value.integer());
    case global::TUNIVALKIND::TXT: return kind + " '" + value.text() + "'";
    default: {
        char number[40];
        std::snprintf(number, sizeof number, " %.17g", value.real());
        return kind + number;
    }
    }
}

} // namespace

std::vector<std::string> shown(const TUNIVAL& record) {
    std::vector<std::string> lines;
    for (std::int32_t row = 1; row <= Rec_Rows(record); ++row) {
        std::string line;
        for (const TUNIVAL& value : row_values(record, row)) line += (line.empty() ? "" : ", ") + shown_value(value);
        lines.push_back(line);
    }
    return lines;
}
