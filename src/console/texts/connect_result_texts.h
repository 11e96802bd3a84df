// Texts for the result of a connection request to the kernel.
#pragma once

#include <string>

#include "console/texts/result_codes.h"

namespace kernel_err_text {

// If there is no language file, the text is the name of the code without its first three letters. Throws a range error for an
// invalid code.
std::string Connect_Result_Text(result_codes::TANSCONNECTRESULT code);

} // namespace kernel_err_text
