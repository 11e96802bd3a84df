// What the SQL layer needs from its callers, for tests: a connection, a worker context that can repair it, and a receiver for
// the layer's reports.
#pragma once

#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "messages/m-log/log.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/login.h"
#include "quillon/nrstruct_sql/statement.h"
#include "tests/odbc/data_sources.h"
#include "tests/support/written_lines.h"

// Collects the reports that would be sent to the kernel: "log TEXT" and "requester ID: TEXT".
class SentReports {
public:
    SentReports() {
        sent().clear();
        nrstruct_sql::kernel_connection.send = &keep;
        nrstruct_sql::kernel_connection.send_debug_text = [](std::int32_t requester, std::string_view text) {
            sent().push_back("requester " + std::to_string(requester) + ": " + std::string(text));
        };
    }
    static std::vector<std::string> take() { return std::exchange(sent(), {}); }

private:
    static std::vector<std::string>& sent() {
        static std::vector<std::string> kept;
        return kept;
    }
    static void keep(m::CMESSAGE& message, std::uint8_t) {
        if (const auto* log = dynamic_cast<const m::log::CLOGWRITEMSG*>(&message))
            sent().push_back("log " + std::string(std::string_view(log->text)));
    }
};

// An open connection, and a worker context that opens it again as often as `repairs` says.
class WorkerAtWork : public nrstruct_sql::TWORKERCONTEXT {
public:
    explicit WorkerAtWork(std::string data_source = "scripted") : data_source_(std::move(data_source)) {
        data_sources();
        if (!open()) throw std::runtime_error("cannot open " + data_source_ + ": " + connection.last_error);
    }

    bool open() { return nrstruct_sql::OpenDatabase(data_source_, connection, "", "", "opening", false); }

    bool repair(const nrstruct_sql::Statement& failed) override {
        asked.push_back(connection.last_error + (failed ? " (statement)" : " (connection)"));
        if (!Quiet) Handle_Stmt_Error(connection, failed, caller);
        if (repairs == 0) return false;
        --repairs;
        CloseDatabase(connection, true);
        return open();
    }
    std::string describe() const override { return "the request"; }

    nrstruct_sql::TDBCONNECTION connection;
    nrstruct_sql::Caller caller{.context = this, .debug_message = false, .requester = 7};
    int repairs = 0;
    std::vector<std::string> asked; // the error that led to each repair

private:
    std::string data_source_;
};
