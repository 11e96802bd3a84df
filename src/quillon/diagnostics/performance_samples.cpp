#include "quillon/diagnostics/performance_samples.h"

#include <algorithm>
#include <cstdint>
#include <exception>
#include <limits>
#include <memory>

#include "process/threads/periodic_actions.h"
#include "quillon/reports/log.h"
#include "quillon/state/queued_request.h"

namespace utility {

namespace {

using sv_system_qlndbperf::CPERF_CONNECTION;
using sv_system_qlndbperf::TLOAD;

std::int32_t clamped_sum(std::int64_t a, std::int64_t b) {
    return static_cast<std::int32_t>(std::min<std::int64_t>(a + b, std::numeric_limits<std::int32_t>::max()));
}

void add(TLOAD& sum, const TLOAD& load) {
    sum.connections = clamped_sum(sum.connections, load.connections);
    sum.queued = clamped_sum(sum.queued, load.queued);
    sum.peak = std::max(sum.peak, load.peak);
}

class CFILL_SV_SYSTEM_QLNDBPERF final : public periodic_actions::CPACTION {
public:
    bool Execute() override {
        if (--countdown_ > 0) return false;
        countdown_ = rounds;
        try {
            sv_system_qlndbperf::Write(Take_Performance_Samples());
        } catch (const std::exception&) { // an exception that leaves this function would end the process
            Log_And_Alarm(no_database, "Performance sampling exception: ");
        }
        return false;
    }

private:
    static constexpr int rounds = 10;
    int countdown_ = rounds;
};

} // namespace

std::vector<CPERF_CONNECTION> Take_Performance_Samples() {
    std::vector<CPERF_CONNECTION> records;
    CPERF_CONNECTION total;
    for (const auto& database : All_Databases()) {
        CPERF_CONNECTION& record = records.emplace_back();
        record.name = database->definition.get()->name();
        for (const WatchedConnection& connection : Connections_Of(*database)) {
            TCONDETAIL& con = *connection.con;
            const TLOAD load{.connections = 1, .queued = con.queue.length(), .peak = con.queue.take_peak()};
            const auto kind = static_cast<std::size_t>(connection.kind);
            add(record.kinds[kind], load);
            add(total.kinds[kind], load);
        }
    }
    records.push_back(total);
    return records;
}

void Start_Performance_Samples() { periodic_actions::Add(std::make_unique<CFILL_SV_SYSTEM_QLNDBPERF>()); }

} // namespace utility
