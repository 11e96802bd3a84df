// The answers to database requests that contain more than the outcome.
//
// Each answer returns the request's TransactId as `status.TID`. In the answer to a failed request, the fields that its builder
// does not fill are 0.
#pragma once

#include <cstdint>
#include <limits>
#include <string>

#include "messages/core/list.h"
#include "messages/m/commands.h"
#include "messages/m/roots.h"
#include "values/global/row_blocks.h"

namespace m::db {

struct CDB_ANSCONNECTMSG : CTRANSSTATUS {
    std::int32_t Spare = 0;
    std::int32_t TransactId = 0;
    std::uint32_t ConnectId = 0;

    void fields(auto&& f) {
        CTRANSSTATUS::fields(f);
        f(Spare, TransactId, ConnectId);
    }
    bool operator==(const CDB_ANSCONNECTMSG&) const = default;
};

struct CPG_ANSCONNECTMSG : CDB_ANSCONNECTMSG {
    std::int32_t RowCount = 0; // -1 when the driver does not report the number

    void fields(auto&& f) {
        CDB_ANSCONNECTMSG::fields(f);
        f(RowCount);
    }
    bool operator==(const CPG_ANSCONNECTMSG&) const = default;
};

struct CSQL_ANSCONNECTMSG : CDB_ANSCONNECTMSG {
    bool operator==(const CSQL_ANSCONNECTMSG&) const = default;
};

struct CSQL_ANSEXECDIRECT : CTRANSSTATUS {
    std::int32_t RowCount = 0; // -1 after a failure

    void fields(auto&& f) {
        CTRANSSTATUS::fields(f);
        f(RowCount);
    }
    bool operator==(const CSQL_ANSEXECDIRECT&) const = default;
};

struct CSTARTDBTRANSACTIONANS : CTRANSSTATUS {
    std::int32_t Spare = 0;
    std::int32_t TransactId = 0;

    void fields(auto&& f) {
        CTRANSSTATUS::fields(f);
        f(Spare, TransactId);
    }
    bool operator==(const CSTARTDBTRANSACTIONANS&) const = default;
};

// Rows of a result. If there are many rows, they are sent in several answers, numbered from 0. The last answer has `last_block`
// instead of its number.
struct CDB_ANSREADMSG : CTRANSSTATUS {
    static constexpr std::int32_t last_block = std::numeric_limits<std::int32_t>::max();

    global::qln::CBLOB_DBVAL Rows;
    std::int32_t counter = 0;

    std::string Image() const override;
    void fields(auto&& f) {
        CTRANSSTATUS::fields(f);
        f(Rows, counter);
    }
    bool operator==(const CDB_ANSREADMSG&) const = default;
};

struct CDB_ANSREADBLOBMSG : CTRANSSTATUS {
    messages::SizedBytes data;
    bool BlobIsNull = false;

    void leading(auto&& f) { f(data.count()); }
    void fields(auto&& f) {
        CTRANSSTATUS::fields(f);
        f(data, BlobIsNull);
    }
    bool operator==(const CDB_ANSREADBLOBMSG&) const = default;
};

// The result of a test: the report on one table, or a list of the tables of a database that have failed.
struct CDB_ANSTESTMSG : CTRANSSTATUS {
    struct FailedTable {
        std::string report;
        krvu::sbutf8::BOUNDED_64 name;
        mess32::TRESULTCODE result = mess32::TRESULTCODE::OK; // `OK` when only its columns differ
        bool operator==(const FailedTable&) const = default;
    };

    std::string TestReport;    // ";TEXT;NUMBER;MISSING": the columns that do not fit, each followed by a ","
    bool TablesFailed = false; // all tables were tested; `tables` contains those that failed, if any
    messages::List<FailedTable> tables;

    void leading(auto&& f) { f(tables.count()); }
    void fields(auto&& f) {
        CTRANSSTATUS::fields(f);
        f(TestReport, TablesFailed);
        f(tables.member(&FailedTable::report), tables.member(&FailedTable::name), tables.member(&FailedTable::result));
    }
    bool operator==(const CDB_ANSTESTMSG&) const = default;
};

struct CDB_ANSGETTABLEDEFMSG : CTRANSANSWER {
    struct Column {
        krvu::sbutf8::BOUNDED_32 ColumnName;
        std::uint8_t ColumnFlag = 0; // the column kind that it would have in a structure

        void fields(auto&& f) { f(ColumnName, ColumnFlag); }
        bool operator==(const Column&) const = default;
    };

    messages::List<Column> columns;

    void leading(auto&& f) { f(columns.count()); }
    void fields(auto&& f) {
        CTRANSANSWER::fields(f);
        f(columns);
    }
    bool operator==(const CDB_ANSGETTABLEDEFMSG&) const = default;
};

} // namespace m::db
