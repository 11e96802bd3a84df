#include "quillon/state/worker_position.h"

#include "base/checked.h"
#include "foundation/text/numbers/image.h"

namespace utility {

namespace {

constexpr WorkerPositions groups[] = {
    U_GETDATABASEDATA, U_ENDOFTRANSACTION,  U_EMPTYOPERATION,    U_DATABASEDATACTRL, U_DATABASENEWVALUE, U_DATABASECONNECT,
    U_DATABASECONTROL, U_DATABASEPGCONNECT, U_DATABASEPGCONTROL, U_SQL_CONNECT,      U_EXECDIRECT,       U_EXECPROC,
    U_SQL_CLOSE,       U_SQL_PREPARE,       U_SQL_BINDIN,        U_SQL_FETCH,        U_SQL_SELECT,       U_TRANS_OPEN,
    U_TRANS_CONTROL,   U_REFRESHTAB,        U_AFTERREFRESH,      U_BLOBCONTROL};

consteval bool have_no_gaps() {
    int next = U_NONE + 1;
    for (const WorkerPositions& group : groups) {
        if (group.first != next) return false;
        next += group.last + 1;
    }
    return next <= 256;
}
static_assert(have_no_gaps(), "each group begins after the last code of the previous one, and no code is above 255");

} // namespace

std::string Worker_Position_Image(std::uint8_t position) {
    if (position == U_NONE) return "U_NONE";
    for (const WorkerPositions& group : groups) {
        if (position <= group.first + group.last) {
            return "U_" + std::string(group.operation) + number::decimal(position - group.first);
        }
    }
    checked::fail("no such position");
}

} // namespace utility
