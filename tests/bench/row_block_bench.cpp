// Measures how fast a record is put into an answer: copying the record, and building its row block. The record has 1,024 rows
// and 20 columns, and a third of the cells are texts. The time of a copy must not depend on the size. The limits for the block
// are 2 ms to build it and 4 ms to read it back.
#include <chrono>
#include <cstdio>

#include "values/global/record.h"
#include "values/global/row_blocks.h"

namespace {

using namespace global;

TUNIVAL record_of(std::int32_t rows, std::int32_t columns) {
    TUNIVAL record(TUNIVALKIND::REC);
    Rec_Set_Size(record, rows, columns);
    for (std::int32_t row = 1; row <= rows; ++row) {
        for (std::int32_t column = 1; column <= columns; ++column) {
            TUNIVAL cell;
            switch (column % 3) {
            case 0: cell = TUNIVAL(TUNIVALKIND::TXT, "a text of some length, row " + std::to_string(row)); break;
            case 1: cell = TUNIVAL(TUNIVALKIND::INT, row); break;
            default: cell = TUNIVAL(TUNIVALKIND::RE, row * 0.5); break;
            }
            cell.status = TSTATUSBIT::VALID;
            Rec_Set_Element(record, std::move(cell), row, column);
        }
    }
    return record;
}

// The time of one call in microseconds, from the best of several rounds.
template <class Work>
double microseconds(int calls, Work work) {
    double best = 1e9;
    for (int round = 0; round < 20; ++round) {
        const auto start = std::chrono::steady_clock::now();
        for (int call = 0; call < calls; ++call) work();
        const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
        best = std::min(best, time.count() / calls);
    }
    return best;
}

} // namespace

int main() {
    for (const std::int32_t cells : {1, 1'000'000}) {
        const TUNIVAL record = record_of(cells, 1);
        std::int64_t copied = 0;
        const double time = microseconds(100'000, [&] { copied += TUNIVAL(record).record().columns; });
        std::printf("copy of a record with %7d cells: %7.1f ns (%lld)\n", cells, time * 1000, static_cast<long long>(copied));
    }
    std::printf("1,024 rows by 20 columns: filled in %.2f ms\n", microseconds(1, [] { record_of(1024, 20); }) / 1000);
    const TUNIVAL record = record_of(1024, 20);
    const auto block = qln::CBLOB_DBVAL::Set_Value(record);
    std::printf("row block of %zu bytes: built in %.2f ms, read back in %.2f ms\n", block.size(),
                microseconds(1, [&] { qln::CBLOB_DBVAL::Set_Value(record); }) / 1000,
                microseconds(1, [&] { block.Get_Value(); }) / 1000);
}
