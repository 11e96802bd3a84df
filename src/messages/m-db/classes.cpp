#include "messages/m-db/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m-db/answers.h"
#include "messages/m-db/requests.h"

namespace m::db {

void register_classes() {
    using namespace messages;
    register_class(entry<CDB_CONNECTMSG>("M.DB.CDB_CONNECTMSG"));
    register_class(entry<CPG_CONNECTMSG>("M.DB.CPG_CONNECTMSG"));
    register_class(entry<CDB_CTRLMSG>("M.DB.CDB_CTRLMSG"));
    register_class(entry<CPG_CTRLMSG>("M.DB.CPG_CTRLMSG"));
    register_class(entry<CSQL_CONNECTMSG>("M.DB.CSQL_CONNECTMSG"));
    register_class(entry<CSQL_PREPARE>("M.DB.CSQL_PREPARE"));
    register_class(entry<CSQL_EXECDIRECT>("M.DB.CSQL_EXECDIRECT"));
    register_class(entry<CSQL_EXECPROC>("M.DB.CSQL_EXECPROC"));
    register_class(entry<CSQL_BINDIN>("M.DB.CSQL_BINDIN"));
    register_class(entry<CSQL_FETCH>("M.DB.CSQL_FETCH"));
    register_class(entry<CSQL_CLOSE>("M.DB.CSQL_CLOSE"));
    register_class(entry<CSQL_SELECTMSG>("M.DB.CSQL_SELECTMSG"));
    register_class(entry<CSTARTDBTRANSACTION>("M.DB.CSTARTDBTRANSACTION"));
    register_class(entry<CDBTRANSACTIONCONTROL>("M.DB.CDBTRANSACTIONCONTROL"));
    register_class(entry<CREFRESHTAB>("M.DB.CREFRESHTAB"));
    register_class(entry<CDBCTX_SETPARAMS>("M.DB.CDBCTX_SETPARAMS"));
    register_class(entry<CDB_TESTMSG>("M.DB.CDB_TESTMSG"));
    register_class(entry<CDB_GETTABLEDEFMSG>("M.DB.CDB_GETTABLEDEFMSG"));
    register_class(entry<CDB_BLOB_CTRLMSG>("M.DB.CDB_BLOB_CTRLMSG"));
    register_class(entry<CDB_BLOB_DATAMSG>("M.DB.CDB_BLOB_DATAMSG"));
    register_class(entry<CDB_DBG_STR>("M.DB.CDB_DBG_STR"));
    register_class(entry<CDB_ANSCONNECTMSG>("M.DB.CDB_ANSCONNECTMSG"));
    register_class(entry<CPG_ANSCONNECTMSG>("M.DB.CPG_ANSCONNECTMSG"));
    register_class(entry<CSQL_ANSCONNECTMSG>("M.DB.CSQL_ANSCONNECTMSG"));
    register_class(entry<CSQL_ANSEXECDIRECT>("M.DB.CSQL_ANSEXECDIRECT"));
    register_class(entry<CSTARTDBTRANSACTIONANS>("M.DB.CSTARTDBTRANSACTIONANS"));
    register_class(entry<CDB_ANSREADMSG>("M.DB.CDB_ANSREADMSG"));
    register_class(entry<CDB_ANSREADBLOBMSG>("M.DB.CDB_ANSREADBLOBMSG"));
    register_class(entry<CDB_ANSTESTMSG>("M.DB.CDB_ANSTESTMSG"));
    register_class(entry<CDB_ANSGETTABLEDEFMSG>("M.DB.CDB_ANSGETTABLEDEFMSG"));
}

} // namespace m::db
