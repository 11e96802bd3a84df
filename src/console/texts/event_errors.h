// The event error codes of the scripting interface and their texts.
#pragma once

#include <cstdint>
#include <string>

#include "base/enumeration.h"
#include "console/texts/result_codes.h"

namespace eventerrorcodes {

ENUMERATION(EVENT_ERROR_CODE, std::uint8_t, ERR_NO_ERROR, ERR_EXPRESSION_STATUS, ERR_EXPRESSION_TYPE, ERR_NO_ASSIGNED_ALIAS,
            ERR_EXEC_EVENT, ERR_RETURN, ERR_LOCAL_VAR_NFOUND, ERR_LOCAL_VAR_NOT_RECORD, ERR_OBJECT_NFOUND,
            ERR_ARCHIV_NOT_RUNNING, ERR_TRANS_ABORT, ERR_TRANS_ERROR, ERR_TRANS_IGNORED, ERR_EVAL_ERROR, ERR_RANGE_ERROR,
            ERR_NO_ALIAS, ERR_NO_RECOD, ERR_RECORD_NO_COMP, ERR_INVALID_OBJ_TYPE, ERR_VALUE_RANGE, ERR_INVALID_HANDLE,
            ERR_LOCAL_MUST_PUBLIC, ERR_NO_DATA, ERR_MORE_DATA, ERR_TIME_OUT, ERR_UNKNOWN_REFID, ERR_INVALID_REFID_TYPE,
            ERR_MISSING_RETURN, ERR_SERVER_REQUIRED, ERR_PROCEDURE_NOT_FOUND, ERR_INV_NUM_PARAMS, ERR_SET_CONST, ERR_FILE_ERROR,
            ERR_JAVA_EXCEPTION, ERR_OBJECT_IS_NOT_IN_ARCHIVE, ERR_DATABASE_ROWS_LIMIT, ERR_IS_RECORD, ERR_DEADLOCK_RPC,
            ERR_EXEC_UNIT, ERR_UNIT_NOT_FOUND)

// If there is no language file, the text is the name of the code. Throws a range error for an invalid code.
std::string Event_Error_Text(EVENT_ERROR_CODE code);

EVENT_ERROR_CODE From_Trans_Status(result_codes::TTRANSSTATUS status);

} // namespace eventerrorcodes
