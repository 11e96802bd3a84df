// Reports requests that were refused because of an access right. The caller has checked the right, and answers the request.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "quillon/state/databases.h"

namespace utility {

enum class CommentForm : bool {
    opened_in, // " (opened in COMMENT)": of the request that has opened the handle
    in,        // " in COMMENT": of the refused request itself
};
std::string Access_Text(std::string_view comment, CommentForm form); // empty without a comment

struct TREFUSEDACCESS {
    std::string_view prefix; // the operation, behind the connection's name where a connection executes it
    std::string_view object_name;
    std::string_view comment = {};
    bool bSendDebug = false; // whether the requester wants the text, too
    std::int32_t TransactId = 0;
};

enum class Need : bool { read, write };
void Report_Access_Denied(TDBDETAIL& database, const TREFUSEDACCESS& access, Need need, CommentForm form);

// Reports a write through a handle that was opened only for reading, although the object itself may be written.
void Report_Read_Only(TDBDETAIL& database, const TREFUSEDACCESS& access);

} // namespace utility
