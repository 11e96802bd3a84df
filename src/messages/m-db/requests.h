// The requests that other processes send to the database manager.
//
// Fields that occur in many requests always have the same meaning:
//
//     idOwner      the owner of a database context; the parameters of the context are applied to the connection first
//     TransactId   the requester's number for this request; every answer returns it
//     dbTransId    the database transaction: the TransactId of the request that opened it; 0 for none
//     DbTableId    a configured table
//     Handle       the logical connect that an earlier request has opened
//     Comment      a text of the requester for our traces
//     bSendDebug   error messages are also sent to the requester, as CDB_DBG_STR
//     OraHint      a hint for the database's optimiser
//
// A peer may send any number as an operation. The code that executes the request refuses an unknown one.
#pragma once

#include <compare>
#include <cstdint>
#include <string>

#include "base/enumeration.h"
#include "foundation/text/bounded_text.h"
#include "messages/core/list.h"
#include "messages/core/message.h"
#include "values/global/value.h"

namespace m::db {

ENUMERATION(TDBOPERATION, std::uint8_t, DB_READ, DB_INSERT, DB_UPDATE, DB_DELETE, DB_INSUPD)

ENUMERATION(TDBTRANSCONTROL, std::uint8_t, DBTRANS_COMMIT, DBTRANS_ROLLBACK)

// The key of a database context; 0, 0 for none.
struct TOWNER {
    std::uint32_t first = 0;
    std::int32_t second = 0;

    void fields(auto&& f) { f(first, second); }
    auto operator<=>(const TOWNER&) const = default;
};

// --- rows of a configured table

// Opens a logical connect on a table.
struct CDB_CONNECTMSG : CMESSAGE {
    TOWNER idOwner;
    std::uint32_t DbTableId = 0;
    std::uint8_t accessMode = 1; // 2 or more: write access
    std::int32_t TransactId = 0;
    std::int32_t dbTransId = 0;
    std::string Comment;
    bool bSendDebug = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(idOwner, DbTableId, accessMode, TransactId, dbTransId, Comment, bSendDebug);
    }
    bool operator==(const CDB_CONNECTMSG&) const = default;
};

// Opens a page browser: a logical connect with a query whose result is read page by page.
struct CPG_CONNECTMSG : CDB_CONNECTMSG {
    std::int32_t pgSize = 0; // rows
    std::string where;
    std::string orderBy;
    std::int32_t Mode = 0; // of the cursor
    std::string OraHint;

    void fields(auto&& f) {
        CDB_CONNECTMSG::fields(f);
        f(pgSize, where, orderBy, Mode, OraHint);
    }
    bool operator==(const CPG_CONNECTMSG&) const = default;
};

// One operation on the rows of a table.
struct TDBCTRLREC {
    TOWNER idOwner;
    std::uint32_t DbTableId = 0;
    bool bDbsOperation = false; // direct, without a logical connect
    std::int32_t Handle = 0;    // the logical connect, if the operation is not direct
    TDBOPERATION operation = TDBOPERATION::DB_READ;
    std::string Condition; // SQL; if empty, the key columns of `conditionValue`
    global::TUNIVAL conditionValue;
    global::TUNIVAL dataValue; // the row to write
    std::int32_t TransactId = 0;
    std::int32_t dbTransId = 0; // of a direct operation
    std::string Comment;
    std::int32_t MaxRows = 0;
    bool bSendDebug = false;
    std::string OraHint;

    void fields(auto&& f) {
        f(idOwner, DbTableId, bDbsOperation, Handle, operation, Condition, conditionValue, dataValue, TransactId, dbTransId,
          Comment, MaxRows, bSendDebug, OraHint);
    }
    bool operator==(const TDBCTRLREC&) const = default;
};

struct CDB_CTRLMSG : CMESSAGE {
    TDBCTRLREC ctrlData;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(ctrlData);
    }
    bool operator==(const CDB_CTRLMSG&) const = default;
};

// Reads a page of a page browser, or writes a row at its position. The owner and the transaction are those of the browser.
struct CPG_CTRLMSG : CMESSAGE {
    std::uint32_t DbTableId = 0;
    std::int32_t Handle = 0;
    TDBOPERATION operation = TDBOPERATION::DB_READ; // there is no insert-or-update
    std::int32_t pageNr = 0;
    std::int32_t rowInPage = 0;
    global::TUNIVAL rowValue;
    std::int32_t TransactId = 0;
    std::string Comment;
    bool bSendDebug = false;
    std::string OraHint;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(DbTableId, Handle, operation, pageNr, rowInPage, rowValue, TransactId, Comment, bSendDebug, OraHint);
    }
    bool operator==(const CPG_CTRLMSG&) const = default;
};

// --- free SQL of scripts

// Opens a logical connect for SQL statements.
struct CSQL_CONNECTMSG : CMESSAGE {
    TOWNER idOwner;
    std::uint32_t DbTableId = 0; // a table or a database; 0: a separate connection, with `connectString`
    krvu::sbutf8::BOUNDED_200 connectString;
    std::uint32_t SpareId = 0;
    std::int32_t Handle = 0; // only for traces
    std::int32_t TransactId = 0;
    std::int32_t dbTransId = 0;
    std::string Comment;
    bool bSendDebug = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(idOwner, DbTableId, connectString, SpareId, Handle, TransactId, dbTransId, Comment, bSendDebug);
    }
    bool operator==(const CSQL_CONNECTMSG&) const = default;
};

struct CSQL_PREPARE : CMESSAGE {
    std::int32_t Handle = 0;
    std::int32_t TransactId = 0;
    std::string Statement;
    bool bBindIn = false;                         // the statement has parameters, which CSQL_BINDIN sends
    messages::List<global::TUNIVALKIND> colKinds; // the kinds that the requester expects for the result's columns
    std::string Comment;
    bool bSendDebug = false;
    std::int32_t FetchSize = 1; // only for traces

    void leading(auto&& f) { f(colKinds.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(Handle, TransactId, Statement, bBindIn, colKinds, Comment, bSendDebug, FetchSize);
    }
    bool operator==(const CSQL_PREPARE&) const = default;
};

struct CSQL_EXECDIRECT : CMESSAGE {
    std::int32_t Handle = 0;
    std::int32_t TransactId = 0;
    std::string Comment;
    std::string Statement;
    bool bSendDebug = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(Handle, TransactId, Comment, Statement, bSendDebug);
    }
    bool operator==(const CSQL_EXECDIRECT&) const = default;
};

// Calls a stored procedure.
struct CSQL_EXECPROC : CMESSAGE {
    std::int32_t Handle = 0;
    std::int32_t TransactId = 0;
    std::string Comment;
    std::string Statement;
    global::TUNIVAL procParams; // input and output
    bool bSendDebug = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(Handle, TransactId, Comment, Statement, procParams, bSendDebug);
    }
    bool operator==(const CSQL_EXECPROC&) const = default;
};

struct CSQL_BINDIN : CMESSAGE {
    std::int32_t Handle = 0;
    std::int32_t TransactId = 0;
    std::string Comment;
    global::TUNIVAL bindValues;
    bool bSendDebug = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(Handle, TransactId, Comment, bindValues, bSendDebug);
    }
    bool operator==(const CSQL_BINDIN&) const = default;
};

struct CSQL_FETCH : CMESSAGE {
    std::int32_t Handle = 0;
    std::int32_t TransactId = 0;
    std::string Comment;
    std::int32_t MaxRows = 1;
    bool bSendDebug = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(Handle, TransactId, Comment, MaxRows, bSendDebug);
    }
    bool operator==(const CSQL_FETCH&) const = default;
};

// Frees the statement; never answered.
struct CSQL_CLOSE : CMESSAGE {
    std::int32_t Handle = 0;
    bool SpareFlag = false;
    std::string Comment;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(Handle, SpareFlag, Comment);
    }
    bool operator==(const CSQL_CLOSE&) const = default;
};

// Executes one SELECT completely, from the connect to the rows.
struct CSQL_SELECTMSG : CMESSAGE {
    TOWNER idOwner;
    std::int32_t TransactId = 0;
    std::uint32_t DbTableId = 0; // as in CSQL_CONNECTMSG
    std::string connectString;
    std::uint32_t SpareId = 0;
    std::int32_t dbTransId = 0;
    std::int32_t MaxRows = 0;
    std::string Statement;
    messages::List<global::TUNIVALKIND> colKinds;
    std::string Comment;
    bool bSendDebug = false;

    void leading(auto&& f) { f(colKinds.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(idOwner, TransactId, DbTableId, connectString, SpareId, dbTransId, MaxRows, Statement, colKinds, Comment, bSendDebug);
    }
    bool operator==(const CSQL_SELECTMSG&) const = default;
};

// --- transactions, browsers, contexts

// Starts a transaction. The TransactId of this request is the number of the transaction.
struct CSTARTDBTRANSACTION : CMESSAGE {
    TOWNER idOwner;
    std::uint32_t DatabaseId = 0;
    std::int32_t TransactId = 0;
    std::string Comment;
    bool bSendDebug = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(idOwner, DatabaseId, TransactId, Comment, bSendDebug);
    }
    bool operator==(const CSTARTDBTRANSACTION&) const = default;
};

// Ends a transaction.
struct CDBTRANSACTIONCONTROL : CMESSAGE {
    std::int32_t dbTransId = 0;
    std::int32_t TransactId = 0;
    std::string Comment;
    TDBTRANSCONTROL control = TDBTRANSCONTROL::DBTRANS_COMMIT;
    bool bSendDebug = false;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(dbTransId, TransactId, Comment, control, bSendDebug);
    }
    bool operator==(const CDBTRANSACTIONCONTROL&) const = default;
};

// Refreshes the browsers that are open on a table.
struct CREFRESHTAB : CMESSAGE {
    std::uint32_t DbTableId = 0;
    std::int32_t TransactId = 0; // 0: no answer is expected
    std::string Comment;
    std::uint32_t idUser = 0; // only those that this user has opened; 0 for all

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(DbTableId, TransactId, Comment, idUser);
    }
    bool operator==(const CREFRESHTAB&) const = default;
};

// Changes the parameters of a database context, in the given order: "name=value" sets a parameter, "name" removes it.
struct CDBCTX_SETPARAMS : CMESSAGE {
    TOWNER idOwner;
    messages::List<std::string> params;
    std::string callChain; // of the caller, for traces

    void leading(auto&& f) { f(params.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(idOwner, params, callChain);
    }
    bool operator==(const CDBCTX_SETPARAMS&) const = default;
};

// --- tests, definitions, BLOBs

// Compares the definition of a table, or of a database and its tables, with what the database has.
struct CDB_TESTMSG : CMESSAGE {
    std::uint32_t testObjectId = 0;
    std::int32_t TransactId = 0;
    bool bAllTables = true; // tests all tables of the database

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(testObjectId, TransactId, bAllTables);
    }
    bool operator==(const CDB_TESTMSG&) const = default;
};

// Asks for the columns that a table has in its database.
struct CDB_GETTABLEDEFMSG : CMESSAGE {
    std::uint32_t DatabaseId = 0;
    std::string tableName;
    std::int32_t TransactId = 0;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(DatabaseId, tableName, TransactId);
    }
    bool operator==(const CDB_GETTABLEDEFMSG&) const = default;
};

// Reads (DB_READ) or writes (DB_UPDATE) one BLOB of a row.
struct CDB_BLOB_CTRLMSG : CMESSAGE {
    TDBCTRLREC ctrlData;
    krvu::sbutf8::BOUNDED_64 blobColName;
    messages::SizedBytes blobData; // to write
    bool bBlobIsNULL = false;      // write NULL
    std::int32_t blockSize = 0;    // above 0: the data is sent in blocks of this size, as CDB_BLOB_DATAMSG
    // Only this program sets these two fields, for the update that ends such a transfer.
    std::string fileName;
    std::int32_t kContext = 0;

    void leading(auto&& f) { f(blobData.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(ctrlData, blobColName, blobData, bBlobIsNULL, blockSize, fileName, kContext);
    }
    bool operator==(const CDB_BLOB_CTRLMSG&) const = default;
};

// One block of a BLOB that is sent in blocks. A block that is shorter than agreed is the last one.
struct CDB_BLOB_DATAMSG : CMESSAGE {
    messages::SizedBytes data;

    void leading(auto&& f) { f(data.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(data);
    }
    bool operator==(const CDB_BLOB_DATAMSG&) const = default;
};

// An error message about a request with `bSendDebug`. Only this program sends it.
struct CDB_DBG_STR : CMESSAGE {
    std::int32_t TransactId = 0;
    std::string text;

    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(TransactId, text);
    }
    bool operator==(const CDB_DBG_STR&) const = default;
};

} // namespace m::db
