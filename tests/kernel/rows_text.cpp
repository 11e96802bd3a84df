#include "tests/kernel/rows_text.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>

#include "values/global/record.h"
#include "values/nrcalendar/parsing.h"
#include "values/nrcalendar/pictures.h"

namespace stand_in {

using global::TUNIVAL;
using global::TUNIVALKIND;

namespace {

constexpr std::string_view time_picture = "rrrr-mm-dd hh:mi:ss.mss";

struct Word {
    std::string text;
    bool quoted = false;

    bool is_null() const { return !quoted && text == "NULL"; }
};

// --- from text

class Reader {
public:
    explicit Reader(std::string_view text) : text_(text) {}

    std::vector<std::vector<Word>> rows() {
        std::vector<std::vector<Word>> result;
        do {
            expect('(');
            std::vector<Word>& row = result.emplace_back();
            do row.push_back(word());
            while (skip(','));
            expect(')');
        } while (skip(','));
        if (skip('(')) throw std::runtime_error("a comma is missing between two rows: " + std::string(text_));
        return result;
    }
    std::string_view rest() const { return text_.substr(at_); }

private:
    Word word() {
        if (skip('\'')) return {quoted(), true};
        const std::size_t begin = at_;
        at_ = std::min(text_.find_first_of(",)", at_), text_.size());
        return {std::string(text_.substr(begin, at_ - begin))};
    }
    // Reads up to the closing quote. Two quotes in the text stand for one.
    std::string quoted() {
        std::string result;
        for (;; ++at_) {
            if (at_ == text_.size()) fail();
            if (text_[at_] == '\'' && (++at_ == text_.size() || text_[at_] != '\'')) return result;
            result += text_[at_];
        }
    }
    bool skip(char wanted) {
        at_ = std::min(text_.find_first_not_of(' ', at_), text_.size());
        if (at_ == text_.size() || text_[at_] != wanted) return false;
        ++at_;
        return true;
    }
    void expect(char wanted) {
        if (!skip(wanted)) fail();
    }
    [[noreturn]] void fail() const { throw std::runtime_error("no rows: " + std::string(text_)); }

    std::string_view text_;
    std::size_t at_ = 0;
};

TUNIVALKIND looks_like(const Word& word) {
    if (word.quoted || word.is_null()) return TUNIVALKIND::TXT;
    if (word.text == "true" || word.text == "false") return TUNIVALKIND::BO;
    if (word.text.find(':') != std::string::npos) return TUNIVALKIND::TMA;
    return word.text.find('.') == std::string::npos ? TUNIVALKIND::INT : TUNIVALKIND::RE;
}

TUNIVAL value_of(const Word& word, TUNIVALKIND kind) {
    TUNIVAL value(kind);
    if (word.is_null()) return value;
    value.status = global::TSTATUSBIT::VALID;
    switch (kind) {
    case TUNIVALKIND::BO: value.code() = word.text == "true"; break;
    case TUNIVALKIND::INT: value.integer() = std::stoi(word.text); break;
    case TUNIVALKIND::TMA: value.real() = nrcalendar::Value(word.text, time_picture, nrcalendar::Local_Offset()); break;
    case TUNIVALKIND::TXT: value.text() = word.text; break;
    default: value.real() = std::stod(word.text); break;
    }
    return value;
}

// --- to text

std::string image(double number) {
    char digits[32];
    return {digits, std::to_chars(digits, digits + sizeof digits, number).ptr};
}

std::string image(const TUNIVAL& value) {
    if (!value.status.has(global::TSTATUSBIT::VALID)) return "NULL";
    switch (value.kind()) {
    case TUNIVALKIND::BO: return value.code() == 0 ? "false" : "true";
    case TUNIVALKIND::INT: return std::to_string(value.integer());
    case TUNIVALKIND::TMA: return nrcalendar::Image(value.real(), time_picture, nrcalendar::Local_Offset());
    case TUNIVALKIND::TXT: return value.text();
    default: return image(value.real());
    }
}

} // namespace

TUNIVAL next_rows(std::string& text, std::span<const TUNIVALKIND> kinds) {
    Reader reader(text);
    const std::vector<std::vector<Word>> rows = reader.rows();
    text = std::string(reader.rest());
    const std::size_t columns = kinds.empty() ? rows.front().size() : kinds.size();
    TUNIVAL record(TUNIVALKIND::REC);
    Rec_Set_Size(record, static_cast<std::int32_t>(rows.size()), static_cast<std::int32_t>(columns));
    for (std::size_t row = 0; row < rows.size(); ++row) {
        for (std::size_t column = 0; column < columns; ++column) {
            const Word word = column < rows[row].size() ? rows[row][column] : Word{"NULL"};
            Rec_Set_Element(record, value_of(word, kinds.empty() ? looks_like(word) : kinds[column]),
                            static_cast<std::int32_t>(row + 1), static_cast<std::int32_t>(column + 1));
        }
    }
    return record;
}

std::vector<std::vector<std::string>> cells_of(const TUNIVAL& record) {
    std::vector<std::vector<std::string>> rows;
    for (std::int32_t row = 1; row <= global::Rec_Rows(record); ++row) {
        std::vector<std::string>& cells = rows.emplace_back();
        for (const TUNIVAL& value : global::row_values(record, row)) cells.push_back(image(value));
    }
    return rows;
}

} // namespace stand_in
