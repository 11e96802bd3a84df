#include "quillon/reports/durations.h"

#include <algorithm>
#include <exception>
#include <numeric>
#include <vector>

#include "foundation/clocks/elapsed_time.h"
#include "foundation/text/numbers/image.h"
#include "process/diagnostics/assertions.h"
#include "quillon/reports/log.h"
#include "values/nrcalendar/pictures.h"

namespace utility {

using nrcalendar::Interval_Image;

namespace {

// --- one request

bool is_exceeded(const TDURATIONLIMIT& limit, double seconds, const TCONDETAIL& con) {
    return limit.seconds > 0 && seconds > limit.seconds && (con.auto_commit || !limit.only_outside_transactions);
}

void log_slow_request(const TCONDETAIL& con, const TMSGQUEUEEL& request, const TREQUESTINFO& info, double execution,
                      double total) {
    const auto description = [&] {
        return Interval_Image(execution, "hh:mi:ss.mss ") + Describe_Request(*request.message, info);
    };
    if (is_exceeded(con.database->total_limit, total, con)) {
        Log_Request_Error(con,
                          "Query total duration " + Interval_Image(total, "hh:mi:ss.mss") + ", execution " + description());
    } else if (is_exceeded(con.database->execution_limit, execution, con)) {
        Log_Request_Error(con, "Query execution duration " + description());
    }
}

std::shared_ptr<TTABLEDETAIL> table_of(const TMSGQUEUEEL& request, const TREQUESTINFO& info) {
    if (request.table || !info.handle) return request.table;
    return info.handle->table;
}

// --- the listing

constexpr std::string_view long_mask = "ddd hh:mi:ss.mss";

void print_line(TREQUESTKIND kind, const TOPSTATIST& record) {
    Listing_Line(" Operation " + std::string(enumeration::image(kind)) + " executions" + number::image(record.executions) +
                 " total duration " + Interval_Image(record.total, long_mask) + ", average " +
                 Interval_Image(record.total / static_cast<double>(record.executions), long_mask) + ", maximum " +
                 Interval_Image(record.longest, long_mask) + " by " + record.slowest);
}

void print(std::string_view what, std::string_view name, const RequestStatistics& statistics) {
    const auto records = statistics.get();
    const auto is_used = [](const TOPSTATIST& record) { return record.executions > 0; };
    if (std::ranges::none_of(records, is_used)) return;
    const double total = std::accumulate(records.begin(), records.end(), 0.0,
                                         [](double sum, const TOPSTATIST& record) { return sum + record.total; });
    Listing_Line("->" + std::string(what) + " " + std::string(name) + " total time " + Interval_Image(total, long_mask));
    for (std::size_t kind = 0; kind < records.size(); ++kind) {
        if (is_used(records[kind])) print_line(static_cast<TREQUESTKIND>(kind), records[kind]);
    }
}

void print_tables(std::uint32_t database_id) {
    std::vector<std::shared_ptr<TTABLEDETAIL>> all;
    tables().Iterate([&](const CDBTABLEOBJ& element) { all.push_back(element.Det); });
    for (const auto& table : all) {
        const auto definition = table->definition.get();
        if (definition->database_id() == database_id) print("Table", definition->name(), table->statistics);
    }
}

} // namespace

void Log_Query_Duration(TCONDETAIL& con, const TMSGQUEUEEL& request, const TREQUESTINFO& info, std::int64_t start) {
    try {
        const double execution = rt_util::Seconds_Since(start);
        const double total = rt_util::Seconds_Since(request.arrival);
        con.database->statistics.Record_Duration(request.kind, execution, con.comment);
        if (enumeration::code(request.kind) < table_request_kinds) {
            if (const auto table = table_of(request, info)) {
                table->statistics.Record_Duration(request.kind, execution, con.comment);
            }
        }
        log_slow_request(con, request, info, execution, total);
    } catch (const std::exception&) {
        Log_Request_Error(con, "Query duration - exception " + assertutils::information(assertutils::occurrence()));
    }
}

bool Time_Statistics(std::string_view databases_wanted, bool is_detailed) {
    const auto chosen = Choose_Databases(databases_wanted, "statistics of");
    Listing_Line(listing_separator);
    for (const auto& database : chosen) {
        print("Db", database->definition.get()->name(), database->statistics);
        if (is_detailed) print_tables(database->id);
    }
    if (chosen.empty()) Listing_Line("No matching databases found.");
    Listing_Line(listing_separator);
    return !chosen.empty();
}

} // namespace utility
