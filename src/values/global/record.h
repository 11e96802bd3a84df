// Operations on records: values of kind `REC`. One array contains the elements of a record, row by row.
//
// The numbers of rows and columns start at 1. Elements after the last complete row belong to no row. The operations throw
// ARRAY_TYPE_ERROR if the value is not a record, and ARRAY_INDEX_ERROR for an invalid row, column or size; the record is then
// unchanged. If an array or a record is stored as an element, only its header is kept, in a `NAN` element.
#pragma once

#include <cstdint>
#include <vector>

#include "values/global/value.h"

namespace global {

// --- size

std::int32_t Rec_Rows(const TUNIVAL& record);
std::int32_t Rec_Columns(const TUNIVAL& record);

// Both make the record valid and keep its `word`. `Rec_Set_Size` fills it with `NAN` elements, `Rec_Reset` makes it empty.
void Rec_Set_Size(TUNIVAL& record, std::int32_t rows, std::int32_t columns);
void Rec_Reset(TUNIVAL& record, std::int32_t columns);

// Changes the number of rows, and keeps the contents of the first ones.
void Rec_Set_Rows(TUNIVAL& record, std::int32_t rows);

// --- elements and rows

TUNIVAL Rec_Get_Element(const TUNIVAL& record, std::int32_t row, std::int32_t column);
void Rec_Set_Element(TUNIVAL& record, TUNIVAL element, std::int32_t row, std::int32_t column);

// Returns the row as a new record with the current time. If the record has only this row, returns the record itself.
TUNIVAL Rec_Get_Row(const TUNIVAL& record, std::int32_t row);

// Replaces a row with the first row of `source`. If both records have only one row, the whole target becomes a copy of the
// source.
void Rec_Set_Row(TUNIVAL& target, const TUNIVAL& source, std::int32_t row);

// --- many elements at once; the result is empty if the value is not a record or does not have the row or column

std::vector<TUNIVAL> row_values(const TUNIVAL& record, std::int32_t row);
std::vector<TUNIVAL> column_values(const TUNIVAL& record, std::int32_t column);
std::vector<TUNIVAL> column_values(const TUNIVAL& record, std::int32_t column, std::int32_t first_row, std::int32_t last_row);

// All elements in their order. Throws ARRAY_INDEX_ERROR if the record is empty.
std::vector<TUNIVAL> all_values(const TUNIVAL& record);

} // namespace global
