#include "quillon/records/worker_position.h"

#include "base/checked.h"
#include "foundation/text/numbers/image.h"

namespace utility {

std::string Worker_Position_Image(std::uint8_t position) {
    if (position == U_NONE) return "U_NONE";
    for (const WorkerPositions& group :
         {U_GETDATABASEDATA, U_ENDOFTRANSACTION, U_EMPTYOPERATION,    U_DATABASEDATACTRL,  U_DATABASENEWVALUE,
          U_DATABASECONNECT, U_DATABASECONTROL,  U_DATABASEPGCONNECT, U_DATABASEPGCONTROL, U_SQL_CONNECT,
          U_EXECDIRECT,      U_EXECPROC,         U_SQL_CLOSE,         U_SQL_PREPARE,       U_SQL_BINDIN,
          U_SQL_FETCH,       U_SQL_SELECT,       U_TRANS_OPEN,        U_TRANS_CONTROL,     U_REFRESHTAB,
          U_AFTERREFRESH,    U_BLOBCONTROL}) {
        if (position <= group.first + group.last) {
            return "U_" + std::string(group.operation) + number::decimal(position - group.first);
        }
    }
    checked::fail("no such position");
}

} // namespace utility
