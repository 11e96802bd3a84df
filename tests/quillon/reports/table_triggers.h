// Table triggers without a kernel. The log lines show which notices they would get.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "base/enumeration.h"
#include "client/dispatch/message_queue.h"
#include "client/transactions/transaction_store.h"
#include "quillon/reports/calltabtrigger.h"
#include "tests/support/written_lines.h"

class TableTriggers {
public:
    using Notices = std::vector<std::pair<std::uint32_t, calltabtrigger::TTABOPERATION>>;

    explicit TableTriggers(std::initializer_list<std::uint32_t> tables) {
        transstore::data::Set_pgTransStoreData(store_);
        for (const std::uint32_t table : tables) {
            m::registertabtrigger::CREGISTERTABTRIGGER registration;
            transstore::data::Set_Trans(registration.header, {transstore::BEGIN, table});
            registration.tableId = table;
            calltabtrigger::Register_Tab_Trigger({}, registration);
        }
    }
    ~TableTriggers() {
        for (const auto& entry : store_->Entries(false)) {
            store_
                ->Receiver({transstore::data::Make_Abort(transstore::BEGIN, entry.Number, true).header.transKind, entry.Number})
                ->Trans_Ended();
        }
        transstore::data::Set_pgTransStoreData(nullptr);
    }
    TableTriggers(const TableTriggers&) = delete;
    TableTriggers& operator=(const TableTriggers&) = delete;

    // The notices since the lines were last taken.
    static Notices noticed() {
        Notices notices;
        for (const std::string& line : WrittenLines::take()) {
            for (const auto operation : enumeration::values<calltabtrigger::TTABOPERATION>()) {
                const std::string start =
                    "D CallTabTrigger: " + std::string(enumeration::image(operation)) + " executed for table HOBJ =";
                if (line.starts_with(start)) notices.emplace_back(std::stoul(line.substr(start.size())), operation);
            }
        }
        return notices;
    }

private:
    const std::shared_ptr<transstore::data::TTRANSSTOREDATA> store_ =
        std::make_shared<transstore::data::TTRANSSTOREDATA>(std::make_shared<client::TMPQW_CLIENT>());
};
