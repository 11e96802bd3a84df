// The texts of the results of a connect to the kernel.
#pragma once

#include <string>

#include "console/texts/result_codes.h"

namespace kernel_err_text {

// Without a language file the code's name behind its first three letters. A range error for what is no code.
std::string Connect_Result_Text(result_codes::TANSCONNECTRESULT code);

} // namespace kernel_err_text
