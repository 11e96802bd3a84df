// Operations on records: values of kind `REC`, whose elements stand row by row in one array.
//
// Rows and columns count from 1. Elements behind the last whole row belong to no row. ARRAY_TYPE_ERROR refuses a value that is
// no record, ARRAY_INDEX_ERROR a row, column or size outside its range; the record is then unchanged. An element that is itself
// an array or a record leaves only its header, in a `NAN` element.
#pragma once

#include <cstdint>
#include <vector>

#include "values/global/value.h"

namespace global {

// --- size

std::int32_t Rec_Rows(const TUNIVAL& record);
std::int32_t Rec_Columns(const TUNIVAL& record);

// Makes the record valid, with `NAN` elements only, or empty with so many columns. Its word stays.
void Rec_Set_Size(TUNIVAL& record, std::int32_t rows, std::int32_t columns);
void Rec_Reset(TUNIVAL& record, std::int32_t columns);

// Keeps the first rows.
void Rec_Set_Rows(TUNIVAL& record, std::int32_t rows);

// --- elements and rows

TUNIVAL Rec_Get_Element(const TUNIVAL& record, std::int32_t row, std::int32_t column);
void Rec_Set_Element(TUNIVAL& record, TUNIVAL element, std::int32_t row, std::int32_t column);

// The row as a record of its own, stamped with the current time; the record itself when it has no other row.
TUNIVAL Rec_Get_Row(const TUNIVAL& record, std::int32_t row);

// Puts the first row of `source` in the place of a row. When both records are that one row, the target becomes the source.
void Rec_Set_Row(TUNIVAL& target, const TUNIVAL& source, std::int32_t row);

// --- many elements at once; none from a value that is no record, or for a row or column that it does not have

std::vector<TUNIVAL> row_values(const TUNIVAL& record, std::int32_t row);
std::vector<TUNIVAL> column_values(const TUNIVAL& record, std::int32_t column);
std::vector<TUNIVAL> column_values(const TUNIVAL& record, std::int32_t column, std::int32_t first_row, std::int32_t last_row);

// Every element in order; an empty record is an ARRAY_INDEX_ERROR.
std::vector<TUNIVAL> all_values(const TUNIVAL& record);

} // namespace global
